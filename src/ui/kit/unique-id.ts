const counts = new Map<string, number>()

/** The prefix with a number that the window has not given for it yet: "mosswhorl-tooltip-1". */
export function createUniqueId(prefix: string): string {
  const count = (counts.get(prefix) ?? 0) + 1
  counts.set(prefix, count)
  return `${prefix}-${count}`
}
