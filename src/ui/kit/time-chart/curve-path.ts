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
 * The outline of a curve or area, as the text of an SVG path. Twelve hours have 43 200 points for some 2000 pixels, so what is needed
 * of them is kept. Points added to the end cost nothing but themselves, and another size takes a fifth of a millisecond.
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

/** Draws one point for the mean of every few pixels, or two where these hold short bursts. */
class Means {
  /** Bare numbers: at another size all of them are compared. */
  readonly #times: number[] = []
  /** Of all values before each point. */
  readonly #sums = [0]
  readonly #counts = [0]
  #look = ''
  #outline = new Outline(undefined)
  /** Where the group begins that may still change. */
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
      // No burst is cut in two by the edge of a pixel.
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

  /** None where nothing was measured. */
  #mean(from: number, to: number): number[] {
    const count = this.#counts[to]! - this.#counts[from]!
    return count ? [(this.#sums[to]! - this.#sums[from]!) / count] : []
  }

  /** The lowest and the highest mean, in the order in which they came. */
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

/** Draws the ends of what is straight: a level that is held for an hour has two points. */
class Turns {
  readonly #turns: ChartPoint[] = []

  add(point: ChartPoint) {
    const turns = this.#turns
    const before = turns.at(-2)
    const last = turns.at(-1)
    if (before && last && areInLine(before, last, point)) turns.pop()
    turns.push(point)
  }

  /** With one point outside at each end, the curve reaches the edges. */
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
  // Allows for the small errors of fractions, and no more: a wide bend would be lost in many small ones.
  return Math.abs(first + ((second - first) * (time - from)) / (last - from) - value) < 1e-6
}

/** A line, or an area down to the base. */
class Outline {
  #text = ''
  /** Of the last point, unless the outline is broken there. */
  #x: number | undefined

  constructor(private readonly base: number | undefined) {}

  get text() {
    return this.#text + (this.#x === undefined ? '' : this.#ending(this.#x))
  }

  /** As if it went on there. */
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
    // A point without neighbours shows as a dot.
    return this.base === undefined ? `M${place}h0` : `M${tenths(x)},${this.base}L${place}`
  }

  #ending(x: number) {
    return this.base === undefined ? '' : `L${tenths(x)},${this.base}Z`
  }
}

const tenths = (pixels: number) => Math.round(pixels * 10) / 10
