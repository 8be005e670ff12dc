import { DateTime } from 'luxon'

/**
 * The version of every row in the catalogue. Set it to the day on which a row changes: the web service then offers the
 * changed rows, and installations that have the new archive copy them from there.
 */
export const catalogueDate = DateTime.fromISO('2026-12-31T06:00:00Z', { zone: 'utc' })
