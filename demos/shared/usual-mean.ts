/**
 * Average of measured times without the slowest 10 %, which other programs have delayed. It's more precise than a median, because clocks
 * round each time.
 */
export function usualMean(times: readonly number[]): number {
  const usual = [...times].sort((a, b) => a - b).slice(0, times.length * 0.9)
  return usual.reduce((sum, time) => sum + time) / usual.length
}
