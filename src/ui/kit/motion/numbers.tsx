import { type Spring, useSpringValue } from './spring'

export const countingSpring: Spring = { mass: 1, stiffness: 200, damping: 100 }

export interface AnimatedCountProps {
  count: number
  /** Decimals, 1 when missing. */
  toFixed?: number
  config?: Spring
}

/** A number that runs to each new value. */
export const AnimatedCount = ({ count, toFixed = 1, config = countingSpring }: AnimatedCountProps) =>
  useSpringValue(count, config).toFixed(toFixed)

/** In the form of the system, not of the application's language. */
export const FormattedNumber = ({ value, format }: { value: number; format?: Intl.NumberFormatOptions }) =>
  new Intl.NumberFormat(undefined, format).format(value)
