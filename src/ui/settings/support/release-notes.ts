interface ReleaseNote {
  /** The application's version: four numbers separated by dots. */
  version: string
  /** Date of the release as "YYYY-MM-DD". */
  date: string
  /** Short sentences, each about one change that members notice. */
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

/** Release notes by system, newest first. */
export const releaseNotes: Record<'windows' | 'others', readonly ReleaseNote[]> = { windows: [firstVersion], others: [firstVersion] }
