import { observer } from 'mobx-react-lite'
import type { ComponentPropsWithRef } from 'react'
import { translate } from '../../../members/locale/catalog'
import { redDay } from '../../calendar/messages'
import { PressableTag } from '../../kit/buttons'
import { focusVisibleRing, insideRing } from '../../kit/focus'
import { AiIcon, RestIcon } from '../../kit/icons/icons'
import { kitElement } from '../../kit/kit-element'
import { Heading, Paragraph } from '../../kit/text'
import { colorPalette, paletteColorForMode, ThemeMode } from '../../kit/tokens'
import { messages } from './messages'

/** Overlay on the card of a planned workout for which a change is proposed. Its parent element must be positioned. */
export const AdaptationPending = observer(({ onClick }: { onClick: () => void }) => (
  <Pending tag={PressableTag} onClick={onClick}>
    <AiIcon size={20} color="white" />
    <Paragraph weight="semibold" color="white">
      {translate(messages.pending)}
    </Paragraph>
  </Pending>
))

interface RestDayCardProps extends Pick<ComponentPropsWithRef<'div'>, 'ref'> {
  /** Arranges the content of the card in a row instead of a column. */
  isLying?: boolean
  /** True if the web service has recommended the rest day. */
  isRecommended?: boolean
  /** Shows why the member should rest. */
  hasReason?: boolean
  isSkipped?: boolean
  onClick?: () => void
}

/** Card of a planned rest day. */
export const RestDayCard = observer(({ isLying = false, isRecommended, hasReason, isSkipped, onClick, ref }: RestDayCardProps) => (
  <Rest ref={ref} isLying={isLying} isSkipped={isSkipped} {...(onClick && { tag: PressableTag, onClick })}>
    <Disc>
      <RestIcon size={20} />
    </Disc>
    <div>
      <Heading level={8} tag="h3">
        {translate(isRecommended ? messages.recommendedRestDay : messages.restDay)}
      </Heading>
      {hasReason && (
        <Paragraph level="small" style={{ marginTop: 4 }}>
          {translate(redDay.text)}
        </Paragraph>
      )}
    </div>
  </Rest>
))

const Pending = kitElement('div')({
  position: 'absolute',
  inset: 1,
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  justifyContent: 'center',
  gap: 8,
  borderRadius: 3,
  background: 'rgba(21,21,21,0.96)',
  textAlign: 'center',
  cursor: 'pointer',
  '&:hover': { background: colorPalette.black },
  '&:focus-visible': insideRing(ThemeMode.Dark),
})

const Rest = kitElement('div')<{ isLying: boolean; isSkipped?: boolean }>(
  focusVisibleRing,
  ({ isLying, isSkipped, onClick, theme: { mode } }) => ({
    boxSizing: 'border-box',
    display: 'flex',
    width: '100%',
    flexDirection: isLying ? 'row' : 'column',
    alignItems: 'center',
    justifyContent: isLying ? 'flex-start' : 'center',
    gap: isLying ? 16 : 12,
    minHeight: isLying ? undefined : 165,
    padding: 12,
    border: `1px solid ${paletteColorForMode('grey12', 'grey6', mode)}`,
    borderRadius: 4,
    background: paletteColorForMode('white', 'grey2', mode),
    textAlign: isLying ? 'start' : 'center',
    cursor: onClick ? 'pointer' : undefined,
    opacity: isSkipped ? 0.3 : 1,
  }),
)

const Disc = kitElement('span')(({ theme: { mode } }) => ({
  display: 'grid',
  flex: 'none',
  placeItems: 'center',
  width: 40,
  height: 40,
  borderRadius: 20,
  background: paletteColorForMode('grey14', 'grey4', mode),
}))
