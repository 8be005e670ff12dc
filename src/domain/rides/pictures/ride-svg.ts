import { ActivityType } from '../../../enums/activity'
import type { CoursePoint } from '../../workouts/workout-text'
import type { RideSecond } from '../file/ride-lines'

export interface Size {
  width: number
  height: number
}

type Sample = Pick<RideSecond, 'ticks' | 'power' | 'targetPower' | 'heartRate' | 'speed'>

const colours = {
  background: '#151515',
  inside: '#27A9E0',
  outside: '#439F1F',
  ftp: '#FFFFFF',
  heartRate: '#ff0000',
  targetPower: '#90ee90',
  power: '#ffff4d',
  speed: '#26E3D2',
}

/** Picture of the target power in a workout. The line in the middle is the rider's FTP. */
export function workoutProfileSvg(points: readonly CoursePoint[], size: Size, isOutside = false): string {
  return svg(size, profile(points, size, isOutside ? colours.outside : colours.inside, ftpLine(size)))
}

/** Picture of a ride, drawn over the target power of its workout. If the ride ended early, its lines end early too. */
export function generateSvg(
  points: readonly CoursePoint[],
  samples: readonly Sample[],
  ftp: number,
  size: Size,
  durationInSeconds: number | null = null,
): string {
  const duration = Math.max(durationInSeconds ?? 0, lengthOf(points))
  const paths = rideChartPaths(samples, size, ftp, duration)
  const lines = (['heartRate', 'targetPower', 'power'] as const).map((name) => line(paths[name], colours[name]))
  return svg(size, profile(points, size, colours.inside, ftpLine(size)) + lines.join(''))
}

/** Picture of an imported activity in any sport. */
export function generateActivitySvg(points: readonly CoursePoint[], samples: readonly Sample[], type: ActivityType, size: Size): string {
  const last = samples.at(-1)
  if (!last) throw new Error('An activity without samples has no chart')
  const paths = activityChartPaths(samples, size, last.ticks, type)
  const lines = (['heartRate', 'power', 'speed'] as const).map((name) => line(`M0 ${size.height} ${paths[name]}`, colours[name]))
  return svg(size, profile(points, size, colours.inside) + lines.join(''))
}

/** The target power of a workout as an SVG polygon, without points at 0 %. */
export function workoutProfilePoints(points: readonly CoursePoint[], { width, height }: Size): string {
  const length = lengthOf(points)
  return points
    .filter((point) => point.ftpPercent)
    .map(({ seconds, ftpPercent }) => `${(width / length) * seconds},${height - (ftpPercent / 100) * (height / 2)}`)
    .join(' ')
}

/** SVG lines for power, heart rate and target power of a ride, interrupted where there are no readings. */
export function rideChartPaths(samples: readonly Sample[], { width, height }: Size, ftp: number, duration: number) {
  const power = new Path()
  const heartRate = new Path()
  const targetPower = new Path()
  const x = (ticks: number) => (width / duration) * ticks
  const y = (value: number) => height - (value / ftp) * (height / 2)
  for (const [sample, near] of ftp > 0 ? withNearSamples(samples, duration / width) : []) {
    const meanPower = meanOf(near, 'power')
    const meanHeartRate = meanOf(near, 'heartRate')
    power.add(x(sample.ticks), sample.power !== null && meanPower ? y(meanPower) : null)
    targetPower.add(x(sample.ticks), sample.targetPower === null ? null : y(sample.targetPower))
    heartRate.add(x(sample.ticks), sample.heartRate !== null && meanHeartRate ? y(meanHeartRate) : null)
  }
  return { power: power.text, heartRate: heartRate.text, targetPower: targetPower.text }
}

/**
 * SVG lines for speed, power and heart rate of an activity. The middle of the picture is the average speed, the average power and a heart
 * rate of 200.
 */
export function activityChartPaths(samples: readonly Sample[], { width, height }: Size, duration: number, type: ActivityType) {
  const isSwim = type === ActivityType.Swimming
  // For swims the line of the speed shows the pace, the time for a distance. Lower is better.
  const pace = ({ speed }: Sample) => (isSwim ? paceOf(speed ?? 0) : (speed ?? 0))
  const averageSpeed = mean(samples.filter((sample) => sample.speed).map(pace))
  const averagePower = meanOf(samples, 'power')
  const x = (ticks: number) => (width / duration) * ticks
  const y = (value: number, middle: number) => (isSwim ? 0 : height) + ((isSwim ? 1 : -1) * value * height) / (middle * 2)
  const speed = new Path(true)
  const power = new Path(true)
  const heartRate = new Path(true)
  for (const [sample, near] of withNearSamples(samples, duration / width)) {
    const meanSpeed = mean(near.map(pace))
    const meanPower = meanOf(near, 'power')
    const meanHeartRate = meanOf(near, 'heartRate')
    speed.add(x(sample.ticks), sample.speed !== null && meanSpeed && averageSpeed ? y(meanSpeed, averageSpeed) : null)
    power.add(x(sample.ticks), sample.power !== null && meanPower && averagePower ? y(meanPower, averagePower) : null)
    heartRate.add(x(sample.ticks), sample.heartRate !== null && meanHeartRate ? y(meanHeartRate, 200) : null)
  }
  return { speed: speed.text, power: power.text, heartRate: heartRate.text }
}

/** A line in an SVG picture. Only every tenth point is drawn: the picture has no more pixels. */
class Path {
  readonly #commands: string[] = []
  #isDrawing: boolean
  #points = 0

  /** If `continuous` is true, the line has no gaps, and the caller writes its first SVG command. */
  constructor(private readonly continuous = false) {
    this.#isDrawing = continuous
  }

  get text(): string {
    return this.#commands.join(' ')
  }

  /** Adds a point to the line, or a gap if `y` is null. */
  add(x: number, y: number | null) {
    if (y !== null) {
      if (!this.#isDrawing) this.#commands.push(`M${x} ${y}`)
      else if (this.#points++ % 10 === 0) this.#commands.push(`L${x} ${y}`)
    }
    this.#isDrawing = y !== null || this.continuous
  }
}

/** Returns each second of an activity together with the earlier ones that fall on the same pixel of the picture. */
function* withNearSamples(samples: readonly Sample[], secondsPerPixel: number): Generator<[Sample, Sample[]]> {
  if (!(secondsPerPixel > 0)) return
  const window = Math.ceil(secondsPerPixel)
  for (const [at, sample] of samples.entries()) {
    yield [sample, samples.slice(Math.max(0, at - window), at + 1).filter((near) => near.ticks > sample.ticks - window)]
  }
}

const mean = (values: readonly number[]) => (values.length ? values.reduce((sum, value) => sum + value, 0) / values.length : null)
const meanOf = (samples: readonly Sample[], reading: 'power' | 'heartRate') =>
  mean(samples.map((sample) => sample[reading] ?? 0).filter((value) => value !== 0))

/** Converts a speed in m/s into a pace: seconds for 100 m. The largest possible number for a speed of 0. */
const paceOf = (speed: number) => (speed >= 0.00001 ? 100 / speed : Number.MAX_SAFE_INTEGER)

const lengthOf = (points: readonly CoursePoint[]) => Math.max(0, ...points.map((point) => point.seconds))

const svg = ({ width, height }: Size, content: string) =>
  `<svg width="${width}px" height="${height}px" preserveAspectRatio="none" viewBox="0 0 ${width} ${height}" ` +
  `xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink">${content}</svg>`

function profile(points: readonly CoursePoint[], size: Size, colour: string, middle = ''): string {
  const { width, height } = size
  const outline = workoutProfilePoints(points, size)
  return (
    `<rect x="0" y="0" width="${width}" height="${height}" fill="${colours.background}"></rect>` +
    `<polygon fill="${colours.background}" points="0 0 ${width} 0 ${width} ${height} 0 ${height}"></polygon>` +
    `<polyline fill="none" stroke="${colour}" stroke-linejoin="bevel" points="${outline}"></polyline>${middle}` +
    `<polygon fill="${colour}" points="${width},${height} 0,${height} ${outline}"></polygon>`
  )
}

const ftpLine = ({ width, height }: Size) => `<path d="M0,${height / 2} L${width},${height / 2}" stroke="${colours.ftp}"></path>`

const line = (path: string, colour: string) =>
  `<path d="${path}" stroke="${colour}" stroke-width="3px" style="fill-opacity:0" stroke-linejoin="bevel"></path>`
