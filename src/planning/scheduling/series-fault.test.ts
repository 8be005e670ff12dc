import { DateTime } from 'luxon'
import { expect, test } from 'vitest'
import { RecurrenceEditScope } from '../../enums/calendar'
import type { CalendarRecurrence } from '../calendar-recurrence'
import { failed } from './messages'
import { seriesFault } from './series-fault'

const { New, ThisOnly, ThisAndFuture, EndSeries } = RecurrenceEditScope
const { endsTooEarly } = failed

test.each([
  [12, 12, ThisAndFuture, null],
  [12, 13, ThisAndFuture, endsTooEarly],
  [12, 13, New, endsTooEarly],
  [12, 13, ThisOnly, null],
  [12, 13, EndSeries, null],
  [null, 13, ThisAndFuture, null],
])('a series that ends on March %s and goes on from March %i, with scope %i: %s', (end, day, scope, fault) => {
  const endDate = end && DateTime.utc(2024, 3, end)
  const calendarRecurrence = { endDate } as CalendarRecurrence
  expect(seriesFault({ calendarRecurrence, date: DateTime.utc(2024, 3, day) }, scope)).toBe(fault)
})
