import { motion, type TargetAndTransition } from 'motion/react'
import type { Key, ReactNode } from 'react'
import { useReducedMotion } from '../theme/reduced-motion'
import { transitionSpring } from './spring'

export interface SpringListTransitionProps<Item> {
  items: readonly Item[]
  keyOf: (item: Item) => Key
  /** Styles of each item before and after it enters. */
  from: TargetAndTransition
  enter: TargetAndTransition
  /** Delay between two items in milliseconds. */
  trail: number
  children: (item: Item) => ReactNode
}

/** Animates the items of a list in, one after another. With reduced motion, all are there at once. */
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
