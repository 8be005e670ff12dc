import { type CardOrientation, shapes } from '../../calendar/cards/card-shape'
import { kitElement } from '../../kit/kit-element'
import { FadeIn } from '../../kit/motion/fades'
import { LoadingSpinner } from '../../kit/spinner'
import { colorPalette } from '../../kit/tokens'

/** Distance between a card's edge and its picture, in pixels. */
const margin = 9

/**
 * Spinner on the card of a workout that the member couldn't see so far, while the web service chooses the final one. Its parent element
 * must be positioned.
 */
export function RevealAnimation({ orientation }: { orientation: CardOrientation }) {
  const { width = `calc(100% - ${2 * margin}px)`, height } = shapes[orientation].image
  return (
    <Cover style={{ width, height }}>
      <LoadingSpinner size={24} variant="overlay" />
    </Cover>
  )
}

const Cover = kitElement(FadeIn)({
  position: 'absolute',
  insetInlineStart: margin,
  top: margin,
  display: 'grid',
  placeItems: 'center',
  borderRadius: 2,
  background: colorPalette.black,
  '& path': { stroke: colorPalette.green },
})
