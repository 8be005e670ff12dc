import * as kinds from './messages'

/**
 * Texts that explain a kind of workout, such as sustained endurance. `title` and `goalTitle` are headings for one text each; each of the
 * three benefits has a name and a text.
 */
export type WorkoutKindDescription = typeof kinds.sustainedEndurance & { closing?: string }

const descriptions: Readonly<Record<string, WorkoutKindDescription>> = { ...kinds }

/** Returns the texts that explain a kind of workout. Undefined if this release doesn't know the kind. */
export const workoutTypeDescription = (kind: string | undefined): WorkoutKindDescription | undefined =>
  kind !== undefined && Object.hasOwn(descriptions, kind) ? descriptions[kind] : undefined
