import { expect, test, vi } from 'vitest'
import { ActivityType } from '../../../enums/activity'
import { RecurrenceEditScope } from '../../../enums/calendar'
import { RequestStatus } from '../../../enums/services'
import type { PlannedActivity } from '../../../planning/planned-activity'
import { ModalStore } from '../../kit/modal/modal-store'
import { ItemActions } from './item-actions'
import { sceneActivity, scenePlan, tuesday } from './scene-items'

function open(status = RequestStatus.Success) {
  const modals = new ModalStore()
  const scheduling = {
    addOrUpdatePlannedActivity: vi.fn(async (_activity: PlannedActivity, _options?: object) => ({ status, error: 'Not saved' })),
    displayDeletedBanner: vi.fn(),
    displayErrorBanner: vi.fn(),
  }
  const activities = { deleteActivity: vi.fn(async () => true) }
  const actions = new ItemActions(scheduling, {} as never, {} as never, activities, modals)
  return { actions, activities, modals, scheduling }
}

test('a day of a series moves only once the member has said how far that reaches', async () => {
  const { actions, modals, scheduling } = open()
  const day = scenePlan().clone({ calendarRecurrence: { id: 'series' } as never, recurrenceIndex: 3 })
  actions.moveTo(day, tuesday.plus({ days: 2 }))
  expect(scheduling.addOrUpdatePlannedActivity).not.toHaveBeenCalled()
  modals.config!.componentProps.onSave(RecurrenceEditScope.ThisAndFuture)
  const [moved, options] = scheduling.addOrUpdatePlannedActivity.mock.lastCall!
  expect([moved.date.toISODate(), modals.isShown]).toEqual(['2024-03-07', false])
  expect(options).toMatchObject({ scope: RecurrenceEditScope.ThisAndFuture, originalDate: tuesday })
})

test('a move that the service refuses is told, and one to the same day sends nothing', async () => {
  const { actions, scheduling } = open(RequestStatus.Error)
  actions.moveTo(scenePlan(), tuesday.setZone('Asia/Tokyo', { keepLocalTime: true }))
  expect(scheduling.addOrUpdatePlannedActivity).not.toHaveBeenCalled()
  actions.moveTo(scenePlan(), tuesday.plus({ days: 1 }))
  await vi.waitFor(() => expect(scheduling.displayErrorBanner).toHaveBeenCalledWith('Not saved'))
})

test('a run is deleted after the member has confirmed it', async () => {
  const { actions, activities, modals, scheduling } = open()
  actions.delete(sceneActivity(ActivityType.Running))
  expect([modals.config!.basicModalProps!.title, activities.deleteActivity.mock.calls.length]).toEqual(['Delete this Activity?', 0])
  modals.config!.basicModalProps!.primaryButton!.onClick()
  await vi.waitFor(() => expect(scheduling.displayDeletedBanner).toHaveBeenCalledWith('Running Activity Deleted from Calendar'))
})
