import { fadeIn } from '../kit/buttons'
import { kitElement } from '../kit/kit-element'
import { colorPalette } from '../kit/tokens'

/** Header, ride and controls, one above the other, in all of the window that notices above leave. */
export const PlayerGrid = kitElement('div')<{ isMinimal: boolean }>(({ isMinimal }) => ({
  display: 'grid',
  flex: 1,
  gridTemplateRows: isMinimal ? '16px 94px 40px' : '38px minmax(0, 1fr) 45px',
  gridTemplateColumns: 'minmax(0, 1fr)',
  minHeight: 0,
  background: colorPalette.black,
  color: colorPalette.grey15,
  animation: `${fadeIn} 500ms ease 200ms backwards`,
  // A long press or two fingers are wet hands that look for a button.
  userSelect: 'none',
  touchAction: 'pan-x pan-y',
}))
