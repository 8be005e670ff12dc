/**
 * Index of the entry to which an arrow key, Home or End moves in a list or menu. After the last entry comes the first. `now` is -1 if
 * there's no current entry.
 */
export function entryByKey(key: string, now: number, count: number): number | undefined {
  const forwards = now + 1
  const backwards = Math.max(now, 0) - 1
  const next = { ArrowRight: forwards, ArrowDown: forwards, ArrowLeft: backwards, ArrowUp: backwards, Home: 0, End: -1 }[key]
  return next === undefined || count === 0 ? undefined : (next + count) % count
}

/**
 * Index of the next entry in a list or menu that begins with the typed text. Typing one letter repeatedly goes through all entries that
 * begin with it.
 */
export function entryByText(typed: string, now: number, texts: readonly string[]): number | undefined {
  const wanted = typed.toLowerCase()
  const isOneLetter = wanted === wanted.charAt(0).repeat(wanted.length)
  const from = isOneLetter ? now + 1 : Math.max(now, 0)
  const inOrder = texts.map((_, index) => (from + index) % texts.length)
  return inOrder.find((index) => texts[index]?.toLowerCase().startsWith(isOneLetter ? wanted.charAt(0) : wanted))
}
