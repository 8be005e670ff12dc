import { DateTime } from 'luxon'
import { expect, test } from 'vitest'
import { RacePriority } from '../../enums/calendar'
import { FormModel } from '../kit/form-model'
import { EndsApartFromPlans, isTooNearToAnother, type SpacedRace, StartsApartFromPlans } from './plan-rules'

const day = (text: string) => DateTime.fromISO(text, { zone: 'utc' })

class Plan extends FormModel {
  existingPlans = [{ id: 'base', name: 'Base', start: day('2026-06-01'), end: day('2026-06-28') }]
  customPlanId: string | null = null
  @StartsApartFromPlans() startDate: DateTime | null = null
  @EndsApartFromPlans() endDate: DateTime | null = null
}

const startsTooEarly = "This plan starts before your Base ends. Plans shouldn't run concurrently."
const endsTooLate = "This plan ends after Base starts. Plans shouldn't run concurrently."

test.each([
  ['2026-06-28', null, null, [startsTooEarly, null]],
  ['2026-06-29', '2026-07-28', null, [null, null]],
  ['2026-05-01', '2026-05-31', null, [null, null]],
  ['2026-05-01', '2026-06-01', null, [null, endsTooLate]],
  // The plan that is edited is itself one of the existing plans. It doesn't conflict with itself.
  ['2026-06-01', '2026-07-05', 'base', [null, null]],
])('with an existing plan in June, a plan from %s to %s with the id %s has the errors %j', (start, end, customPlanId, messages) => {
  const plan = Object.assign(new Plan(), { startDate: day(start), endDate: end && day(end), customPlanId })
  plan.validateFormSync()
  expect(['startDate', 'endDate'].map((field) => plan.getFirstErrorMessage(field))).toEqual(messages)
})

const race = (id: string, date: string, others: Partial<SpacedRace> = {}): SpacedRace => ({
  id,
  date: day(date),
  racePriority: RacePriority.A,
  plannedActivityGroupId: null,
  ...others,
})

test.each<[SpacedRace, isTooNear: boolean]>([
  [race('new', '2026-04-05'), true],
  [race('new', '2026-04-04'), false],
  [race('new', '2026-07-26'), true],
  [race('new', '2026-07-27'), false],
  [race('new', '2026-05-31', { racePriority: RacePriority.B }), false],
  [race('goal', '2026-05-31'), false],
  // Stages of the same race aren't too close to each other, nor to the race as a whole.
  [race('new', '2026-05-31', { plannedActivityGroupId: 'tour' }), false],
  [race('tour', '2026-05-31'), false],
])('with a goal on 31 May, %j is too close: %s', (edited, isTooNear) => {
  expect(isTooNearToAnother(edited, [race('goal', '2026-05-31', { plannedActivityGroupId: 'tour' })])).toBe(isTooNear)
})
