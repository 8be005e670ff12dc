import type { DateTime } from 'luxon'

/** What stands on the calendar for a day or more. */
export interface GridAnnotation {
  startDate: DateTime
  endDate?: DateTime | null
}

/** Rows and columns count from 1. The column's end is the first one that is free again. */
export interface GridCell {
  row: number
  columnStart: number
  columnEnd: number
}

/** Lays out the annotations of a week in rows, so that none covers another. */
export class AnnotationGrid<Annotation extends GridAnnotation = GridAnnotation> {
  readonly annotationGrid: readonly { annotation: Annotation; cell: GridCell }[]

  constructor(
    readonly weekStart: DateTime,
    readonly annotations: readonly Annotation[],
  ) {
    const rows: boolean[][] = []
    const dayOf = (date: DateTime) => Math.min(6, Math.max(0, Math.floor(date.diff(weekStart).as('days'))))
    this.annotationGrid = annotations.map((annotation) => {
      const first = dayOf(annotation.startDate)
      const last = Math.max(first, dayOf(annotation.endDate ?? annotation.startDate))
      const isFree = (row: boolean[]) => !row.slice(first, last + 1).includes(true)
      const found = rows.findIndex(isFree)
      const at = found < 0 ? rows.push(Array(7).fill(false)) - 1 : found
      rows[at]!.fill(true, first, last + 1)
      return { annotation, cell: { row: at + 1, columnStart: first + 1, columnEnd: last + 2 } }
    })
  }

  get days(): DateTime[] {
    return Array.from({ length: 7 }, (_, days) => this.weekStart.plus({ days }))
  }

  /** The rows that it takes. */
  get maxAnnotationCount(): number {
    return Math.max(0, ...this.annotationGrid.map(({ cell }) => cell.row))
  }
}
