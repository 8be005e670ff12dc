/*
 * Checks which requests go out after a ride and in what order, and which planned activities a ride
 * may complete. In the first tests, the fakes that store or send something put their calls, each
 * with a tag, into a single list, so the order can be compared across all of them. The
 * planned-activity cases use a matcher built from in-memory functions and collect the ride ids it
 * associates.
 */
import { DateTime } from 'luxon'
import { expect, test } from 'vitest'
import { PlannedRideMatcher } from './planned-ride'
import { SyncMessagingService } from './ride-sync'

/**
 * `answers` is what each recording function resolves to, so `session(false)` makes both the full
 * sync and the queueing report failure. `state` is read at the time of each call, which lets a
 * test remove the motivation or retire the session after the service exists.
 */
function session(answers = true) {
  const heard: unknown[][] = []
  const state = { isCurrent: true, motivation: 4 as number | null }
  const hear =
    (name: string) =>
    async (...values: unknown[]) => {
      heard.push([name, ...values])
      return answers
    }
  const service = new SyncMessagingService(
    { syncFull: hear('full sync'), queuePostRide: hear('sync') },
    { update: ({ id, motivation }) => hear('ride')(id, motivation) },
    { value: (key: string) => (key === 'Motivation-ride' ? state.motivation : true) as any, deleteByIdBatch: hear('delete') as any },
    () => state.isCurrent,
    Promise.resolve(),
    hear('day status'),
    { logWithoutIndexing() {} } as any,
  )
  return { service, heard, state }
}

test("The ride is uploaded with the rider's answer about motivation", async () => {
  const { service, heard, state } = session()
  await service.requestPostRideSync('ride', true)
  const sent = [
    ['day status', 'ride'],
    ['sync', 'ride', true],
  ]
  // `splice(0)` hands over the calls and empties the list at once, so the second request below
  // starts from nothing.
  expect(heard.splice(0)).toEqual([['ride', 'ride', 4], ['delete', ['Motivation-ride']], ...sent])
  state.motivation = null
  await service.requestPostRideSync('ride', true)
  expect(heard).toEqual(sent)
})

test('Requests that fail are reported, and none are sent after another member has signed in', async () => {
  const { service, heard, state } = session(false)
  await expect(service.requestPostRideSync('ride', false)).rejects.toThrow('Post-ride sync was not queued')
  await expect(service.requestPostDiscardSync()).rejects.toThrow('Post-discard sync failed')
  state.isCurrent = false
  // The two requests above left entries, which must go before the list can show that a retired
  // session adds none.
  heard.length = 0
  await expect(service.requestPostRideSync('ride', false)).rejects.toThrow('retired session')
  expect(heard).toEqual([])
})

// The ride's local day is 5 March, so 11 March is six days ahead and still matches, while 12 March
// is seven ahead and doesn't.
test.each([
  ['the same day, already past', '2024-03-05T06:00', true],
  ['six days ahead', '2024-03-11T20:00', true],
  ['seven days ahead', '2024-03-12T20:00', false],
  ['the day before', '2024-03-04T23:00', false],
])('A planned activity of %s', async (_, planned, isDone) => {
  const done: string[] = []
  const renderDate = DateTime.fromISO(planned, { zone: 'America/Los_Angeles' })
  const matcher = new PlannedRideMatcher({
    get: async (id) => ({ renderDate, workoutRecordId: id === 'done' ? 'other' : null }),
    associate: async (_, rideId) => void done.push(rideId),
    removeRideAssociationByRideId: async () => {},
  })
  // The ride began on the evening of 5 March in Los Angeles, which is 6 March in UTC.
  const ride = { id: 'ride', dateTime: DateTime.fromISO('2024-03-06T04:00Z') }
  // 'done' already carries another ride's id and must be left alone, so even in the matching cases
  // the list holds a single entry.
  for (const id of ['planned', 'done']) await matcher.associate(id, ride)
  expect(done).toEqual(isDone ? ['ride'] : [])
})
