export interface RiderSample {
  readonly heartRate: number | null
  readonly power: number | null
  readonly cadence: number | null
}

/** Detects whether the member is riding. A strap sends 0 until it finds a pulse, which only "any-reading" counts as a rider. */
export const hasSensorData = ({ heartRate, power, cadence }: RiderSample, mode: 'non-zero' | 'any-reading'): boolean =>
  Boolean(power || cadence || heartRate) || (mode === 'any-reading' && heartRate !== null)
