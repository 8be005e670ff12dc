/*
 * Checks which heartbeat intervals reach a reader when straps take turns, restart or send more
 * than is held. `listen` registers simulated straps with one hub. Each `beat` publishes a new
 * stream object, and the hub's reactions have run by the time it returns, so `take` can be checked
 * right after.
 */
import { observable, runInAction } from 'mobx'
import { expect, test } from 'vitest'
import type { RrStream } from '../protocols/behavior'
import { DeviceViewModel } from './device-view-model'
import { RrIntervalHub } from './rr-interval-hub'
import { behavior, testDevice } from './test-device'

function listen(...ids: string[]) {
  const active = observable.box<DeviceViewModel | null>(null, { deep: false })
  const hub = new RrIntervalHub(() => active.get())
  const straps = ids.map((id) => {
    const sensor = behavior({ supportsHeartRate: true, rrStream: null })
    const device = new DeviceViewModel(testDevice(sensor).device)
    runInAction(() => (device.id = id))
    let stream: RrStream = { total: 0, epoch: 1, recent: [] }
    const beat = (...intervals: number[]) => {
      // `total` counts all intervals since the last restart, while `recent` keeps only the latest
      // 32. The hub finds the new ones by comparing `total` with what it has handled.
      stream = { ...stream, total: stream.total + intervals.length, recent: [...stream.recent, ...intervals].slice(-32) }
      runInAction(() => Object.assign(sensor, { rrStream: stream }))
    }
    // Publishes nothing by itself: the hub sees the new epoch with the next `beat`.
    const restart = () => (stream = { total: 0, epoch: stream.epoch + 1, recent: [] })
    return { device, beat, restart, activate: () => runInAction(() => active.set(device)) }
  })
  for (const { device } of straps) hub.execute(device)
  return { hub, straps }
}

test('each heartbeat interval of the active strap is delivered once, without those from before it became active', () => {
  const { hub, straps } = listen('a', 'b')
  const a = straps[0]!
  const b = straps[1]!
  const tap = hub.open()
  a.beat(800, 810)
  a.activate()
  a.beat(820)
  b.beat(700, 710)
  // 800 and 810 came while no strap was active, so they are still delivered once `a` is activated.
  // Those of `b` came while `a` was in use and are dropped.
  expect([tap.take(), tap.take()]).toEqual([[800, 810, 820], null])
  b.activate()
  expect(tap.take()).toBe(null)
  b.beat(720)
  a.beat(830)
  expect(tap.take()).toEqual([720])
  b.restart()
  b.beat(730)
  // The total is 1 again, less than the 3 already handled, but the new epoch makes the hub count
  // from 0.
  expect(tap.take()).toEqual([730])
  tap.close()
  b.beat(740)
  expect(tap.take()).toBe(null)
})

test('intervals that are not taken are dropped, and those that the strap no longer holds are left out', () => {
  const { hub, straps } = listen('a')
  const strap = straps[0]!
  strap.activate()
  const tap = hub.open()
  const ten = Array.from({ length: 10 }, (_, i) => 800 + i)
  for (let batch = 0; batch < 13; batch++) strap.beat(...ten)
  // Twelve batches fill 120 of 128 places. The thirteenth would exceed them, so the held ones are
  // dropped and only this batch remains.
  expect(tap.take()).toEqual(ten)
  strap.beat(...ten, ...ten, ...ten, ...ten)
  // 40 new intervals are more than the 32 in `recent`, so none is delivered, but they count as
  // handled and 900 arrives alone afterwards.
  expect(tap.take()).toBe(null)
  strap.beat(900)
  expect(tap.take()).toEqual([900])
})
