import { type CardOrientation, shapes } from '../../calendar/cards/card-shape'
import { kitElement } from '../../kit/kit-element'
import { FadeIn } from '../../kit/motion/fades'
import { LoadingSpinner } from '../../kit/spinner'
import { colorPalette } from '../../kit/tokens'

/** Distance between a card's edge and its picture, in pixels. */
const margin = 9

/** Spinner over the picture of a hidden workout while another one is chosen. Its parent element must be positioned. */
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
