/**
 * Points by which step `count` of a held button or key changes the intensity; `count` starts at 1. After ten small steps they are large.
 */
export const intensityStep = (count: number, intensity: number) => (count > 10 && intensity > 10 && intensity <= 989 ? 10 : 1)

/** Milliseconds between two steps while a button or key is held. */
export const intensityPause = 150
