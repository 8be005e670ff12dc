import { DateTime } from 'luxon'
import { expect, test, vi } from 'vitest'
import { demoMember } from '../../../../standins/web-service/seeds/members'
import { serviceForTests } from '../../../../standins/web-service/test-client'
import { ClassificationsEndpoint, type WebClassification } from '../../../api/endpoints/classifications'
import { clientFor } from '../../../api/test-client'
import { WorkoutRecordMlClassificationType as Type } from '../../../enums/progression'
import { openTestContext } from '../../test-context'
import { second } from '../file/test-ride'
import { loadClassificationsByRecordIds, RideClassificationService, type RideToClassify } from './classification'
import { RideOutcome } from './ride-outcome'

const { running } = serviceForTests()

/**
 * The number of ticks ends up as the length of `DataList` in the request, so tests can tell two
 * versions of the same ride apart by it.
 */
const ride = (ticks = 3, others: Partial<RideToClassify> = {}): RideToClassify => ({
  ftp: 230,
  workoutId: 2402,
  memberId: 7,
  tickData: {
    mostRecentRealTick: null,
    sparseCourseData: [{ seconds: 0, ftpPercent: 60 }],
    extendIntervals: [],
    workoutData: Array.from({ length: ticks }, (_, tick) => second(tick)),
  },
  beforeCooldown: false,
  ...others,
})

type Classify = ClassificationsEndpoint['classify']

/**
 * Without `classify`, requests go through a real endpoint to the running service. The returned
 * `online` and `settings` are the same objects that the service holds, so changing them later
 * affects it. The setting is null by default, which leaves the survey to the classification.
 */
async function open(classify?: Classify) {
  const { connection, db, bus } = await openTestContext()
  const endpoint = classify ? { classify } : new ClassificationsEndpoint(clientFor(running().url, demoMember.username, demoMember.password))
  const online = { isOnline: true }
  const settings = { value: vi.fn((_: string): any => null) }
  const log: any = { log: () => {}, logWithIndexing: () => {} }
  return { connection, db, online, settings, service: new RideClassificationService(endpoint, bus, online, db, settings, log) }
}

test('the web service classifies a ride and returns the survey for it', async () => {
  const { db, service } = await open()
  running().set({ scene: 'struggle' })
  service.queueRideForClassification('ride', ride())
  expect(service.hasClassificationPending('ride')).toBe(true)
  const survey = await service.getSurveyForWorkout('ride')
  expect(survey?.surveyType).toBe(RideOutcome.Struggle)
  expect(survey?.surveyElementStubs.map(({ text }) => text)).toContain('Very Hard')
  // Nothing is queued any more, so this is answered from the survey kept in memory.
  expect(await service.getSurveyElementStubsForWorkout('ride')).toEqual(survey?.surveyElementStubs)
  expect(service.hasClassificationPending('ride')).toBe(false)
  expect(await service.getClassification('ride')).toMatchObject({ type: Type.Struggle, memberId: 7, isSynchronized: false })
  expect(await db.classifications.query().select()).toHaveLength(1)
  running().set({ scene: null })
})

test("a ride that can't be classified offline or because of errors stays queued", async () => {
  const { online, service } = await open()
  service.queueRideForClassification('ride', ride())
  online.isOnline = false
  expect(await service.getSurveyForWorkout('ride')).toBeNull()
  online.isOnline = true
  // Each survey call tries twice while the ride stays queued. The next call uses up two of the
  // three failures, and the last one fails once, then succeeds on its retry.
  running().set({ fail: { status: 500, path: 'v2/classifications', times: 3 } })
  expect(await service.getSurveyForWorkout('ride')).toBeNull()
  expect(service.hasClassificationPending('ride')).toBe(true)
  // An aborted signal stops the loop before it sends anything, so the third failure is still left
  // for the next call.
  expect(await service.getSurveyForWorkout('ride', AbortSignal.abort())).toBeNull()
  expect((await service.getSurveyForWorkout('ride'))?.surveyType).toBe(RideOutcome.Pass)
})

test("only the answer to a ride's newest data counts, and callers wait for it", async () => {
  // Holds the resolver of each request in the order of sending, so `replies[0]` answers the first
  // one.
  const replies: ((reply: WebClassification | null) => void)[] = []
  const classify = vi.fn<Classify>(() => new Promise((resolve) => replies.push(resolve)))
  const { service } = await open(classify)
  const reply = (type: Type): WebClassification => ({
    id: 'c',
    workoutRecordId: 'ride',
    type,
    isCutShort: false,
    modelName: 'm',
    modelVersion: 1,
    updated: '2024-05-01T10:00:00Z',
    surveyElements: [{ elementId: 1, kind: 1, text: 'Easy', children: [] }],
  })
  service.queueRideForClassification('ride', ride())
  const survey = service.getSurveyForWorkout('ride')
  // The running request is looked up by the ride object, so this call joins it and `replies` stays
  // at one entry.
  const joined = service.classifyQueuedRideData('ride')
  await vi.waitFor(() => expect(replies).toHaveLength(1))
  // Replaces the queued ride while the first request is still open. `rideEnded` is sent only if
  // the data is flushed and the ride ended before the cooldown, as here.
  service.queueRideForClassification('ride', ride(5, { beforeCooldown: true, dataFlushed: Promise.resolve('flushed') }))
  replies[0]!(reply(Type.Fail))
  await joined
  await vi.waitFor(() => expect(replies).toHaveLength(2))
  // The first answer, `Fail`, was for replaced data and is neither stored nor turned into a
  // survey.
  expect(await service.getClassification('ride')).toBeNull()
  replies[1]!(reply(Type.SuperPass))
  expect((await survey)?.surveyType).toBe(RideOutcome.SuperPass)
  expect(classify.mock.calls.map(([body]) => [(body.package as any).DataList.length, body.rideEnded])).toEqual([
    [3, undefined],
    [5, true],
  ])

  service.queueRideForClassification('ride', ride())
  const stubs = service.getSurveyElementStubsForWorkout('ride')
  await vi.waitFor(() => expect(replies).toHaveLength(3))
  // A null reply still counts as an answer, so the ride leaves the queue.
  replies[2]!(null)
  await stubs
  expect(service.hasClassificationPending('ride')).toBe(false)
})

test("an administrator's choice of survey takes precedence", async () => {
  const { settings, service } = await open()
  const failed = { type: Type.Fail, isCutShort: false }
  // `RideOutcome.Pass` is 0, so this also proves that only null, not every falsy setting, falls
  // back to the classification.
  const surveys = [null, RideOutcome.Pass, RideOutcome.Struggle].map((override) => {
    settings.value.mockReturnValueOnce(override)
    return service.surveyToShow(failed)
  })
  expect(surveys).toEqual([RideOutcome.Fail, RideOutcome.Pass, RideOutcome.Struggle])
})

test('the classifications of a whole calendar are read in a few queries', async () => {
  const { connection, db } = await open()
  const facts = { isCutShort: false, isSynchronized: true, memberId: 7, modelName: 'm', modelVersion: 1, type: Type.Pass }
  const ids = Array.from({ length: 1200 }, (_, at) => `ride ${at}`)
  await db.classifications.saveBatch(
    [3, 1100].map((at) => ({ ...facts, id: `c${at}`, workoutRecordId: ids[at]!, updated: DateTime.utc(2024, 5, 1) })),
  )
  const reads = vi.spyOn(connection, 'repositoryReadStatement')
  // These 1202 calls include a repeated id, which shares a query, and null, which reads nothing.
  const found = await Promise.all([...ids, 'ride 3', null].map((id) => loadClassificationsByRecordIds(db, id)))
  expect(found.flatMap((row) => row?.id ?? [])).toEqual(['c3', 'c1100', 'c3'])
  expect(reads).toHaveBeenCalledTimes(3)
  // A row that was already loaded must show its new type after an update, not the earlier result.
  await db.classifications.update({ id: 'c3', type: Type.Fail })
  expect((await loadClassificationsByRecordIds(db, 'ride 3'))?.type).toBe(Type.Fail)
})
