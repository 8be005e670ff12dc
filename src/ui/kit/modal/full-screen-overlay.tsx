import type { ReactNode } from 'react'
import { fadeIn } from '../buttons'
import { kitElement } from '../kit-element'
import { SurfaceTheme } from '../theme/theme-provider'
import { ThemeMode } from '../tokens'
import { CloseButton } from './close-button'

interface FullScreenOverlayProps {
  /** Shows a close control. */
  onClose?: () => void
  /** Whether the control says "Close", too. */
  closeText?: boolean
  children?: ReactNode
}

/** Lays its content over the whole window, which shows through, dark and blurred. */
export const FullScreenOverlay = ({ onClose, closeText = true, children }: FullScreenOverlayProps) => (
  <SurfaceTheme mode={ThemeMode.Dark}>
    <Layer>
      <Content>{children}</Content>
      {onClose && <CloseButton hasText={closeText} iconSize={14} onClick={onClose} />}
    </Layer>
  </SurfaceTheme>
)

// Under dialogs, which its content may open.
const Layer = kitElement('div')({
  position: 'fixed',
  inset: 0,
  zIndex: 9998,
  background: 'rgba(21,21,21,0.7)',
  backdropFilter: 'blur(32px)',
  animation: `${fadeIn} 300ms`,
})

const Content = kitElement('div')({
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  justifyContent: 'safe center',
  height: '100%',
  overflow: 'auto',
  animation: `${fadeIn} 300ms 150ms backwards`,
})
