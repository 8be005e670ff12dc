export interface RiderSample {
  readonly heartRate: number | null
  readonly power: number | null
  readonly cadence: number | null
}

/** Tells whether somebody rides. A strap reads 0 while it looks for the heart, which "any-reading" takes for a rider, too. */
export const hasSensorData = ({ heartRate, power, cadence }: RiderSample, mode: 'non-zero' | 'any-reading'): boolean =>
  Boolean(power || cadence || heartRate) || (mode === 'any-reading' && heartRate !== null)
