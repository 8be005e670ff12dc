export interface RiderSample {
  readonly heartRate: number | null
  readonly power: number | null
  readonly cadence: number | null
}

/**
 * Returns true if the measured values show that somebody is riding. A heart rate strap sends 0 until it finds a pulse,
 * which counts only in the mode "any-reading".
 */
export const hasSensorData = ({ heartRate, power, cadence }: RiderSample, mode: 'non-zero' | 'any-reading'): boolean =>
  Boolean(power || cadence || heartRate) || (mode === 'any-reading' && heartRate !== null)
