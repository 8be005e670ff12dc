const blocks = [40, 65, 50, 95, 50, 105, 50, 120, 40]

/** For scenes: the course of a workout with some hard intervals. */
export const scenePoints = blocks.flatMap((ftpPercent, block) => [block, block + 1].map((at) => ({ seconds: at * 300, ftpPercent })))
