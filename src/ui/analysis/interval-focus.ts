/** State that chart, table and map of an activity share. All values are seconds since its start, or null. */
export interface IntervalFocus {
  /** Start of the interval that the member has picked. */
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
