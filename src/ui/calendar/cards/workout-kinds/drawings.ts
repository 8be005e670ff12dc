/**
 * Segment of a simplified power chart: width in any unit, height in percent of the picture. If `end` is set, the segment slopes to that
 * height.
 */
type Piece = readonly [width: number, height: number, end?: number]

const times = (count: number, ...pieces: Piece[]): Piece[] => Array.from({ length: count }, () => pieces).flat()
const warmUp = (...heights: number[]): Piece[] => heights.map((height) => [5, height])
const spikes = (count: number, height: number, between: number): Piece[] => times(count, [1, height], [2, between])

const sustained = [...warmUp(23, 28, 32, 38), ...times(3, [1, 22], [6, 41], [6, 44], [6, 46], [6, 43]), [4, 22]] satisfies Piece[]
const bursts = [
  ...warmUp(26, 32, 37, 44),
  ...times(3, [5, 20], [4, 51], [1, 73], [5, 51], [1, 73], [5, 51], [1, 73], [4, 51]),
  [5, 20],
] satisfies Piece[]
const mixed = [
  ...warmUp(19, 26),
  [4, 34] as const,
  ...spikes(7, 72, 34),
  ...times(2, [6, 20], [6, 57], [6, 53], [6, 50]),
  [6, 20],
] satisfies Piece[]
const overUnders = [...warmUp(21, 33, 44), ...times(2, [7, 21], ...times(3, [5, 47], [5, 55])), [7, 21]] satisfies Piece[]
const ramps = [...warmUp(24, 36, 47), ...times(3, [6, 24], [4, 51], [4, 55], [4, 59], [4, 64], [4, 68]), [6, 24]] satisfies Piece[]
const supra = [...warmUp(22, 35, 50), ...times(3, [8, 22], [17, 61]), [8, 22]] satisfies Piece[]
const onOffs = [...warmUp(23, 34, 50), ...times(2, [9, 23], ...spikes(10, 72, 23)), [6, 23]] satisfies Piece[]
const attacks = [...warmUp(24, 34, 50), ...times(3, [7, 24], ...spikes(4, 83, 24), [8, 52]), [7, 24]] satisfies Piece[]

/** Simplified power charts, one for each kind of workout. A height of 50 is the rider's threshold power. */
export const drawings: Readonly<Record<string, readonly Piece[]>> = {
  activeRecovery: [
    [8, 17, 28],
    [84, 28],
    [8, 28, 17],
  ],
  sustainedEndurance: [
    [8, 20, 35],
    [28, 35],
    [28, 30],
    [28, 35],
    [8, 35, 20],
  ],
  burstsEndurance: [[8, 20, 34], ...times(3, [4, 34], [1, 100]), [10, 34], [28, 40], [28, 34], [8, 34, 20]],
  sustainedTempo: sustained,
  sustainedSweetspot: sustained,
  sustainedThreshold: sustained,
  intervalsTempo: [...warmUp(19, 26, 35), ...times(2, [10, 19], [25, 35]), [10, 19]],
  intervalsSweetspot: [...warmUp(20, 30, 42), ...times(2, [10, 20], [25, 42]), [10, 20]],
  intervalsThreshold: [...warmUp(24, 31, 48), ...times(4, [6, 20], [13, 50]), [9, 20, 14]],
  intervalsV02: [...warmUp(23, 35, 50), ...times(5, [7, 23], [8, 67]), [7, 23]],
  traditionalV02: [...warmUp(27, 41, 55), ...times(4, [9, 27], [9, 69]), [9, 27]],
  supraThreshold: supra,
  supraV02: supra,
  hardStartsSweetSpot: [...warmUp(21, 32, 45), [1, 68], ...times(3, [6, 21], [2, 68], [18, 45]), [6, 21]],
  hardStartsThreshold: [...warmUp(20, 32, 45), ...times(3, [6, 20], [2, 73], [18, 51]), [6, 20]],
  burstsSweetSpot: bursts,
  burstsThreshold: bursts,
  mixedSweetSpot: mixed,
  mixedThreshold: mixed,
  mixedV02: mixed,
  overUndersSweetSpot: overUnders,
  overUndersThreshold: overUnders,
  overUndersV02: overUnders,
  rampsThreshold: ramps,
  rampsV02: ramps,
  floatSetsV02: [...warmUp(31, 40), [2, 54], ...spikes(2, 83, 54), ...times(3, [7, 26], ...spikes(6, 83, 54)), [7, 26]],
  onOffsV02: onOffs,
  onOffsAnaerobic: onOffs,
  attacksV02: attacks,
  attacksAnaerobic: attacks,
  intervalsAnaerobic: [...warmUp(28, 41, 54), ...times(5, [13, 28], [3, 81]), [10, 28]],
  mixedAnaerobic: [...warmUp(27, 38, 50), ...times(3, [6, 27], [1, 79], [6, 55]), ...times(4, [5, 27], [4, 80]), [6, 27]],
  stepsAnaerobic: [...warmUp(31, 38, 47), ...times(4, [8, 26], [1, 59], [2, 26], [1, 68], [2, 26], [1, 75], [2, 26], [1, 80]), [8, 26]],
  maxEffortAnaerobic: [...warmUp(16, 25, 35), ...times(7, [11, 16, 22], [1, 100]), [11, 22, 16]],
}

const frame = { width: 184, height: 113 }

/** Draws a simplified power chart that stands for all workouts of a kind. For an unknown kind, it has only the line at threshold power. */
export function workoutKindSvg(kind: string | undefined, isOutside = false): string {
  const pieces = (kind !== undefined && Object.hasOwn(drawings, kind) && drawings[kind]) || []
  const perUnit = frame.width / pieces.reduce((sum, [width]) => sum + width, 0)
  const y = (percent: number) => (frame.height * (1 - percent / 100)).toFixed(1)
  let x = 0
  const outline = pieces.map(([width, height, end = height]) => {
    const start = x
    x += width * perUnit
    return `L${start.toFixed(1)} ${y(height)}L${x.toFixed(1)} ${y(end)}`
  })
  const shape = pieces.length
    ? `<path d="M0 ${frame.height}${outline.join('')}V${frame.height}Z" fill="${isOutside ? '#439f1f' : '#27A9E0'}"/>`
    : ''
  const ground = `<rect width="${frame.width}" height="${frame.height}" fill="#151515"/>`
  const threshold = `<path d="M0 ${frame.height / 2}H${frame.width}" stroke="#848484"/>`
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${frame.width}" height="${frame.height}" viewBox="0 0 ${frame.width} ${frame.height}" preserveAspectRatio="none">${ground}${threshold}${shape}</svg>`
}
