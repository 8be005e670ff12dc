import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import type { AiWorkoutCheckStore } from '../../player/ai-workout-check'
import { kitElement } from '../kit/kit-element'
import { FullScreenOverlay } from '../kit/modal/full-screen-overlay'
import { Heading, Label } from '../kit/text'
import { colorPalette } from '../kit/tokens'
import { useWorkoutPlayer } from './provider'

interface AiCheckFrameProps {
  check: Pick<AiWorkoutCheckStore, 'isShown' | 'onClose' | 'setShowAdminMode' | 'showAdminMode'>
  /** Debug controls, which administrators open by a double click on the heading. */
  adminPanel?: ReactNode
  children?: ReactNode
}

/** Covers the player while the application checks whether another workout would help the rider more, and shows the result. */
export const AiCheckFrame = observer(({ check, adminPanel, children }: AiCheckFrameProps) => {
  const { hasAdminRole } = useWorkoutPlayer().controller.member
  if (!check.isShown) return null
  return (
    <FullScreenOverlay name="GlimmerFenn AI" onClose={() => check.onClose('AiWorkoutCheckClosed')}>
      <Title onDoubleClick={() => hasAdminRole && check.setShowAdminMode(!check.showAdminMode)}>
        <Heading level={5} tag="h1">
          GlimmerFenn AI
        </Heading>
        <Beta>Beta</Beta>
      </Title>
      {hasAdminRole && check.showAdminMode && adminPanel}
      {children}
    </FullScreenOverlay>
  )
})

const Title = kitElement('div')({ display: 'flex', alignItems: 'center', gap: 12, marginBottom: 24 })

const Beta = kitElement(Label)({ padding: '4px 8px', borderRadius: 2, background: colorPalette.grey6 })
