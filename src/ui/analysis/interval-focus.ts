/** What chart, table and map of an activity tell each other. All are seconds from its start, and null for none. */
export interface IntervalFocus {
  /** The interval that the member has picked. */
  readonly startTick: number | null
  readonly endTick: number | null
  /** The interval whose row is under the pointer. */
  readonly intervalHoverStartTick: number | null
  readonly intervalHoverEndTick: number | null
  setSelectedInterval(start: number | null, end: number | null): void
  setHoverInterval(start: number | null, end: number | null): void
  /** The second under the pointer. */
  updateHoverTick(tick: number | null): void
}
