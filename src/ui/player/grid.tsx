import { fadeIn } from '../kit/buttons'
import { kitElement } from '../kit/kit-element'
import { colorPalette } from '../kit/tokens'

/** Grid for the player's screen: header, ride and control bar, one below the other. It fills the window below any banners. */
export const PlayerGrid = kitElement('div')<{ isMinimal: boolean }>(({ isMinimal }) => ({
  display: 'grid',
  flex: 1,
  gridTemplateRows: isMinimal ? '16px 94px 40px' : '38px minmax(0, 1fr) 45px',
  gridTemplateColumns: 'minmax(0, 1fr)',
  minHeight: 0,
  background: colorPalette.black,
  color: colorPalette.grey15,
  animation: `${fadeIn} 500ms ease 200ms backwards`,
  // Disables text selection and pinch zoom, which wet hands would start by accident.
  userSelect: 'none',
  touchAction: 'pan-x pan-y',
}))
