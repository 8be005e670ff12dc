type ClassNames = string | number | boolean | null | undefined | readonly ClassNames[] | Readonly<Record<string, unknown>>

/** Joins names of CSS classes from texts, lists and records. Of a record, the keys with true values are used. */
export function joinClassNames(...parts: ClassNames[]): string {
  return parts.map(classNamesOf).filter(Boolean).join(' ')
}

function classNamesOf(part: ClassNames): string {
  if (!part || part === true) return ''
  if (Array.isArray(part)) return joinClassNames(...part)
  if (typeof part !== 'object') return String(part)
  return joinClassNames(Object.entries(part).map(([name, isSet]) => Boolean(isSet) && name))
}
