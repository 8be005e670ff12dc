/**
 * Percentage points by which the workout's intensity changes while a button or key is held. `count` is the number of the repetition, from
 * 1. The first ten steps are small.
 */
export const intensityStep = (count: number, intensity: number) => (count > 10 && intensity > 10 && intensity <= 989 ? 10 : 1)

/** Milliseconds between two changes of the intensity while a button or key is held. */
export const intensityPause = 150
