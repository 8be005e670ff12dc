/** Finds the place from which on a test is true, by halves. The highest when it never is. */
export function firstWhere(highest: number, isTrue: (index: number) => boolean): number {
  let low = 0
  let high = highest
  while (low < high) {
    const middle = Math.floor((low + high) / 2)
    if (isTrue(middle)) high = middle
    else low = middle + 1
  }
  return low
}
