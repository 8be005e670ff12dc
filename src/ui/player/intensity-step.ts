/** Points by which a held button or key changes the intensity, counted from 1. After ten small steps they are large. */
export const intensityStep = (count: number, intensity: number) => (count > 10 && intensity > 10 && intensity <= 989 ? 10 : 1)

/** Milliseconds between them. */
export const intensityPause = 150
