import { motion, type TargetAndTransition } from 'motion/react'
import type { Key, ReactNode } from 'react'
import { useReducedMotion } from '../theme/reduced-motion'
import { transitionSpring } from './spring'

export interface SpringListTransitionProps<Item> {
  items: readonly Item[]
  keyOf: (item: Item) => Key
  /** Each item's style before it enters, and after. */
  from: TargetAndTransition
  enter: TargetAndTransition
  /** Milliseconds from one item to the next. */
  trail: number
  children: (item: Item) => ReactNode
}

/** Lets the items of a list enter one after another, or all at once where the reader wants less motion. */
export function SpringListTransition<Item>({ items, keyOf, from, enter, trail, children }: SpringListTransitionProps<Item>) {
  const isReduced = useReducedMotion()
  return items.map((item, index) => (
    <motion.div
      key={keyOf(item)}
      initial={!isReduced && from}
      animate={enter}
      transition={{ type: 'spring', ...transitionSpring, delay: (index * trail) / 1000 }}
    >
      {children(item)}
    </motion.div>
  ))
}
