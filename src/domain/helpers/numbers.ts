// Halves are rounded up unless a function says otherwise.

/**
 * For levels. Stored levels carry the small errors of decimal fractions, which the first of two roundings removes: 3.04996
 * is 3.05 and so 3.1.
 */
export const roundTo = (value: number, decimals: number): number => halfUp(halfUp(value, decimals + 3), decimals)

/** Halves go away from zero: 1.005 is 1.01 and -2.5 is -3. */
export function roundToDigits(value: number, decimals: number): number {
  const nudge = value >= 0 ? 0.0001 : -0.0001
  return Number((Math.round(value * 10 ** decimals + nudge) / 10 ** decimals).toFixed(decimals))
}

export const clamp = (value: number, min: number, max: number): number => Math.max(min, Math.min(value, max))

/** 0 where there's nothing to divide by. */
export const safeDivide = (a: number, b: number): number => (b === 0 ? 0 : a / b)

/** Of at least one value. */
export const mean = (values: readonly number[]): number => values.reduce((sum, value) => sum + value, 0) / values.length

export const finiteOrZero = (value: number): number => (Number.isFinite(value) ? value : 0)

/** Whole watts from a percentage of FTP. */
export const percentOf = (percent: number, value: number): number => Math.round((percent * value) / 100)

/** In percent with one decimal. From 0 no change can be told, which counts as none. */
export const percentChange = (before: number, after: number): number => Math.round(safeDivide(after - before, before) * 1000) / 10

export function percentChangeSign(before: number, after: number): '+' | '-' | '±' {
  const change = percentChange(before, after)
  if (change === 0) return '±'
  return change > 0 ? '+' : '-'
}

/** A colour of the palette. */
export const percentChangeColour = (before: number, after: number): 'green' | 'grey10' =>
  percentChange(before, after) > 0 ? 'green' : 'grey10'

const halfUp = (value: number, decimals: number) => Math.round(value * 10 ** decimals) / 10 ** decimals
