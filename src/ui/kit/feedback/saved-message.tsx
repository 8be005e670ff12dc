import { observer } from 'mobx-react-lite'
import { AnimatePresence } from 'motion/react'
import type { CSSProperties } from 'react'
import { translate } from '../../../members/locale/catalog'
import { CheckmarkIcon } from '../icons/icons'
import { kitElement } from '../kit-element'
import { useLeaving } from '../motion/leaving'
import { Paragraph } from '../text'
import { messages } from './messages'

interface SavedMessageProps {
  show: boolean
  /** Places the message within the text around it instead of the upper corner of its container. */
  static?: boolean
  /** Distance of the message from the top and right edge of its container, in pixels. */
  savedPosition?: readonly [top: number, right: number]
  text?: string
  className?: string
  style?: CSSProperties
}

/** A message that appears for a moment after something was saved. */
export const SavedMessage = observer(({ show, text, ...props }: SavedMessageProps) => (
  <div role="status">
    <AnimatePresence>{show && <Badge key="badge" {...props} text={text ?? translate(messages.saved)} />}</AnimatePresence>
  </div>
))

const fadeTime = 200

function Badge({ static: isStatic, savedPosition: [top, right] = [12, 16], text, className, style }: Omit<SavedMessageProps, 'show'>) {
  const isLeaving = useLeaving(fadeTime)
  const place: CSSProperties = isStatic ? {} : { position: 'absolute', top, insetInlineEnd: right }
  return (
    <BadgeRow className={className} style={{ ...place, ...(isLeaving && { opacity: 0, visibility: 'hidden' }), ...style }}>
      <CheckmarkIcon size={16} color="green3" />
      <Paragraph tag="span" level="small" weight="semibold">
        {text}
      </Paragraph>
    </BadgeRow>
  )
}

const BadgeRow = kitElement('div')({
  display: 'flex',
  alignItems: 'center',
  gap: 8,
  width: 'fit-content',
  pointerEvents: 'none',
  transition: `all ${fadeTime}ms ease-out`,
  '@starting-style': { opacity: 0 },
})
