/**
 * Which interval of an activity its chart, table and map highlight together. All values are seconds since the activity's start, or null.
 */
export interface IntervalFocus {
  /** Start of the interval that the member has picked in the table. */
  readonly startTick: number | null
  readonly endTick: number | null
  /** Start of the interval whose table row is under the pointer. */
  readonly intervalHoverStartTick: number | null
  readonly intervalHoverEndTick: number | null
  setSelectedInterval(start: number | null, end: number | null): void
  setHoverInterval(start: number | null, end: number | null): void
  /** Sets the second under the pointer. */
  updateHoverTick(tick: number | null): void
}
