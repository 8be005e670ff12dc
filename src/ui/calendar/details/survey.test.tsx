import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ready } from '../../../core/services'
import { CalendarSchedulingService } from '../../../planning/scheduling/calendar-scheduling-service'
import { renderScene } from '../../kit/gallery/render-scene'
import { DetailsViewModelFactory } from './models/factory'
import type { ActivityViewModel } from './models/ride'
import { PostRideSurveySection } from './survey'
import { DetailsScene, sceneRide, servicesOf } from './test-details'

async function open(saveAnswer: () => Promise<void>) {
  const displayErrorBanner = vi.fn()
  const services = [ready({ displayErrorBanner } as never, CalendarSchedulingService)]
  const ride = servicesOf({ saveAnswer }).get(DetailsViewModelFactory).create(sceneRide()) as ActivityViewModel
  const screen = await renderScene(() => (
    <DetailsScene services={services}>
      <PostRideSurveySection ride={ride} />
    </DetailsScene>
  ))
  const press = (name: string) => userEvent.click(screen.getByRole('button', { name }))
  return { displayErrorBanner, press, ride, screen }
}

test('a member can give an effort and a reason in their own words, and try again if saving fails', async () => {
  const saveAnswer = vi.fn().mockRejectedValueOnce(new Error('full')).mockResolvedValue(undefined)
  const { displayErrorBanner, press, ride, screen } = await open(saveAnswer)
  await press('Maximum Effort')
  await expect.element(screen.getByRole('button', { name: 'Save' })).toBeDisabled()
  await press('Other')
  await userEvent.fill(screen.getByRole('textbox'), 'Headwind')
  await press('Save')
  await vi.waitFor(() => expect(displayErrorBanner).toHaveBeenCalled())
  await expect.element(screen.getByRole('textbox')).toHaveValue('Headwind')
  await press('Save')
  await vi.waitFor(() => expect(saveAnswer).toHaveBeenCalledTimes(2))
  expect(saveAnswer).toHaveBeenLastCalledWith(ride.item.id, 5, 52, 'Headwind')
})

test('the reason stays selected when the member changes the effort', async () => {
  const saveAnswer = vi.fn(async () => {})
  const { press, ride } = await open(saveAnswer)
  for (const name of ['Very Hard', 'Fatigue', 'Back', 'Maximum Effort', 'Save']) await press(name)
  await vi.waitFor(() => expect(saveAnswer).toHaveBeenCalledExactlyOnceWith(ride.item.id, 5, 51, null))
})

test('a reason is saved only if the member has chosen it, and without text that was written for another reason', async () => {
  const saveAnswer = vi.fn(async () => {})
  const { press, ride, screen } = await open(saveAnswer)
  await press('Maximum Effort')
  const fatigue = screen.getByRole('button', { name: 'Fatigue' })
  await expect.element(fatigue).toBeVisible()
  // Simulates the second click of a double click on an effort. It hits the reasons, which have just appeared there, but must not select
  // one.
  fatigue.element().dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 2 }))
  await press('Back')
  await press('Maximum Effort')
  await expect.element(fatigue).toHaveAttribute('aria-pressed', 'false')
  await press('Other')
  await userEvent.fill(screen.getByRole('textbox'), 'Headwind')
  await press('Back')
  await press('Fatigue')
  await press('Save')
  await vi.waitFor(() => expect(saveAnswer).toHaveBeenCalledWith(ride.item.id, 5, 51, null))
})
