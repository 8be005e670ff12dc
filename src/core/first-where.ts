/** Binary search: returns the first index for which `isTrue` holds, or `highest` when there is none. */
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
