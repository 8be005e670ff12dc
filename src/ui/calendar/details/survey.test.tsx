import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ready } from '../../../core/services'
import { CalendarSchedulingService } from '../../../planning/scheduling/calendar-scheduling-service'
import { renderScene } from '../../kit/gallery/render-scene'
import { DetailsViewModelFactory } from './models/factory'
import type { ActivityViewModel } from './models/ride'
import { PostRideSurveySection } from './survey'
import { DetailsScene, sceneRide, servicesOf } from './test-details'

test('a member names an effort and its reason in their own words; what was not stored can be sent again', async () => {
  const saveAnswer = vi.fn().mockRejectedValueOnce(new Error('full')).mockResolvedValue(undefined)
  const displayErrorBanner = vi.fn()
  const services = [ready({ displayErrorBanner } as never, CalendarSchedulingService)]
  const ride = servicesOf({ saveAnswer }).get(DetailsViewModelFactory).create(sceneRide()) as ActivityViewModel
  const screen = await renderScene(() => (
    <DetailsScene services={services}>
      <PostRideSurveySection ride={ride} />
    </DetailsScene>
  ))
  const press = (name: string) => userEvent.click(screen.getByRole('button', { name }))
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

test('whoever changes the effort need not say the reason again', async () => {
  const saveAnswer = vi.fn(async () => {})
  const ride = servicesOf({ saveAnswer }).get(DetailsViewModelFactory).create(sceneRide()) as ActivityViewModel
  const screen = await renderScene(() => (
    <DetailsScene>
      <PostRideSurveySection ride={ride} />
    </DetailsScene>
  ))
  for (const name of ['Very Hard', 'Fatigue', 'Back', 'Maximum Effort', 'Save']) await userEvent.click(screen.getByRole('button', { name }))
  await vi.waitFor(() => expect(saveAnswer).toHaveBeenCalledExactlyOnceWith(ride.item.id, 5, 51, null))
})
