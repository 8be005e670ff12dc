import { DateTime } from 'luxon'

/**
 * The time of the last change, which every row of the catalogue (workouts, plans and other shipped data) gets. Set it to the present day
 * when you change a row: then the web service offers the new rows, and installations copy them from the new archive.
 */
export const catalogueDate = DateTime.fromISO('2026-12-31T06:00:00Z', { zone: 'utc' })
