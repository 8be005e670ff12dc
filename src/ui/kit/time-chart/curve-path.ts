import { bisectLeft, bisector } from 'd3-array'
import type { ScaleLinear } from 'd3-scale'
import type { ChartPoint, ChartSeries } from './chart-options'

export interface PlotScales {
  x: ScaleLinear<number, number>
  y: ScaleLinear<number, number>
}

type CurveLook = Pick<ChartSeries, 'kind' | 'groupWidth' | 'burstTime' | 'points'>

const byTime = bisector<ChartPoint, number>(([time]) => time)

/**
 * The outline of a chart's curve or area, as the text of an SVG path. Twelve hours have 43,200 points for some 2,000 pixels, so the reduced
 * points are cached. If points are added to the end, only these are processed, and drawing at another size takes a fifth of a millisecond.
 */
export class CurvePath {
  #points: readonly ChartPoint[] = []
  #count = 0
  #last: ChartPoint | undefined
  #isGrouped: boolean | undefined
  #kept: Means | Turns = new Turns()

  draw({ kind, groupWidth = 0, burstTime = 0, points }: CurveLook, scales: PlotScales): string {
    const hasOnlyGrown = points === this.#points && this.#count <= points.length && points[this.#count - 1] === this.#last
    const isGrouped = groupWidth > 0
    if (!hasOnlyGrown || isGrouped !== this.#isGrouped) {
      this.#kept = isGrouped ? new Means() : new Turns()
      this.#isGrouped = isGrouped
      this.#points = points
      this.#count = 0
    }
    for (; this.#count < points.length; this.#count++) this.#kept.add(points[this.#count]!)
    this.#last = points[this.#count - 1]
    return this.#kept.draw(scales, kind === 'area', groupWidth, burstTime)
  }
}

/** Reduces a curve to one point for the mean of every few pixels, or to two points if these pixels contain short bursts. */
class Means {
  /**
   * The times of all points of the curve. They are plain numbers, which are fast to compare, as a new size of the chart needs all of them.
   */
  readonly #times: number[] = []
  /** For each point of the curve, the sum of all values before it. */
  readonly #sums = [0]
  readonly #counts = [0]
  #look = ''
  #outline = new Outline(undefined)
  /** Neighbouring points of the curve are combined in groups. Index of the first point in the last group, which can still grow. */
  #open = 0

  add([time, value]: ChartPoint) {
    this.#times.push(time)
    this.#sums.push(this.#sums.at(-1)! + (value ?? 0))
    this.#counts.push(this.#counts.at(-1)! + (value === null ? 0 : 1))
  }

  draw({ x, y }: PlotScales, isArea: boolean, width: number, burstTime: number): string {
    const times = this.#times
    const [start, end] = x.domain() as [number, number]
    const look = [isArea, width, burstTime, start, end, x.range(), y.domain(), y.range()].join()
    if (look !== this.#look) {
      this.#look = look
      this.#outline = new Outline(isArea ? y.range()[0] : undefined)
      this.#open = Math.max(0, bisectLeft(times, start) - 1)
    }
    const hasBursts = burstTime > 0 && x.invert(width) - x.invert(0) > burstTime
    while (this.#open < times.length) {
      const from = this.#open
      const time = times[from]!
      let edge = x.invert((Math.floor(x(time) / width) + 1) * width)
      // Each group of points ends at a multiple of the burst time, so that no short burst is cut in two.
      if (hasBursts) edge = Math.ceil(edge / burstTime) * burstTime
      let to = from + 1
      while (to < times.length && times[to]! < edge) to++
      const at = x((time + times[to - 1]!) / 2)
      const places = (hasBursts ? this.#extremes(from, to, burstTime) : this.#mean(from, to)).map((value) => [at, y(value)] as const)
      const isOpen = to === times.length || time > end
      if (isOpen) return this.#outline.textWith(places)
      if (places.length) for (const place of places) this.#outline.add(...place)
      else this.#outline.break()
      this.#open = to
    }
    return this.#outline.text
  }

  /** The mean value of the curve's points from one index to another. The list is empty if nothing was measured. */
  #mean(from: number, to: number): number[] {
    const count = this.#counts[to]! - this.#counts[from]!
    return count ? [(this.#sums[to]! - this.#sums[from]!) / count] : []
  }

  /**
   * Divides the points into parts as long as a short burst, and returns the lowest and the highest mean of a part, in the order of their
   * times.
   */
  #extremes(from: number, to: number, burstTime: number): number[] {
    const means: number[] = []
    for (let first = from, last: number; first < to; first = last) {
      const edge = (Math.floor(this.#times[first]! / burstTime) + 1) * burstTime
      last = first + 1
      while (last < to && this.#times[last]! < edge) last++
      means.push(...this.#mean(first, last))
    }
    const lowest = Math.min(...means)
    const highest = Math.max(...means)
    return means.filter((value, at) => (value === lowest || value === highest) && means.indexOf(value) === at)
  }
}

/** Reduces a curve to the ends of its straight parts: power that is held for an hour has two points. */
class Turns {
  readonly #turns: ChartPoint[] = []

  add(point: ChartPoint) {
    const turns = this.#turns
    const before = turns.at(-2)
    const last = turns.at(-1)
    if (before && last && areInLine(before, last, point)) turns.pop()
    turns.push(point)
  }

  /** Also draws the next point beyond each end of the chart, so that the curve reaches the edges. */
  draw({ x, y }: PlotScales, isArea: boolean): string {
    const [start, end] = x.domain() as [number, number]
    const outline = new Outline(isArea ? y.range()[0] : undefined)
    for (let at = Math.max(0, byTime.left(this.#turns, start) - 1); at < this.#turns.length; at++) {
      const [time, value] = this.#turns[at]!
      if (value === null) outline.break()
      else outline.add(x(time), y(value))
      if (time > end) break
    }
    return outline.text
  }
}

function areInLine([from, first]: ChartPoint, [last, second]: ChartPoint, [time, value]: ChartPoint): boolean {
  if (first === null || second === null || value === null) return first === second && second === value
  // Three points count as a straight line only up to rounding errors. With a larger tolerance, a wide bend of many small steps would be
  // lost.
  return Math.abs(first + ((second - first) * (time - from)) / (last - from) - value) < 1e-6
}

/** Builds the text of an SVG path, for a line or for an area that reaches down to `base`. */
class Outline {
  #text = ''
  /** Horizontal position of the path's last point. Undefined at the start and after a gap. */
  #x: number | undefined

  constructor(private readonly base: number | undefined) {}

  get text() {
    return this.#text + (this.#x === undefined ? '' : this.#ending(this.#x))
  }

  /** The path's text with these points at its end. The path itself stays as it is. */
  textWith(places: readonly (readonly [x: number, y: number])[]) {
    const longer = new Outline(this.base)
    longer.#text = this.#text
    longer.#x = this.#x
    for (const place of places) longer.add(...place)
    return longer.text
  }

  add(x: number, y: number) {
    this.#text += this.#stroke(x, y)
    this.#x = x
  }

  break() {
    this.#text = this.text
    this.#x = undefined
  }

  #stroke(x: number, y: number) {
    const place = `${tenths(x)},${tenths(y)}`
    if (this.#x !== undefined) return `L${place}`
    // A point of the curve without neighbours is drawn as a dot.
    return this.base === undefined ? `M${place}h0` : `M${tenths(x)},${this.base}L${place}`
  }

  #ending(x: number) {
    return this.base === undefined ? '' : `L${tenths(x)},${this.base}Z`
  }
}

const tenths = (pixels: number) => Math.round(pixels * 10) / 10
