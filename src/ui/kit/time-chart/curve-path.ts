import { bisector, type ScaleLinear } from 'd3'
import type { ChartPoint, ChartSeries } from './chart-options'

export interface PlotScales {
  x: ScaleLinear<number, number>
  y: ScaleLinear<number, number>
}

export const byTime = bisector<ChartPoint, number>(([time]) => time)

/**
 * The outline of a curve or area, as the text of an SVG path. Twelve hours have 43 200 points for some 2000 pixels: only what is seen
 * gets into it. Points added to the end cost nothing but themselves.
 */
export class CurvePath {
  #look = ''
  #points: readonly ChartPoint[] = []
  #count = 0
  #last: ChartPoint | undefined
  #pen: Pen | undefined

  draw({ kind, groupWidth = 0, points }: Pick<ChartSeries, 'kind' | 'groupWidth' | 'points'>, scales: PlotScales): string {
    const { x, y } = scales
    const [start, end] = x.domain() as [number, number]
    const look = [kind, groupWidth, start, end, x.range(), y.domain(), y.range()].join()
    const hasOnlyGrown = points === this.#points && this.#count <= points.length && points[this.#count - 1] === this.#last
    if (!this.#pen || look !== this.#look || !hasOnlyGrown) {
      const outline = new Outline(kind === 'area' ? y.range()[0] : undefined)
      this.#pen = groupWidth ? new MeanPen(outline, scales, groupWidth) : new TurnPen(outline, scales)
      this.#look = look
      this.#points = points
      // With a point outside at each end, the curve reaches the edges.
      this.#count = Math.max(0, byTime.left(points, start) - 1)
      this.#last = points[this.#count - 1]
    }
    for (; this.#count < points.length && !(this.#last && this.#last[0] > end); this.#count++) {
      this.#last = points[this.#count]!
      this.#pen.add(...this.#last)
    }
    return this.#pen.text
  }
}

interface Pen {
  add(time: number, value: number | null): void
  /** With what may still change. */
  readonly text: string
}

/** Draws one point for the mean of every few pixels. */
class MeanPen implements Pen {
  /** Where the next group begins. */
  #edge = Number.NEGATIVE_INFINITY
  #count = 0
  #time = 0
  #value = 0

  constructor(
    private readonly outline: Outline,
    private readonly scales: PlotScales,
    private readonly width: number,
  ) {}

  add(time: number, value: number | null) {
    if (time >= this.#edge) this.#begin(time)
    if (value === null) return
    this.#count++
    this.#time += time
    this.#value += value
  }

  get text() {
    return this.#count ? this.outline.textWith(...this.#mean()) : this.outline.text
  }

  #begin(time: number) {
    const { x } = this.scales
    if (this.#count) this.outline.add(...this.#mean())
    else this.outline.break()
    this.#edge = x.invert((Math.floor(x(time) / this.width) + 1) * this.width)
    this.#count = this.#time = this.#value = 0
  }

  #mean(): [number, number] {
    return [this.scales.x(this.#time / this.#count), this.scales.y(this.#value / this.#count)]
  }
}

/** Draws the ends of what is straight: a level that is held for an hour has two points. */
class TurnPen implements Pen {
  #end: readonly [number, number] | undefined
  #from: readonly [number, number] | undefined
  #slope: number | undefined

  constructor(
    private readonly outline: Outline,
    private readonly scales: PlotScales,
  ) {}

  add(time: number, value: number | null) {
    if (value === null) {
      if (this.#end) this.outline.add(...this.#end)
      this.outline.break()
      this.#end = this.#from = undefined
      return
    }
    const point = [this.scales.x(time), this.scales.y(value)] as const
    if (!this.#from || !this.#end || !this.#isStraightTo(point)) {
      if (this.#end) this.outline.add(...this.#end)
      this.#from = this.#end
      this.#slope = this.#from && slopeBetween(this.#from, point)
    }
    this.#end = point
  }

  get text() {
    return this.#end ? this.outline.textWith(...this.#end) : this.outline.text
  }

  /** Nobody sees a quarter of a pixel. */
  #isStraightTo([x, y]: readonly [number, number]) {
    return Math.abs(this.#from![1] + this.#slope! * (x - this.#from![0]) - y) < 0.25
  }
}

const slopeBetween = ([x1, y1]: readonly [number, number], [x2, y2]: readonly [number, number]) => (y2 - y1) / (x2 - x1)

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
