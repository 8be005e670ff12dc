import type { ReactNode } from 'react'
import { fadeIn } from '../buttons'
import { kitElement } from '../kit-element'
import { Layer } from '../layers/layer'
import { SurfaceTheme } from '../theme/theme-provider'
import { ThemeMode } from '../tokens'
import { CloseButton } from './close-button'

interface FullScreenOverlayProps {
  /** What screen readers call the dialog. */
  name: string
  /** Shows a close control. */
  onClose?: () => void
  /** Whether the control says "Close", too. */
  closeText?: boolean
  children?: ReactNode
}

/** Lays its content over the whole window, which shows through, dark and blurred. */
export const FullScreenOverlay = ({ name, onClose, closeText = true, children }: FullScreenOverlayProps) => (
  <SurfaceTheme mode={ThemeMode.Dark}>
    <WholeWindow holdsFocus close={onClose}>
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
