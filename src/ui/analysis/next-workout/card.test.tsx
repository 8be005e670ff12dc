/*
 * Runs the next workout's card in a browser on top of offline services and checks where its
 * buttons lead. `show` builds the surroundings from a setting of planned days, workouts, rides and
 * day colour, and returns the means to click and to read the address. Dialogs are checked through
 * `modalStore`, which the tests share, so a test that opens one has to leave it closed.
 */
import { observer } from 'mobx-react-lite'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { FtpTestWorkouts } from '../../../domain/ftp'
import { WorkoutType } from '../../../enums/activity'
import { DayColor } from '../../../enums/coaching'
import { AdaptationReason } from '../../../enums/planning'
import { RpeAdaptationModal } from '../../calendar/cards/rpe-dialog'
import { sceneRide, sceneWorkout } from '../../calendar/details/test-details'
import { renderScene } from '../../kit/gallery/render-scene'
import { modalStore } from '../../kit/modal/modal-store'
import { RouteHistory } from '../../kit/window-frame/route-history'
import { RouteHistoryContext } from '../../kit/window-frame/routes'
import { AdaptationsStatus } from '../../planning/adaptations/store'
import { type AiFtp, AiFtpWorkflowContext } from '../../postride/ai-ftp/provider'
import { offlineServices, plannedFor } from '../../shell/offline/scene-services'
import { ServicesContext } from '../../shell/use-view-model'
import { NextWorkoutCard } from './card'
import { useNextWorkout } from './provider'

/**
 * Calls the hook inside the contexts that `show` provides. The "page" element appears only once
 * the next workout is known, so finding it also means that loading is over.
 */
const TheCard = observer(() => {
  const next = useNextWorkout()
  return (
    next.isKnown && (
      <div data-testid="page">
        <NextWorkoutCard next={next} />
      </div>
    )
  )
})

async function show(setting: Parameters<typeof offlineServices>[0]) {
  // An address that still equals this one shows that nothing has navigated.
  const route = new RouteHistory('/offline-view/career')
  const initAiFtpWorkflow = vi.fn()
  const { services } = offlineServices(setting)
  const screen = await renderScene(() => (
    <RouteHistoryContext value={route}>
      <ServicesContext value={services}>
        <AiFtpWorkflowContext value={{ orchestrator: { initAiFtpWorkflow } } as unknown as AiFtp}>
          <TheCard />
        </AiFtpWorkflowContext>
      </ServicesContext>
    </RouteHistoryContext>
  ))
  // A function, so that it reads the route after a click and not at the time of rendering.
  const address = () => route.location.pathname + route.location.search
  return { screen, address, initAiFtpWorkflow, load: () => userEvent.click(screen.getByRole('button', { name: 'Load Workout' })) }
}

const outside = sceneWorkout({ id: 2301, name: 'On the Road', type: WorkoutType.Outside })
const inside = sceneWorkout({ id: 2101, name: 'In the Cellar' })
const rampTest = sceneWorkout({ id: FtpTestWorkouts.RampTest, name: 'Ramp Test', type: WorkoutType.Test })
/**
 * Counted from the default day of `plannedFor`, June 10, and not from the real clock.
 */
const tomorrow = plannedFor().date.plus({ days: 1 })

// Each case gives a name, the changes to the planned activity, the workouts available offline and
// the id of the workout that should open.
test.each([
  ['an outside workout is ridden inside', { workoutId: outside.id }, [inside, outside], 2101],
  [
    'the ramp test can be taken today, in place of what proved too hard for tomorrow',
    { adaptationReason: AdaptationReason.AiFailedHard, date: tomorrow },
    [rampTest],
    rampTest.id,
  ],
])('Without a connection %s, and the plan stays as it is', async (_, planned, workouts, ridden) => {
  const activity = plannedFor(planned, outside)
  // Remembered before the click, to prove that opening another workout leaves the planned
  // activity's own id alone.
  const { workoutId } = activity
  const { address, load } = await show({ days: [activity], workouts })
  await load()
  expect({ address: address(), workoutId: activity.workoutId }).toEqual({
    address: `/workoutplayer/${ridden}?plannedActivityId=day`,
    workoutId,
  })
})

test('On a red day the member is warned before a workout', async () => {
  const { address, load } = await show({ days: [plannedFor()], color: DayColor.Red, isOnline: true })
  await load()
  // The warning holds the navigation back until the member confirms.
  expect({ address: address(), isShown: modalStore.isShown }).toEqual({ address: '/offline-view/career', isShown: true })
  // Confirms the warning by calling the handler in the store's config directly. It must both open
  // the workout and close the dialog.
  modalStore.config!.basicModalProps!.secondaryButton!.onClick!()
  expect({ address: address(), isShown: modalStore.isShown }).toEqual({
    address: '/workoutplayer/2101?plannedActivityId=day',
    isShown: false,
  })
})

test('If the coaching suggests another workout, the member can see both', async () => {
  const { screen } = await show({ days: [plannedFor()], isOnline: true, status: AdaptationsStatus.RpeAdaptationPending })
  await userEvent.click(screen.getByRole('button', { name: 'Adaptation Pending' }))
  expect(modalStore.config?.component).toBe(RpeAdaptationModal)
  // Without this, the dialog would still count as shown in later tests.
  modalStore.closeModal()
})

test("On a red day without a workout only today's ride shows, if there is one", async () => {
  // The only workout is tomorrow's, so the red day makes the card turn to today's ride.
  const days = [plannedFor({ date: tomorrow })]
  const { screen } = await show({ days, color: DayColor.Red, rides: [sceneRide({ outsideWorkoutName: 'Coffee' })] })
  await expect.element(screen.getByText('Coffee')).toBeVisible()
  // Removes the first card, so that the queries below can't find it.
  await screen.unmount()
  const { screen: empty } = await show({ days, color: DayColor.Red })
  // The element exists but is empty, so the card has rendered nothing, which differs from still
  // loading.
  await expect.element(empty.getByTestId('page')).toBeEmptyDOMElement()
})

test('An FTP test can be replaced by an estimate, which needs the web service', async () => {
  const days = [plannedFor({ workoutId: rampTest.id }, rampTest)]
  const { screen, initAiFtpWorkflow } = await show({ days, isOnline: true })
  await userEvent.click(screen.getByRole('button', { name: 'AI FTP Estimate' }))
  // The workflow must start exactly once, with the page's name and the details of the planned
  // test.
  expect(initAiFtpWorkflow.mock.calls).toEqual([['career', { workoutId: rampTest.id, name: 'Ramp Test', activityId: days[0]!.id }]])
  await screen.unmount()
  const { screen: offline } = await show({ days, workouts: [rampTest] })
  // Waiting for this button first gives the check below its meaning, as that one doesn't wait and
  // would also pass before the card has loaded.
  await expect.element(offline.getByRole('button', { name: 'Load Workout' })).toBeVisible()
  expect(offline.getByRole('button', { name: 'AI FTP Estimate' }).elements()).toEqual([])
})

test('A workout of a later day can only be looked at', async () => {
  const { screen } = await show({ days: [plannedFor({ date: tomorrow })] })
  await expect.element(screen.getByText('on Thursday, June 11')).toBeVisible()
  // A single button means that "Load Workout" is missing, as the row of actions is for today only.
  expect(screen.getByRole('button').elements()).toHaveLength(1)
})
