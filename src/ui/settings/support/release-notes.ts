interface ReleaseNote {
  /** Four numbers with dots between them. */
  version: string
  /** The day of the release, "YYYY-MM-DD". */
  date: string
  /** One change each, in a short sentence for members. */
  notes: readonly string[]
}

const firstVersion: ReleaseNote = {
  version: '0.1.0.0',
  date: '2026-12-31',
  notes: [
    'Ride structured workouts on your smart trainer, and pick up a ride where it was interrupted.',
    'Plan your training in the calendar, with workouts that adapt to you.',
    'Set texts, sounds and equipment in App Settings, also during a ride.',
  ],
}

/** What has changed for members on each system, newest first. */
export const releaseNotes: Record<'windows' | 'others', readonly ReleaseNote[]> = { windows: [firstVersion], others: [firstVersion] }
