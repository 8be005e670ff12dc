/*
 * Checks copying from selection to saving, with a real store and real planned activities but a
 * fake cache and scheduling service. `open` creates a new store for each test, and its `copy` runs
 * the two steps in the order the store needs: select, then choose a day. The remaining test asks
 * the store directly which days are allowed for a goal.
 */
import { Duration } from 'luxon'
import { expect, test, vi } from 'vitest'
import { ActivityType, StressEstimateType, WorkoutType } from '../../../enums/activity'
import { RacePriority } from '../../../enums/calendar'
import { RequestStatus } from '../../../enums/services'
import { PlannedActivity } from '../../../planning/planned-activity'
import type { SchedulingResult } from '../../../planning/scheduling/planned-activity-scheduling'
import { type Copied, CopyActivityStore, type CopyType } from './copy-mode'
import { scenePlan, sceneRide, sceneWorkout, tuesday } from './scene-items'

const minutes = (count: number) => Duration.fromObject({ minutes: count })
const friday = tuesday.plus({ days: 3 })

/**
 * `goals` is what the fake cache returns for any query, so the caller must pass only races of
 * priority A. Each saved activity is collected in `saved`, where `copy` finds its result.
 */
function open(goals: PlannedActivity[] = []) {
  const saved: PlannedActivity[] = []
  const addOrUpdatePlannedActivity = vi.fn(async (activity: PlannedActivity): Promise<SchedulingResult> => {
    saved.push(activity)
    return { status: RequestStatus.Success }
  })
  const db = { plannedActivities: { getAllFromCache: () => goals, newObject: (row: any) => new PlannedActivity(row) } }
  const adaptations = { adaptStatusCheck: async () => {} }
  const displayErrorBanner = vi.fn()
  const scheduling = { addOrUpdatePlannedActivity, displayErrorBanner }
  // With no current member, the role check in `copyTo` fails and the adaptation check is skipped.
  const store = new CopyActivityStore(db as never, scheduling, adaptations, { current: null } as never)
  const copy = async (item: Copied, copyType: CopyType) => {
    store.select(item, copyType)
    // The same calendar day in another time zone is a different instant. The copy must still land
    // on 8 March, so the store has to go by the date the member sees.
    await store.copyTo(friday.setZone('America/Denver', { keepLocalTime: true }))
    return saved.at(-1)!
  }
  return { store, copy, addOrUpdatePlannedActivity, displayErrorBanner }
}

const workout = sceneWorkout({ duration: minutes(60), tss: 70 })
const outsideWorkout = sceneWorkout({ type: WorkoutType.Outside })
/**
 * Planned and actual values differ in each pair, 60 against 75 minutes and 60 against 81 stress,
 * so a copy shows which set it was made from.
 */
const done = scenePlan({
  duration: minutes(60),
  stressEstimateValue: 60,
  notes: 'Easy',
  isManualComplete: true,
  plannedActivityGroupId: 'group',
  actualDuration: minutes(75),
  actualStressEstimateValue: 81,
  actualStressEstimateType: StressEstimateType.Tss,
  actualNotes: 'Windy',
})
/**
 * The two durations differ on purpose: a copy of the ride as ridden must take the 48 active
 * minutes, not the 50.
 */
const ride = { workoutId: 7, duration: minutes(50), activeDuration: minutes(48), tss: 55, notes: 'Tired' }

// The ride cases follow the order of preference. A matched plan with stress 60 wins over the
// workout's 70, and a workout outside gives the ridden 48 minutes but keeps its id. Without a
// workout, `workoutId` becomes null although the ride itself has 7.
test.each<[string, Copied, CopyType, object]>([
  ['a plan as planned', done, 'planned', { duration: minutes(60), stressEstimateValue: 60, notes: 'Easy' }],
  ['a plan as it was done', done, 'actual', { duration: minutes(75), stressEstimateValue: 81, notes: 'Windy' }],
  ['a ride as its workout', sceneRide(ride, { workout }), 'planned', { duration: minutes(60), stressEstimateValue: 70, workoutId: 7 }],
  ['a ride as it was ridden', sceneRide(ride, { workout }), 'actual', { duration: minutes(48), stressEstimateValue: 55, notes: 'Tired' }],
  ['a ride as its plan', sceneRide(ride, { workout, matchedActivity: done }), 'planned', { stressEstimateValue: 60, notes: 'Easy' }],
  ['a ride of a workout outside', sceneRide(ride, { workout: outsideWorkout }), 'planned', { duration: minutes(48), workoutId: 7 }],
  ['a ride without a workout', sceneRide({ ...ride, outsideWorkoutName: 'Lake' }), 'planned', { name: 'Lake', workoutId: null }],
])('copies %s to the chosen day as a new planned activity', async (_, item, copyType, expected) => {
  const { store, copy } = open()
  const copied = await copy(item, copyType)
  expect(copied).toMatchObject({
    type: ActivityType.Cycling,
    isManualComplete: false,
    workoutRecordId: null,
    plannedActivityGroupId: null,
    actualDuration: null,
    ...expected,
  })
  // The copy has an id of its own, and the selection is gone after saving.
  expect([copied.date.toISODate(), copied.id === item.id, store.selected]).toEqual(['2024-03-08', false, null])
})

test('the member is told when the web service refuses a copy', async () => {
  const { copy, addOrUpdatePlannedActivity, displayErrorBanner } = open()
  await copy(done, 'planned')
  expect(displayErrorBanner).not.toHaveBeenCalled()
  // Replaces the fake that saves, so nothing is added to `saved` from here on. The value returned
  // by the next `copy` is the earlier activity and isn't used.
  addOrUpdatePlannedActivity.mockResolvedValue({ status: RequestStatus.Error, error: 'Refused' })
  await copy(done, 'planned')
  expect(displayErrorBanner.mock.calls).toEqual([['Refused']])
})

test('goals must be more than eight weeks apart', () => {
  const goal = scenePlan({ racePriority: RacePriority.A })
  const { store } = open([scenePlan({ racePriority: RacePriority.A, date: tuesday.plus({ days: 200 }) })])
  const isValidAfter = (days: number) => store.isValidARaceTarget(tuesday.plus({ days }))
  store.select(goal, 'planned')
  // The copied race is on day 0 and the other goal on day 200. Day 56 is too close to the first
  // and 57 is far enough. Day 143 is 57 days before the second, but 144 only 56.
  expect([-57, -56, 0, 56, 57, 143, 144].map(isValidAfter)).toEqual([true, false, false, false, true, true, false])
  store.select(scenePlan({ racePriority: RacePriority.B }), 'planned')
  // One day after the original is allowed, since the distance applies only to priority A.
  expect(isValidAfter(1)).toBe(true)
})
