/** From the old value to the new one, with one decimal. */
export const percentChange = (before: number, after: number) => Math.round(((after - before) / before) * 1000) / 10

export function percentChangeSign(before: number, after: number): '+' | '-' | '±' {
  const change = percentChange(before, after)
  return change > 0 ? '+' : change < 0 ? '-' : '±'
}

export const percentChangeColor = (before: number, after: number) => (percentChange(before, after) > 0 ? 'green' : 'grey10')
