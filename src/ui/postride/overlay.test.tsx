import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ready } from '../../core/services'
import { type FinishedRide, type PostWorkoutFlowViewModel, PostWorkoutServices } from '../../postride/flow'
import { finishedRide, flowServices, result } from '../../postride/test-flow'
import { renderScene } from '../kit/gallery/render-scene'
import { PostWorkoutFlowOverlay } from './overlay'
import { PostWorkoutFlowProvider, usePostWorkoutFlow } from './provider'
import { AfterRide } from './test-window'

function Flow({ take }: { take: (flow: PostWorkoutFlowViewModel) => void }) {
  take(usePostWorkoutFlow())
  return null
}

async function endRide(ride: Partial<FinishedRide> = {}, stored = Promise.resolve()) {
  const { services, clock, told } = flowServices()
  const left = [] as unknown[]
  let flow!: PostWorkoutFlowViewModel
  const player = {
    whenStored: () => stored,
    toggleMinimalMode() {},
    setNavigateToRideSummaryAsap: (...summary: unknown[]) => void left.push(summary),
  }
  const page = await renderScene(() => (
    <AfterRide services={[ready(services, PostWorkoutServices)]}>
      <PostWorkoutFlowProvider ride={{ ...finishedRide, ...ride }} player={player}>
        <Flow take={(taken) => (flow = taken)} />
        <PostWorkoutFlowOverlay />
      </PostWorkoutFlowProvider>
    </AfterRide>
  ))
  await flow.initPostWorkoutFlow()
  return { ...page, flow, clock, told, left }
}

test('The steps lead from the analysis to the calendar, and store answer and levels on the way', async () => {
  const { getByRole, getByText, clock, told, left } = await endRide()
  await expect.element(getByText('Analyzing Workout...')).toBeVisible()
  clock.pass(1000)
  await userEvent.click(getByText('Hard', { exact: true }))
  await userEvent.click(getByRole('button', { name: 'Submit' }))
  // On each screen after the survey, the main button gets the focus by itself, so that riders can go on by pressing Enter.
  await expect.element(getByRole('button', { name: 'Next' })).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  expect(told.map((entry) => (entry as string[])[0])).toEqual(['setting', 'answer', 'levels'])
  await expect.element(getByRole('button', { name: 'Continue' })).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => left).toEqual([[true, false]])
  await expect.element(getByRole('button', { name: 'Continue' })).not.toBeInTheDocument()
})

test("A step that can't be rendered leads to the last step", async () => {
  const { getByRole, flow } = await endRide()
  flow.goToSummary({ ...result, progressionLevels: null as never })
  await expect.element(getByRole('heading', { name: 'Workout Complete!' })).toBeVisible()
})

test("A ride that isn't stored on the disk yet shows a warning until it is", async () => {
  let store = () => {}
  const { getByRole, flow, clock } = await endRide(
    {},
    new Promise<void>((resolve) => {
      store = resolve
    }),
  )
  flow.goToWorkoutComplete()
  await expect.element(getByRole('button', { name: 'Continue' })).toBeVisible()
  clock.pass(5000)
  await expect.element(getByRole('alert')).toHaveTextContent("Your ride isn't saved yet.")
  store()
  await expect.element(getByRole('alert')).not.toBeInTheDocument()
})
