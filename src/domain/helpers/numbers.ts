// The functions in this file round halves up (2.5 to 3, -2.5 to -2) unless their comment says otherwise.

/**
 * Rounds a number that may carry a small error of binary fractions. The first of two roundings removes the error: 3.04996 becomes 3.05 and
 * then 3.1.
 */
export const roundTo = (value: number, decimals: number): number => halfUp(halfUp(value, decimals + 3), decimals)

/** Rounds a number to `decimals` decimals, and halves away from zero: 1.005 becomes 1.01, and -2.5 becomes -3. */
export function roundToDigits(value: number, decimals: number): number {
  const nudge = value >= 0 ? 0.0001 : -0.0001
  return Number((Math.round(value * 10 ** decimals + nudge) / 10 ** decimals).toFixed(decimals))
}

export const clamp = (value: number, min: number, max: number): number => Math.max(min, Math.min(value, max))

/** Quotient of `a` and `b`; 0 if `b` is 0. */
export const safeDivide = (a: number, b: number): number => (b === 0 ? 0 : a / b)

/** Mean of the values. The list must not be empty. */
export const mean = (values: readonly number[]): number => values.reduce((sum, value) => sum + value, 0) / values.length

export const finiteOrZero = (value: number): number => (Number.isFinite(value) ? value : 0)

/** Converts a percentage of FTP into whole watts. */
export const percentOf = (percent: number, value: number): number => Math.round((percent * value) / 100)

/** Change from `before` to `after` in percent with one decimal. 0 if `before` is 0. */
export const percentChange = (before: number, after: number): number => Math.round(safeDivide(after - before, before) * 1000) / 10

export function percentChangeSign(before: number, after: number): '+' | '-' | '±' {
  const change = percentChange(before, after)
  if (change === 0) return '±'
  return change > 0 ? '+' : '-'
}

/** Name of the colour in which a change is shown: green for a rise, else grey. */
export const percentChangeColour = (before: number, after: number): 'green' | 'grey10' =>
  percentChange(before, after) > 0 ? 'green' : 'grey10'

const halfUp = (value: number, decimals: number) => Math.round(value * 10 ** decimals) / 10 ** decimals
