import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { Workout } from '../../../domain/workouts/workout'
import { OpenType } from '../../../enums/planning'
import { RequestStatus } from '../../../enums/services'
import type { PlannedActivity } from '../../../planning/planned-activity'
import { CalendarSchedulingService } from '../../../planning/scheduling/calendar-scheduling-service'
import { renderScene } from '../../kit/gallery/render-scene'
import type { NavigationStore } from '../../kit/side-panel/navigation-store'
import { standIn, WithPlanning } from '../scene-services'
import { ScheduleWorkoutPanel } from './panel'
import { Hidden } from './schedule.scenes'
import { everyWeek, planned, ScheduleForm } from './test-schedule'

test('After a failure, the form stays open with its input and the reason; after saving, it closes', async () => {
  const addOrUpdatePlannedActivity = vi.fn(async () => ({ status: RequestStatus.Error, error: 'The service is away' }))
  const displaySuccessBanner = vi.fn()
  const scheduling = standIn(CalendarSchedulingService, { addOrUpdatePlannedActivity, displaySuccessBanner })
  await renderScene(() => <ScheduleForm activity={everyWeek()} services={[scheduling]} />)
  const date = page.getByLabelText('Date')
  await userEvent.fill(date, '06/03/2024')
  await userEvent.keyboard('{Enter}')
  await userEvent.click(page.getByRole('radio', { name: 'This activity only' }))
  const save = page.getByRole('button', { name: 'Save' })
  await userEvent.click(save.last())
  await expect.element(page.getByRole('alert')).toHaveTextContent('The service is away')
  await expect.element(date).toHaveValue('06/03/2024')
  expect(displaySuccessBanner).not.toHaveBeenCalled()

  addOrUpdatePlannedActivity.mockResolvedValue({ status: RequestStatus.Success, error: '' })
  await userEvent.click(save)
  await userEvent.click(save.last())
  await expect.element(page.getByTestId('scheduleWorkoutForm')).not.toBeInTheDocument()
  expect(displaySuccessBanner).toHaveBeenCalledOnce()
})

test('The duration of an open ride can be changed from an hour to 45 minutes, field by field', async () => {
  const addOrUpdatePlannedActivity = vi.fn(async (_: PlannedActivity) => ({ status: RequestStatus.Success }))
  const scheduling = standIn(CalendarSchedulingService, { addOrUpdatePlannedActivity, displaySuccessBanner() {} })
  await renderScene(() => <ScheduleForm activity={planned({ openType: OpenType.SoloRide })} services={[scheduling]} />)
  await userEvent.fill(page.getByRole('textbox', { name: 'hours' }), '0')
  await userEvent.fill(page.getByRole('textbox', { name: 'minutes' }), '45')
  await userEvent.keyboard('{Enter}')
  await vi.waitFor(() => expect(addOrUpdatePlannedActivity.mock.lastCall?.[0].duration.as('minutes')).toBe(45))
})

test('The form keeps its day and asks for a start time when the member chooses a group beside it', async () => {
  const workout = { id: 1 } as Workout
  let panels: NavigationStore | undefined
  const open = (store: NavigationStore) => {
    panels = store
    store.openSidePanel(ScheduleWorkoutPanel, { workout })
  }
  await renderScene(() => <WithPlanning open={open} />)
  const date = page.getByRole('combobox', { name: 'Date' })
  await userEvent.fill(date, '06/03/2024')
  panels!.updateSidePanelProps({ workout, isForGroup: true })
  await expect.element(page.getByRole('combobox', { name: 'Select Start Time' })).toBeVisible()
  await expect.element(date).toHaveValue('06/03/2024')
})

test('Testers see the kind of a hidden workout', async () => {
  await renderScene(Hidden)
  await expect.element(page.getByLabelText('Workout Zone')).toHaveDisplayValue('Endurance')
})
