import type { ReactNode } from 'react'
import { fadeIn } from '../buttons'
import { kitElement } from '../kit-element'
import { Layer } from '../layers/layer'
import { SurfaceTheme } from '../theme/theme-provider'
import { ThemeMode } from '../tokens'
import { CloseButton } from './close-button'

interface FullScreenOverlayProps {
  /** Accessible name of the dialog. */
  name: string
  /** Called when the member presses Escape or the close button. Without it, there's no close button. */
  onClose?: () => void
  /** Shows the word "Close" beside the icon of the close button. */
  closeText?: boolean
  /** When the dialog opens, it gets the focus itself, not its first control. */
  focusesItself?: boolean
  children?: ReactNode
}

/** A dialog that covers the whole window. What is behind the dialog shows through, dark and blurred. */
export const FullScreenOverlay = ({ name, onClose, closeText = true, focusesItself, children }: FullScreenOverlayProps) => (
  <SurfaceTheme mode={ThemeMode.Dark}>
    <WholeWindow holdsFocus focusesItself={focusesItself} close={onClose}>
      <Content role="dialog" aria-modal aria-label={name} tabIndex={-1}>
        {children}
        {onClose && <CloseButton hasText={closeText} iconSize={14} onClick={onClose} />}
      </Content>
    </WholeWindow>
  </SurfaceTheme>
)

const WholeWindow = kitElement(Layer)({
  position: 'fixed',
  inset: 0,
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
  outline: 'none',
  animation: `${fadeIn} 300ms 150ms backwards`,
})
