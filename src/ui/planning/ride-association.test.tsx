/*
 * Checks in a real browser how a ride's match is shown and changed. `show` renders the association
 * of a ride with mocked scheduling and modals, and returns helpers that pick a menu entry and read
 * what was saved. The tests then compare the sequence of saves, since the order of releasing the
 * old match and claiming the new one matters. Others cover the picture on the card, the link to
 * the form of a race and a day with nothing planned.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { OnlineService } from '../../api/online'
import type { Workout } from '../../domain/workouts/workout'
import { OpenType } from '../../enums/planning'
import { RequestStatus } from '../../enums/services'
import type { PlannedActivity } from '../../planning/planned-activity'
import { sceneItems, scenePlan, sceneRide, sceneWorkout } from '../calendar/cards/scene-items'
import { renderScene } from '../kit/gallery/render-scene'
import { NavigationStore } from '../kit/side-panel/navigation-store'
import { standIn, standInWindow } from '../settings/devices/test-devices'
import type { ModalConfig } from '../shell/service-modal/modal-service'
import { StageAnnotationsPanel } from './races/calendar-panel'
import { RideAssociationList } from './ride-association'
import { plannedRide, WithDay } from './test-day'

// Choices in the menu go through `runIfOnline`, so the tests need a service that reports being
// online.
beforeAll(() => standInWindow(standIn(OnlineService, { isOnline: true })))

async function show(matched: PlannedActivity | null, planned: PlannedActivity[]) {
  // Saving succeeds unless a test queues another answer with `mockResolvedValueOnce`.
  const updateActivityMatch = vi.fn(async (_: PlannedActivity, __: string | null) => ({ status: RequestStatus.Success, error: '' }))
  const displayErrorBanner = vi.fn()
  // The question is only recorded, so nothing is confirmed until a test calls its action.
  const openModal = vi.fn((_: ModalConfig) => {})
  const panels = new NavigationStore()
  const screen = await renderScene(() => (
    <WithDay
      planned={planned}
      scheduling={{ updateActivityMatch, displayErrorBanner }}
      modals={{ openModal, closeModal() {} }}
      panels={panels}
    >
      <RideAssociationList ride={sceneRide({}, { matchedActivity: matched })} />
    </WithDay>
  ))
  const choose = async (button: string, entry: string) => {
    await userEvent.click(screen.getByRole('button', { name: button }))
    // The title of the matched card can have the same text as a menu entry. The entry comes later
    // in the page, hence the last one.
    await userEvent.click(screen.getByText(entry, { exact: true }).last())
  }
  // Splicing empties the list of recorded calls, so each reading returns just the saves since the
  // previous one.
  const saved = () => updateActivityMatch.mock.calls.splice(0).map(([{ id }, rideId]) => [id, rideId])
  return { screen, choose, saved, updateActivityMatch, displayErrorBanner, openModal, panels }
}

/**
 * This is already matched with the rendered ride, whose id is `ride`.
 */
const first = plannedRide('first', { workoutRecordId: 'ride' })
const second = plannedRide('second', { openType: OpenType.GroupRide, name: 'Second' })

test('a ride can be matched with another planned activity or with none; if that fails, the old match stays', async () => {
  // The mock changes no activity, so `first` stays the match during the whole test, and each later
  // change begins by releasing it.
  const { choose, saved, updateActivityMatch, displayErrorBanner } = await show(first, [first, second])
  await choose('Change Association', 'Crow Ridge +2')
  // Choosing the present match again saves nothing.
  expect(saved()).toEqual([])
  await choose('Change Association', 'Second')
  await vi.waitFor(() => expect(saved()).toEqual([['first', null], ['second', 'ride']])) // biome-ignore format: one line
  await choose('Change Association', 'unplanned ride')
  await vi.waitFor(() => expect(saved()).toEqual([['first', null]]))
  // Here the release itself is refused. The new activity must then not be claimed, so one call is
  // expected.
  updateActivityMatch.mockResolvedValueOnce({ status: RequestStatus.Error, error: 'Refused' })
  await choose('Change Association', 'Second')
  await vi.waitFor(() => expect(displayErrorBanner).toHaveBeenCalledWith('Refused'))
  expect(saved()).toEqual([['first', null]])
  const success = { status: RequestStatus.Success, error: '' }
  // Now the release succeeds and the claim is refused. The third call gets the default success and
  // gives `first` back to the ride.
  updateActivityMatch.mockResolvedValueOnce(success).mockResolvedValueOnce({ status: RequestStatus.Error, error: 'Taken' })
  await choose('Change Association', 'Second')
  await vi.waitFor(() => expect(saved()).toEqual([['first', null], ['second', 'ride'], ['first', 'ride']])) // biome-ignore format: one line
})

test('the member must confirm before a planned activity is taken from another ride', async () => {
  const taken = plannedRide('taken', { workoutRecordId: 'another' })
  const { choose, saved, openModal } = await show(null, [taken])
  await choose('Match', 'Crow Ridge +2')
  expect(saved()).toEqual([])
  // Confirming by hand runs the same function as the button of the dialog.
  openModal.mock.lastCall![0].primaryAction!()
  await vi.waitFor(() => expect(saved()).toEqual([['taken', 'ride']]))
})

test('a hidden workout can be matched without revealing it', async () => {
  const { choose, saved } = await show(null, [sceneItems().hidden])
  // The entry bears the name of the training zone in place of the workout's name.
  await choose('Match', 'Sweet Spot')
  await vi.waitFor(() => expect(saved()).toEqual([['plan', 'ride']]))
})

test('the card of an inside workout has its own picture, even if it replaced another workout', async () => {
  const pictureOf = async (originalWorkout: Workout | null) => {
    const { screen } = await show(scenePlan({ workoutId: 7 }, { workout: sceneWorkout(), originalWorkout }), [])
    return screen.container.querySelector('img')?.src
  }
  const own = await pictureOf(null)
  expect(own).toMatch(/^data:/)
  // The replaced workout has a different course, so using it for the picture would give another
  // data URL.
  expect(await pictureOf(sceneWorkout({ coursePoints: '0,50;600,120' }))).toBe(own)
})

test('a ride that was planned as a race has a link to the form of the race', async () => {
  const { race } = sceneItems()
  const { panels, screen } = await show(race, [race])
  await userEvent.click(screen.getByRole('button', { name: 'Edit Original' }))
  expect({ slideOutComponent: panels.slideOutComponent, slideOutProps: panels.slideOutProps }).toEqual({
    slideOutComponent: StageAnnotationsPanel,
    slideOutProps: { activity: race },
  })
})

test('a day without planned activities has nothing to match', async () => {
  const { screen } = await show(null, [])
  expect(screen.getByTestId('noAssociationText').element().textContent).toBe('No associated ride...')
  // Neither the menu nor the edit button may be left, as both need a planned activity.
  expect(screen.container.querySelector('button')).toBeNull()
})
