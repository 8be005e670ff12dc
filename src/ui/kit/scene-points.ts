const blocks = [40, 65, 50, 95, 50, 105, 50, 120, 40]

/** The course of a sample workout with some hard intervals, for the component gallery. */
export const scenePoints = blocks.flatMap((ftpPercent, block) => [block, block + 1].map((at) => ({ seconds: at * 300, ftpPercent })))
