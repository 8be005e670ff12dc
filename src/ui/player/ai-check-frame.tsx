import { observer } from 'mobx-react-lite'
import { type ReactNode, useState } from 'react'
import { kitElement } from '../kit/kit-element'
import { FullScreenOverlay } from '../kit/modal/full-screen-overlay'
import { Heading, Label } from '../kit/text'
import { colorPalette } from '../kit/tokens'
import { useWorkoutPlayer } from './provider'

/** What decides whether the check is on screen. */
export interface ShownCheck {
  readonly isShown: boolean
  readonly showAdminMode: boolean
  setShowAdminMode(isShown: boolean): void
  onClose(reason: 'AiWorkoutCheckClosed'): void
}

interface AiCheckFrameProps {
  check: ShownCheck
  /** For administrators who have asked for it by a double click on the heading. */
  adminPanel?: ReactNode
  children?: ReactNode
}

/** Lays the question whether another workout would do more good over the player. Who closes it isn't asked again during this ride. */
export const AiCheckFrame = observer(({ check, adminPanel, children }: AiCheckFrameProps) => {
  const { hasAdminRole } = useWorkoutPlayer().controller.member
  const [isClosed, setClosed] = useState(false)
  if (!check.isShown || isClosed) return null
  const close = () => {
    setClosed(true)
    check.onClose('AiWorkoutCheckClosed')
  }
  return (
    <FullScreenOverlay onClose={close}>
      <Title level={4} tag="h1" onDoubleClick={() => hasAdminRole && check.setShowAdminMode(!check.showAdminMode)}>
        GlimmerFenn AI <Beta tag="span">Beta</Beta>
      </Title>
      {hasAdminRole && check.showAdminMode && adminPanel}
      {children}
    </FullScreenOverlay>
  )
})

const Title = kitElement(Heading)({ display: 'flex', alignItems: 'center', gap: 12, marginBottom: 24 })

const Beta = kitElement(Label)({ padding: '4px 8px', borderRadius: 2, background: colorPalette.grey6 })
