import { autorun } from 'mobx'
import { expect, test, vi } from 'vitest'
import { MessageBus } from '../../core/bus/message-bus'
import { MessageType } from '../../core/bus/message-type'
import { TestClock } from '../../core/clock'
import { TaggedLogger } from '../../core/logging/tagged-logger'
import { AppUpdateService } from './updates'

function start(bus = new MessageBus()) {
  const log = new TaggedLogger('', { log: () => {} })
  const lines = vi.spyOn(log, 'logWithoutIndexing')
  const steps: unknown[] = []
  const addOrUpdate = async (...setting: unknown[]) => void steps.push(setting)
  for (const type of [MessageType.RestartAndUpdate, MessageType.Restart]) bus.subscribe(type, () => steps.push(type))
  return { bus, lines, steps, updates: new AppUpdateService(bus, { addOrUpdate }, { appVersion: '1.2.3.4' }, log) }
}

test('a window knows about an update that was downloaded before it opened, and about later ones', async () => {
  const { bus, updates } = start()
  bus.subscribe(MessageType.IsUpdateReady, (_, reply) => reply?.({ type: MessageType.UpdateReady, isReady: true }))
  expect(await updates.initAsync()).toBeUndefined()
  expect(updates).toMatchObject({ updateAvailable: false, updateReady: true })
  await bus.publish({ type: MessageType.UpdateReady, isReady: false })

  const seen: unknown[] = []
  const end = autorun(() => seen.push([updates.updateAvailable, updates.updateProgress?.percent, updates.updateReady]))
  await bus.publish({ type: MessageType.UpdateProgress, info: { percent: 41.7 } })
  await bus.publish({ type: MessageType.UpdateReady, isReady: true })
  end()
  expect(seen).toEqual([
    [false, undefined, false],
    [true, 41.7, false],
    [true, 41.7, true],
  ])
})

test("without an answer of the main process there's no update to install, until one is announced", async () => {
  const clock = new TestClock()
  const { bus, updates, lines } = start(new MessageBus(clock))
  const asked = updates.initAsync()
  clock.pass(15_000)
  expect({ asked: await asked, updateReady: updates.updateReady }).toEqual({ asked: 'timed out', updateReady: false })
  expect(lines).toHaveBeenCalledWith('IsUpdateReadyMessage publish timed out.')
  await bus.publish({ type: MessageType.UpdateReady, isReady: true })
  expect(updates.updateReady).toBe(true)
})

test('the running version is stored before the restart into the next one', () => {
  const { updates, steps } = start()
  const { restart, restartAndUpdate } = updates
  restartAndUpdate()
  restart()
  expect(steps).toEqual([['currentAppVersion', '1.2.3.4'], MessageType.RestartAndUpdate, MessageType.Restart])
})
