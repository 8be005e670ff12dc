import { makeAutoObservable } from 'mobx'

/** Size of a window in CSS pixels, like all lengths in this file. It's observable. */
export interface WindowSize {
  readonly innerWidth: number
  readonly innerHeight: number
}

/** Size of the window in which this code runs. */
export class CurrentWindowSize implements WindowSize {
  innerWidth = window.innerWidth
  innerHeight = window.innerHeight

  constructor() {
    makeAutoObservable(this)
    window.addEventListener('resize', () => this.measure())
  }

  private measure() {
    this.innerWidth = window.innerWidth
    this.innerHeight = window.innerHeight
  }
}

/** Space in the window that is taken by other elements above, below and beside the riders' videos. */
const taken = { height: 389, width: 16 }
const gap = 8
/** Height of a rider's video divided by its width. */
const shape = 0.75
const most = { columns: 19, rows: 3 }

interface Option {
  readonly columns: number
  readonly rows: number
  /** Width of a picture. */
  readonly width: number
}

/** Arranges the videos of all riders as large as possible, on several pages if necessary. */
export class VideoGridController {
  readonly minVideoWidth = 0
  currentPage = 0

  constructor(
    private readonly size: WindowSize,
    private readonly countItems: () => number,
  ) {
    makeAutoObservable<this, 'size' | 'countItems'>(this, { size: false, countItems: false, minVideoWidth: false })
  }

  get availableHeight(): number {
    return this.size.innerHeight - taken.height
  }

  get availableWidth(): number {
    return this.size.innerWidth - taken.width
  }

  get itemCount(): number {
    return this.countItems()
  }

  get bestOption(): Option {
    const { itemCount, minVideoWidth, availableWidth, availableHeight } = this
    const options = [
      ...upTo(most.columns).map((columns) => {
        const width = sizeOfEach(columns, availableWidth)
        return { columns, width, rows: countWithin(availableHeight, shape * width) }
      }),
      ...upTo(most.rows).map((rows) => {
        const width = sizeOfEach(rows, availableHeight) / shape
        return { columns: countWithin(availableWidth, width), width, rows }
      }),
    ].filter(({ columns, rows, width }) => rows > 0 && columns > 0 && width >= minVideoWidth)
    const cells = ({ columns, rows }: Option) => columns * rows
    const roomy = options.filter((option) => cells(option) >= itemCount)
    const best = roomy.length ? firstWithMost(roomy, ({ width }) => width) : firstWithMost(options, cells)
    const { columns, rows, width } = best ?? { columns: 1, rows: 1, width: minVideoWidth }
    return { columns: Math.min(columns, itemCount), rows, width }
  }

  get videoWidth(): number {
    return this.bestOption.width
  }

  get videoHeight(): number {
    return shape * this.videoWidth
  }

  get rawRowHeight(): number {
    return this.videoHeight
  }

  get rawColumnWidth(): number {
    return this.videoWidth
  }

  get rowHeight(): string {
    return `${this.rawRowHeight}px`
  }

  get columnWidth(): string {
    return `${this.rawColumnWidth}px`
  }

  get numberOfColumns(): number {
    return this.bestOption.columns
  }

  get numberOfRows(): number {
    return this.bestOption.rows
  }

  get pageSize(): number {
    return this.numberOfColumns * this.numberOfRows
  }

  setCurrentPage(page: number) {
    this.currentPage = page
  }
}

const upTo = (count: number) => Array.from({ length: count }, (_, index) => index + 1)
const sizeOfEach = (count: number, length: number) => (length - gap * (count - 1)) / count
const countWithin = (length: number, each: number) => Math.floor((length - gap * (Math.floor(length / each) - 1)) / each)
const firstWithMost = <Item>(items: readonly Item[], measure: (item: Item) => number): Item | undefined => {
  const most = Math.max(...items.map(measure))
  return items.find((item) => measure(item) === most)
}
