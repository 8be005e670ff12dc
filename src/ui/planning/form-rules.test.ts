import { DateTime, Duration } from 'luxon'
import { expect, test } from 'vitest'
import { ActivityType } from '../../enums/activity'
import { FormModel } from '../kit/form-model'
import { AreWorkingSets, HasDuration, IsLastDay, IsPlannableDay } from './form-rules'

const hour = Duration.fromObject({ hours: 1 })
const day = (text: string) => DateTime.fromISO(text, { zone: 'utc' })

class Plan extends FormModel {
  today = day('2026-06-14')
  startDate = day('2026-06-14')
  type = ActivityType.Running
  inputDistance: number | null = null
  @IsPlannableDay() date: DateTime | null = day('2026-06-14')
  @IsLastDay() endDate: DateTime | null = day('2026-06-14')
  @HasDuration() duration: Duration | null = hour
  @AreWorkingSets() sets = { core: 0, full: 100, lower: 3, upper: 4 }
}

test.each<[field: string, changes: Partial<Plan>, message: string | null]>([
  ['date', { date: null }, 'Please enter a valid start date'],
  ['date', { date: DateTime.invalid('typing') }, 'Please enter a valid start date'],
  ['date', { date: day('2017-12-31') }, 'Cannot plan this far in the past.'],
  ['date', { date: day('2028-06-15') }, 'Can only plan 2 years in the future'],
  ['date', { date: day('2028-06-14') }, null],
  ['endDate', { endDate: null }, 'End date must be after start date'],
  ['endDate', { endDate: day('2026-06-13') }, 'End date must be after start date'],
  ['endDate', { endDate: day('2028-06-15') }, 'Can only plan 2 years in the future'],
  ['duration', { duration: Duration.fromMillis(0) }, 'Please enter a duration'],
  ['duration', { duration: null, inputDistance: 50 }, 'Please enter a duration'],
  ['duration', { duration: null, inputDistance: 50, type: ActivityType.Swimming }, null],
  ['sets', { sets: { core: 101, full: 0, lower: 0, upper: 0 } }, 'Please enter sets between 0 and 100.'],
  ['sets', { sets: { core: 2.5, full: 0, lower: 0, upper: 0 } }, 'Please enter sets between 0 and 100.'],
])('%s of %j has the error %s', (field, changes, message) => {
  const plan = Object.assign(new Plan(), changes)
  expect({ validateFormSync: plan.validateFormSync(), firstErrorMessage: plan.getFirstErrorMessage(field) }).toEqual({
    validateFormSync: message === null,
    firstErrorMessage: message,
  })
})
