const counts = new Map<string, number>()

/** Returns the prefix with a number that is unique in this window, such as "mosswhorl-tooltip-1". */
export function createUniqueId(prefix: string): string {
  const count = (counts.get(prefix) ?? 0) + 1
  counts.set(prefix, count)
  return `${prefix}-${count}`
}
