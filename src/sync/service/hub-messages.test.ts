import { DateTime } from 'luxon'
import { expect, test } from 'vitest'
import { MessageBus } from '../../core/bus/message-bus'
import { MessageType } from '../../core/bus/message-type'
import { TestClock } from '../../core/clock'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { Member } from '../../members/member'
import { HubMessages } from './hub-messages'

/** Hands messages of the web service to the tested code, and records which calls they cause. */
function listening() {
  const done: unknown[] = []
  const clock = new TestClock(1000)
  const messageBus = new MessageBus()
  messageBus.subscribe(MessageType.RequestAppLogUpload, ({ id }) => done.push(['new log', id]))
  const request = (name: string) => async () => {
    done.push(name)
    return true
  }
  const current = { id: 7, ftpUpdated: DateTime.fromISO('2026-03-01T12:00:00Z') } as Member
  const members = { current, updateFtp: async (...change: unknown[]) => void done.push(change) }
  const sync = {
    syncMember: request('member sync'),
    syncPlannedActivities: request('planned activities sync'),
    syncLogs: request('logs sync'),
  }
  const messages = new HubMessages(messageBus, sync, members, { log: () => {} } as unknown as TaggedLogger, clock)
  return { take: (name: string, params?: unknown) => messages.take(name, params), done, clock }
}

const tomorrow = DateTime.utc().plus({ days: 1 }).toISO()
const change = { type: 17, value: 250, source: 4, date: '2026-03-01T12:00:01Z' }
const prediction = { ...change, source: 22, isApplied: true }
test.each([
  ['a change', change, [[250, 4, false, false]]],
  ['a change without source and time', { type: 17, value: 250 }, [[250, 0, false, false]]],
  ['a change that is older than the last one here', { ...change, date: '2026-03-01T11:59:59Z' }, []],
  ['a change of the weight', { ...change, type: 19 }, []],
  ['an FTP of 0', { ...change, value: 0 }, []],
  ['no content', undefined, []],
  ['a prediction that was applied', prediction, [[250, 22, false, false]]],
  ['a prediction that was not applied', { ...prediction, isApplied: false }, []],
  ['a prediction for tomorrow', { ...prediction, date: tomorrow }, []],
])('Message about a new FTP: %s', async (_, params, expected) => {
  const { take, done } = listening()
  await take('FitnessThresholdUpdated', params)
  expect(done).toEqual(expected)
})

test('Planned activities are fetched when the web service has adapted them to a change', async () => {
  const { take, done } = listening()
  for (const name of ['PlannedActivityFlushForwardComplete', 'FlushForwardWalkComplete', 'FlushForwardStatus']) await take(name)
  expect(done).toEqual(['planned activities sync', 'planned activities sync'])
})

test('Logs are sent when support requests them, at most once a minute', async () => {
  const { take, done, clock } = listening()
  await take('RequestAppLogUpload')
  clock.pass(59_000)
  await take('RequestAppLogUpload')
  expect(done).toEqual([['new log', 7], 'logs sync'])
  clock.pass(1000)
  await take('RequestAppLogUpload')
  expect(done).toHaveLength(4)
})
