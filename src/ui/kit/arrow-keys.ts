/** Where an arrow key, Home or End leads from an entry of a list that goes round. Without an entry (-1) it starts at an end. */
export function entryByKey(key: string, now: number, count: number): number | undefined {
  const forwards = now + 1
  const backwards = Math.max(now, 0) - 1
  const next = { ArrowRight: forwards, ArrowDown: forwards, ArrowLeft: backwards, ArrowUp: backwards, Home: 0, End: -1 }[key]
  return next === undefined || count === 0 ? undefined : (next + count) % count
}
