import * as kinds from './messages'

/** Ids of texts. `title` and `goalTitle` stand above one text each; of the three benefits each has a name. */
export type WorkoutKindDescription = typeof kinds.sustainedEndurance & { closing?: string }

const descriptions: Readonly<Record<string, WorkoutKindDescription>> = { ...kinds }

/** What a coach says of a kind of workout. Undefined for one that this release doesn't know. */
export const workoutTypeDescription = (kind: string | undefined): WorkoutKindDescription | undefined =>
  kind !== undefined && Object.hasOwn(descriptions, kind) ? descriptions[kind] : undefined
