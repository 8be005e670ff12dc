import { bisectLeft, bisector, type ScaleLinear } from 'd3'
import type { ChartPoint, ChartSeries } from './chart-options'

export interface PlotScales {
  x: ScaleLinear<number, number>
  y: ScaleLinear<number, number>
}

export const byTime = bisector<ChartPoint, number>(([time]) => time)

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

  draw({ kind, groupWidth = 0, points }: Pick<ChartSeries, 'kind' | 'groupWidth' | 'points'>, scales: PlotScales): string {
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
    return this.#kept.draw(scales, kind === 'area', groupWidth)
  }
}

/** Draws one point for the mean of every few pixels. */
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

  draw({ x, y }: PlotScales, isArea: boolean, width: number): string {
    const times = this.#times
    const [start, end] = x.domain() as [number, number]
    const look = [isArea, width, start, end, x.range(), y.domain(), y.range()].join()
    if (look !== this.#look) {
      this.#look = look
      this.#outline = new Outline(isArea ? y.range()[0] : undefined)
      this.#open = Math.max(0, bisectLeft(times, start) - 1)
    }
    while (this.#open < times.length) {
      const from = this.#open
      const time = times[from]!
      const edge = x.invert((Math.floor(x(time) / width) + 1) * width)
      let to = from + 1
      while (to < times.length && times[to]! < edge) to++
      const count = this.#counts[to]! - this.#counts[from]!
      const place = [x((time + times[to - 1]!) / 2), y((this.#sums[to]! - this.#sums[from]!) / count)] as const
      const isOpen = to === times.length || time > end
      if (isOpen) return count ? this.#outline.textWith(...place) : this.#outline.text
      if (count) this.#outline.add(...place)
      else this.#outline.break()
      this.#open = to
    }
    return this.#outline.text
  }
}

/** Draws the ends of what is straight: a level that is held for an hour has two points. */
class Turns {
  readonly #turns: ChartPoint[] = []

  add(point: ChartPoint) {
    const turns = this.#turns
    const [before, last] = [turns.at(-2), turns.at(-1)]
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

  textWith(x: number, y: number) {
    return this.#text + this.#stroke(x, y) + this.#ending(x)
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
