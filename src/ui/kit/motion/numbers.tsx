import { observer } from 'mobx-react-lite'
import { displayLanguage } from '../../../members/locale/catalog'
import { numberText } from '../../../members/locale/number-text'
import { type Spring, useSpringValue } from './spring'

export const countingSpring: Spring = { mass: 1, stiffness: 200, damping: 100 }

export interface AnimatedCountProps {
  count: number
  /** Number of decimals. Defaults to 1. */
  toFixed?: number
  config?: Spring
}

/** A number that counts up or down to each new value. */
export const AnimatedCount = observer(({ count, toFixed = 1, config = countingSpring }: AnimatedCountProps) =>
  numberText(useSpringValue(count, config), toFixed),
)

export const FormattedNumber = observer(({ value, format }: { value: number; format?: Intl.NumberFormatOptions }) =>
  value.toLocaleString(displayLanguage(), format),
)
