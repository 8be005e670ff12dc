const milesPerKilometre = 0.6213712

/** What to multiply by. */
export const unitConversions = {
  milesPerKilometre,
  kilometresPerMile: 1 / milesPerKilometre,
  feetPerMetre: 3.28084,
  yardsPerMetre: 1.09361,
  secondsPerHour: 3600,
  kilometresPerMetre: 0.001,
} as const

/** From a wheel's turns in a minute and its circumference in millimetres. */
export const speedKmhFromRpm = (rpm: number, circumference: number): number => (60 * rpm * circumference) / 1_000_000
