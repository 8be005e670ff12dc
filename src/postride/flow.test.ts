/*
 * Drives the screens after a ride against simulated services and a clock that the tests advance by
 * hand. endRide opens the flow and starts the analysis; the tests then let pending promises
 * finish, pass time and compare the open step, the calls to the player and the recorded messages.
 * The limits in time are tested one millisecond early and then exactly, so a change to a duration
 * in the flow or its steps needs the same change here.
 */
import { expect, test, vi } from 'vitest'
import { MessageType } from '../core/bus/message-type'
import { FtpTestWorkouts } from '../domain/ftp'
import type { RideSurvey } from '../domain/rides/survey/classification'
import { AiFtpUnavailableReason } from '../enums/ai-ftp'
import { MemberRole } from '../enums/member'
import { ProgressionId } from '../enums/progression'
import { WindowDisplayMode } from '../enums/windows'
import { type FinishedRide, PostWorkoutFlowViewModel } from './flow'
import type { RideResult } from './ride-result'
import { AnalyzingWorkoutViewModel, PostWorkoutSummaryViewModel, surveyIn } from './steps'
import { finishedRide, flowServices, result, survey } from './test-flow'

/**
 * setImmediate runs after the promise callbacks that are already queued and those they queue in
 * turn, so awaiting this lets chains of resolved promises finish without moving the test clock.
 */
const settle = () => new Promise<void>((resolve) => setImmediate(resolve))

/** Finishes a ride, which opens "Analyzing Workout...". `left` lists the calls to the player. */
async function endRide(ride: Partial<FinishedRide> = {}, world: Parameters<typeof flowServices>[0] = {}) {
  const surroundings = flowServices(world)
  const { clock, services } = surroundings
  const left: unknown[] = []
  const flow = new PostWorkoutFlowViewModel(
    services,
    { ...finishedRide, ...ride },
    {
      whenStored: async () => {},
      toggleMinimalMode: (mode) => left.push(mode),
      setNavigateToRideSummaryAsap: (...summary) => left.push(summary),
    },
  )
  await flow.initPostWorkoutFlow()
  // No step is open once the web service's survey has been dispatched, so there's nothing to
  // analyze then. The analysis isn't awaited, because it needs the clock, which the test advances
  // later.
  if (flow.step) void new AnalyzingWorkoutViewModel(flow).beginFakeAnalyzing()
  const pass = async (milliseconds: number) => {
    // Pending code must set its timers before the clock moves, or they would count from the later
    // time. The second wait lets the code that the timers wake run to its end.
    await settle()
    clock.pass(milliseconds)
    await settle()
  }
  return { ...surroundings, flow, left, pass }
}

/** Simulates a web service that sends the survey only when the test calls a function in `asked`. */
function lateSurvey() {
  const asked: ((survey: RideSurvey | null) => void)[] = []
  // Requests queue in order, so asked.shift() answers the oldest one. An entry stays until a test
  // removes it.
  return { asked, getSurveyForWorkout: () => new Promise<RideSurvey | null>((resolve) => asked.push(resolve)) }
}

const { Normal } = WindowDisplayMode

// The last three columns hold the step after exactly one second, the calls to the player by then
// and the number of survey requests. After a group ride the step closes without leaving the
// player, yet the survey is requested once in the background.
test.each<[string, Partial<FinishedRide>, string | null, unknown[], number]>([
  ['is asked about after a second', {}, 'survey', [Normal], 1],
  ['of an FTP test has its result already', { workoutId: FtpTestWorkouts.TwentyMinuteTest }, 'complete', [Normal], 0],
  ['that showed the application ends with the summary', { isIntroRide: true }, null, [Normal, [true, false]], 0],
  ['in a group is asked about when its rider leaves', { isGroupWorkout: true }, null, [Normal], 1],
])('A ride %s', async (_, ride, step, out, requests) => {
  const getSurveyForWorkout = vi.fn(async () => survey)
  const { flow, left, told, pass } = await endRide(ride, { getSurveyForWorkout })
  await pass(999)
  expect({ step: flow.step, left }).toEqual({ step: 'analyzing_workout', left: [] })
  await pass(1)
  expect({ step: flow.step, left, surveyForWorkoutCallsCount: getSurveyForWorkout.mock.calls.length }).toEqual({
    step,
    left: out,
    surveyForWorkoutCallsCount: requests,
  })
  // The plan is marked for adaptation exactly once in each row, even after an FTP test or the
  // introductory ride.
  expect(told).toEqual([['setting', 'needsAdaptation', true]])
})

test('Riders wait at most 15 seconds for their survey, and no failure of it stops them', async () => {
  const { asked, getSurveyForWorkout } = lateSurvey()
  const { flow, lines, pass } = await endRide({}, { getSurveyForWorkout })
  await pass(14_999)
  expect(flow.step).toBe('analyzing_workout')
  // This completes the 15,000 ms of surveyBudget. The second of analysis runs within that time; if
  // it were added, the step would still be open here.
  await pass(1)
  expect({ step: flow.step, lines }).toEqual({ step: 'complete', lines: ['PostWorkout: Survey resolution timed out. rideGuid=ride'] })
  // The timeout doesn't cancel the request, so a late survey is still kept in
  // prefetchedNativeSurvey, but the step no longer changes.
  asked[0]!(survey)
  await settle()
  expect({ step: flow.step, survey: flow.prefetchedNativeSurvey?.survey }).toEqual({ step: 'complete', survey: survey.surveyType })

  // #loadSurvey turns the rejection into null, so the flow completes after the usual second
  // instead of waiting for the limit.
  const failing = await endRide({}, { getSurveyForWorkout: () => Promise.reject(new Error('No connection')) })
  await failing.pass(1000)
  expect(failing.flow.step).toBe('complete')
})

test('A rider who leaves a group gets the survey that has arrived by then, after one retry', async () => {
  const { asked, getSurveyForWorkout } = lateSurvey()
  const leaveAfterRetry = async (answer: RideSurvey | null) => {
    const { flow, told, pass } = await endRide({ isGroupWorkout: true }, { getSurveyForWorkout })
    asked.shift()!(null)
    // These 5000 ms are retryAfter: the null answer above makes the flow ask again, and only then
    // is there a second entry to answer.
    await pass(5000)
    asked.shift()!(answer)
    await settle()
    // The elements are evaluated in order, so the levels are counted after leaving has cleared the
    // state. slice(1) drops the adaptation setting, which is recorded first.
    return [flow.leaveCompletedRide(), flow.levelsBeforeRide.length, told.slice(1)]
  }
  const data = { survey: survey.surveyType, surveyOptionStubs: survey.surveyElementStubs }
  const shown = [MessageType.TrackedAction, { action: 'PostRideSurveyShow', value: survey.surveyType }]
  expect(await leaveAfterRetry(survey)).toEqual([{ kind: 'nativeSurvey', survey: data }, 3, [shown]])
  expect(await leaveAfterRetry(null)).toEqual([{ kind: 'rideSummary' }, 3, []])

  const early = await endRide({ isGroupWorkout: true }, { getSurveyForWorkout })
  asked.shift()!(null)
  await settle()
  // Leaving aborts the wait between the two requests. #retryAfterMiss checks the signal again when
  // its timer fires, and so sends no second request.
  early.flow.leaveCompletedRide()
  await early.pass(5000)
  expect(asked).toEqual([])
})

test("Members with the role for it get the web service's own survey; in a group, when they leave", async () => {
  const dispatched = [MessageType.SignalRMessage, { name: 'ShowPostWorkoutSurvey', params: { workoutRecordGuid: 'ride', workoutId: 12 } }]
  const member = { roles: [MemberRole.WebPostWorkoutFlow] }
  const { flow, left, told } = await endRide({}, member)
  // After a ride alone, initPostWorkoutFlow dispatches the survey before any step opens, so the
  // plan isn't marked for adaptation either.
  expect({ step: flow.step, left, told }).toEqual({ step: null, left: [[true, false]], told: [dispatched] })

  const group = await endRide({ isGroupWorkout: true }, member)
  // A group ride goes through the analysis first, which accounts for Normal in the calls below.
  // The survey's message follows only in leaveCompletedRide.
  await group.pass(1000)
  expect({ leaveCompletedRide: group.flow.leaveCompletedRide(), left: group.left }).toEqual({
    leaveCompletedRide: { kind: 'webPostWorkoutSurvey' },
    left: [Normal, [true, false]],
  })
  expect(group.told.slice(1)).toEqual([dispatched])
})

test('An answer leads to the summary, and the levels shown there are stored', async () => {
  const { flow, told, pass, services } = await endRide()
  await pass(1000)
  // Besides reporting which step is open instead, this narrows the type of flow.state to the
  // survey step for surveyIn.
  if (flow.state?.step !== 'survey') throw new Error(`No survey, but ${flow.step}`)
  const page = surveyIn(flow, flow.state)
  page.handleOptionSelect(page.options[2]!)
  await page.handleSubmit()
  expect(flow.state).toMatchObject({ step: 'summary', ...result })

  new PostWorkoutSummaryViewModel(flow, flow.state as any).init()
  const levels = services.levels.getValidProgressionLevels().map((level) => level.getSnapshot())
  const change = (progressionId: ProgressionId, fromProgressionLevel: number, toProgressionLevel: number) => ({
    progressionId,
    fromProgressionLevel,
    toProgressionLevel,
  })
  const { Threshold, SweetSpot, Endurance } = ProgressionId
  // The first change stands alone and the others form an array. Endurance, from 3 to 3, shows that
  // an unchanged level is passed on too.
  const changes = [change(Threshold, 4.8, 5.2), [change(SweetSpot, 4.2, 4.4), change(Endurance, 3, 3)]]
  expect(told.at(-1)).toEqual(['levels', 'ride', changes, levels])
})

const unavailable = { details: { reason: AiFtpUnavailableReason.InvalidWeight } }

// An object under detection is enough to keep the summary open, even if its own detection is null.
// In the last row, the second true is showBioMetricsModal.
test.each<[string, Partial<RideResult>, string | null, unknown[]]>([
  ['with levels stays', {}, 'summary', []],
  ['with a new FTP stays', { celebrationData: null, postWorkoutDetection: { detection: { reason: 0, detection: null } } }, 'summary', []],
  ['without either ends', { celebrationData: null, postWorkoutDetection: unavailable }, null, [[true, true]]],
])('After 8 seconds, a summary %s', async (_, change, step, out) => {
  const { flow, left, pass } = await endRide()
  // This replaces the step while the analysis is still running. As left gets no Normal later, the
  // analysis no longer acts on the player once its second is over.
  flow.goToSummary({ ...result, ...change })
  new PostWorkoutSummaryViewModel(flow, flow.state as any).init()
  await pass(7999)
  expect(flow.step).toBe('summary')
  await pass(1)
  expect({ step: flow.step, left }).toEqual({ step, left: out })
})

test('Administrators can go through all steps of an old ride, and nothing is stored', async () => {
  const { clock, services, told } = flowServices()
  // Without a player, isPlayground is true, which is what keeps the preview from storing anything.
  const flow = new PostWorkoutFlowViewModel(services, finishedRide)
  await flow.initPostWorkoutFlow()
  const analysis = new AnalyzingWorkoutViewModel(flow).beginFakeAnalyzing()
  clock.pass(1000)
  await analysis
  const question = surveyIn(flow, flow.state as any)
  const [easy] = question.options
  expect({ easyText: easy?.text, projectionsCount: easy?.projections?.length }).toEqual({ easyText: 'Easy', projectionsCount: 7 })
  question.handleOptionSelect(easy!)
  await question.handleSubmit()
  new PostWorkoutSummaryViewModel(flow, flow.state as any).init()
  await settle()
  expect({ step: flow.step, told }).toEqual({ step: 'summary', told: [] })
})
