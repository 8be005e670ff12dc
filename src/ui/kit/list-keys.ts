/** Where an arrow key, Home or End leads from an entry of a list that goes round. Without an entry (-1) it starts at an end. */
export function entryByKey(key: string, now: number, count: number): number | undefined {
  const forwards = now + 1
  const backwards = Math.max(now, 0) - 1
  const next = { ArrowRight: forwards, ArrowDown: forwards, ArrowLeft: backwards, ArrowUp: backwards, Home: 0, End: -1 }[key]
  return next === undefined || count === 0 ? undefined : (next + count) % count
}

/** The next entry that begins with what was typed. The same letter again and again leads through all that begin with it. */
export function entryByText(typed: string, now: number, texts: readonly string[]): number | undefined {
  const wanted = typed.toLowerCase()
  const isOneLetter = wanted === wanted.charAt(0).repeat(wanted.length)
  const from = isOneLetter ? now + 1 : Math.max(now, 0)
  const inOrder = texts.map((_, index) => (from + index) % texts.length)
  return inOrder.find((index) => texts[index]?.toLowerCase().startsWith(isOneLetter ? wanted.charAt(0) : wanted))
}
