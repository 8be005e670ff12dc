import { observable, runInAction } from 'mobx'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { WebOnlineService } from '../../../api/web-online'
import { MessageBus } from '../../../core/bus/message-bus'
import { RequestStatus } from '../../../enums/services'
import { ActivityDetailsPanel } from '../../calendar/details/panel'
import { scenePlan, servicesOf } from '../../calendar/details/test-details'
import { renderScene } from '../../kit/gallery/render-scene'
import { NavigationStore } from '../../kit/side-panel/navigation-store'
import { SidePanel } from '../../kit/side-panel/side-panel'
import { SidePanelContext } from '../../kit/side-panel/side-panel-context'
import { RouteHistory } from '../../kit/window-frame/route-history'
import { RouteHistoryContext } from '../../kit/window-frame/routes'
import { RideTypeChanges } from '../../planning/schedule/ride-type'
import { standIn } from '../../settings/devices/test-devices'
import { WorkoutDetailsView } from '../../shell/addresses'
import { ServicesContext } from '../../shell/use-view-model'
import { alternateServices, original, others } from './test-alternates'

async function show(item: ReturnType<typeof scenePlan> | typeof original, answer = async () => others) {
  await page.viewport(1000, 1000)
  const replaceWorkout = vi.fn(async () => ({ status: RequestStatus.Success }))
  const publish = vi.fn(async (_message: { value: unknown }) => {})
  const web = observable({ isOnline: true })
  const own = [
    standIn(RideTypeChanges, { replaceWorkout } as object),
    standIn(MessageBus, { publish } as object),
    standIn(WebOnlineService, web as object),
  ]
  const services = servicesOf({ services: [...alternateServices(answer), ...own] })
  const panels = services.get(NavigationStore)
  const route = new RouteHistory('/webview/calendar')
  panels.openSidePanel(ActivityDetailsPanel, { item }, { size: 'large' })
  const screen = await renderScene(() => (
    <RouteHistoryContext value={route}>
      <ServicesContext value={services}>
        <SidePanelContext value={panels}>
          <SidePanel />
        </SidePanelContext>
      </ServicesContext>
    </RouteHistoryContext>
  ))
  const tracked = () => publish.mock.calls.map(([{ value }]) => value)
  return { screen, panels, route, replaceWorkout, tracked, setOnline: (isOnline: boolean) => runInAction(() => (web.isOnline = isOnline)) }
}

test('An alternate replaces the planned workout, unless the member goes back to the list', async () => {
  const plan = scenePlan({}, { workout: original })
  const { screen, panels, replaceWorkout, tracked } = await show(plan)
  await userEvent.click(screen.getByRole('radio', { name: 'Alternates' }))
  await expect.element(screen.getByRole('radio', { name: 'Alternates' })).toHaveFocus()
  const first = screen.getByRole('button', { name: /Antelope/ })
  const next = screen.getByRole('button', { name: /Bluebell/ })
  await userEvent.click(first)
  await expect.element(first).toHaveAttribute('aria-pressed', 'true')
  const ask = () => userEvent.click(screen.getByTestId('alternatesReplaceButton'))
  await ask()
  await userEvent.click(screen.getByRole('button', { name: 'Cancel' }))
  expect({ showSlideOut: panels.showSlideOut, replaceWorkoutCalls: replaceWorkout.mock.calls }).toEqual({
    showSlideOut: false,
    replaceWorkoutCalls: [],
  })

  await userEvent.click(first)
  await ask()
  await userEvent.click(next)
  await ask()
  await userEvent.click(screen.getByTestId('sidePanelModalReplaceButton'))
  await expect.poll(() => panels.showSidePanel).toBe(false)
  expect(replaceWorkout.mock.calls).toEqual([[plan, others[2], undefined]])
  expect(tracked()).toEqual([{ action: 'AlternateWorkoutReplace', value: { workoutId: 13, originalId: original.id } }])
})

test('An alternate to a workout of the library can be ridden at once', async () => {
  const { screen, panels, route } = await show(original)
  route.replace('/workouts', { workoutDetailsView: WorkoutDetailsView.Alternates })
  await userEvent.click(screen.getByRole('button', { name: /Antelope/ }))
  await expect.element(screen.getByRole('button', { name: 'Schedule' }).last()).toBeVisible()
  await userEvent.click(screen.getByRole('button', { name: 'Open' }))
  expect({ pathname: route.location.pathname, showSidePanel: panels.showSidePanel }).toEqual({
    pathname: '/workoutplayer/11',
    showSidePanel: false,
  })
})

test('After a failed request for alternates, a new connection sends no other; only "Try Again" does', async () => {
  const answer = vi.fn(async () => others).mockRejectedValueOnce(new Error('503'))
  const { screen, setOnline } = await show(original, answer)
  await userEvent.click(screen.getByRole('radio', { name: 'Alternates' }))
  await expect.element(screen.getByRole('alert')).toBeVisible()
  setOnline(false)
  await expect.element(screen.getByRole('alert')).not.toBeInTheDocument()
  setOnline(true)
  await expect.element(screen.getByRole('alert')).toBeVisible()
  expect(answer).toHaveBeenCalledTimes(1)
  await userEvent.click(screen.getByRole('button', { name: 'Try Again' }))
  await expect.element(screen.getByRole('button', { name: /Antelope/ })).toBeVisible()
})
