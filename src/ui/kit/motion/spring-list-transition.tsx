import { motion, type TargetAndTransition } from 'motion/react'
import type { Key, ReactNode } from 'react'
import { useReducedMotion } from '../theme/reduced-motion'
import { transitionSpring } from './spring'

export interface SpringListTransitionProps<Item> {
  items: readonly Item[]
  keyOf: (item: Item) => Key
  /** Styles of each list item before and after it has appeared. */
  from: TargetAndTransition
  enter: TargetAndTransition
  /** Delay between two items in milliseconds. */
  trail: number
  children: (item: Item) => ReactNode
}

/** Lets the items of a list appear one after another. If the member prefers reduced motion, all are there at once. */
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
