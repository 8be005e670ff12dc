import type { CSSObject } from '@emotion/react'
import { keyframes } from '@emotion/react'
import { motion } from 'motion/react'
import type { ReactNode } from 'react'
import { fadeIn } from '../buttons'
import { kitElement } from '../kit-element'
import evening from '../pictures/evening.svg'
import morning from '../pictures/morning.svg'
import { useReducedMotion } from '../theme/reduced-motion'

const wholeWindow: CSSObject = { position: 'absolute', inset: 0 }

/** Style of a background picture. The picture reaches beyond the window's edges, where blurring would let the page show through. */
const picture = (address: string): CSSObject => ({
  position: 'absolute',
  inset: '-8px 0 0 -8px',
  background: `url("${address}") center / cover`,
})

/** A picture that fills the window. */
export const BackgroundImage = kitElement('div')(picture(evening))

/** A second picture that fills the window, above `BackgroundImage`. */
export const BackgroundImageFront = kitElement('div')(picture(morning), { zIndex: 1 })

const sharpen = keyframes({ from: { filter: 'blur(8px)' }, to: { filter: 'blur(0)' } })

export const BlurInBackground = kitElement(BackgroundImage)({ animation: `${sharpen} 300ms ease-out 300ms backwards` })

/** A layer over the window's background picture, which fades in with its content. */
export const FadeInLayer = kitElement('div')(wholeWindow, { animation: `${fadeIn} 300ms ease-out` })

/** A layer that covers the window and fades in. Inside `AnimatePresence` of the library Motion, it also fades out. */
export function FadeLayer({ children }: { children?: ReactNode }) {
  const transition = { duration: useReducedMotion() ? 0 : 0.3, ease: 'easeOut' } as const
  return (
    <motion.div
      initial={{ opacity: 0 }}
      animate={{ opacity: 1 }}
      exit={{ opacity: 0 }}
      transition={transition}
      style={{ position: 'absolute', inset: 0 }}
    >
      {children}
    </motion.div>
  )
}
