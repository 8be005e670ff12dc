import { observable, runInAction } from 'mobx'
import { expect, test } from 'vitest'
import { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { TestClock } from '../core/clock'
import { WebOnlineService } from './web-online'
import type { PingResult } from './web-ping'

const timeout: PingResult = { success: false, reason: 'timeout' }
const refused: PingResult = { success: false, reason: 'unknown' }
const answer: PingResult = { success: true }

/** Creates a `WebOnlineService` whose pings have these results, one after the other. The last result is repeated. */
function open(...results: PingResult[]) {
  const clock = new TestClock()
  const bus = new MessageBus()
  const online = observable({ isOnline: true })
  const pings: number[] = []
  const ping = async () => {
    pings.push(clock.now())
    return results.length > 1 ? results.shift()! : results[0]!
  }
  const pages = new WebOnlineService({ ping }, bus, online, clock)
  const settled = () => new Promise((resolve) => setImmediate(resolve))
  const pass = async (milliseconds: number) => {
    await settled()
    for (let passed = 0; passed < milliseconds; passed += 50) {
      clock.pass(50)
      await settled()
    }
  }
  return { pages, bus, online, pings, pass, results }
}

test.each([
  ['Pages that answer are asked once', [answer], true, [0]],
  ['One time-out proves nothing', [timeout, answer], true, [0, 250]],
  // Each case ends with the milliseconds at which pings are sent. When the pages are offline, the last ping belongs to the checks that
  // continue in the background.
  ['A second time-out is enough', [timeout, timeout, refused], false, [0, 250, 250]],
  ['Pages that refuse are asked four times', [refused], false, [0, 250, 500, 750, 1000]],
])('%s', async (_, results, isThere, times) => {
  const { pages, pings, pass } = open(...results)
  const both = Promise.all([pages.refresh(), pages.refresh()])
  await pass(times.at(-1)!)
  expect({ both: await both, isOnline: pages.isOnline, pings }).toEqual({ both: [isThere, isThere], isOnline: isThere, pings: times })
})

test('Offline pages are checked until they answer: at once when the service returns, and not while the computer sleeps', async () => {
  const { pages, bus, online, pings, pass, results } = open(refused)
  pages.init()
  await pass(10_000)
  expect(pages.isOnline).toBe(false)
  await bus.publish({ type: MessageType.PowerMonitor, event: 'suspend' })
  await pass(2000)
  const before = pings.length
  await pass(60_000)
  expect(pings.length).toBe(before)
  await bus.publish({ type: MessageType.PowerMonitor, event: 'resume' })
  await pass(2400)
  expect(pings.length).toBe(before)
  await pass(300_000)
  expect(pings.length).toBeLessThan(before + 2 * 120)
  // The member opens another page, which causes a new check whether the web application answers.
  void pages.refresh()
  await pass(1500)

  runInAction(() => (online.isOnline = false))
  results.splice(0, 1, answer)
  runInAction(() => (online.isOnline = true))
  await pass(50)
  expect(pages.isOnline).toBe(true)
  runInAction(() => (online.isOnline = false))
  expect(pages.isOnline).toBe(false)
})
