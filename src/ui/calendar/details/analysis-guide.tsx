import { observer } from 'mobx-react-lite'
import { type ReactNode, useState } from 'react'
import { MessageBus } from '../../../core/bus/message-bus'
import { trackedAction } from '../../../core/tracked-action'
import { isRampTest } from '../../../domain/ftp'
import type { WorkoutRecord } from '../../../domain/rides/workout-record'
import { WorkoutRecordStore } from '../../../domain/rides/workout-record-store'
import { translate } from '../../../members/locale/catalog'
import { MemberSettingKey } from '../../../members/setting-keys'
import { Button } from '../../kit/buttons'
import { kitElement } from '../../kit/kit-element'
import { Layer } from '../../kit/layers/layer'
import { usePlaceBeside } from '../../kit/layers/place-beside'
import { Heading, Paragraph } from '../../kit/text'
import { paletteColorForMode } from '../../kit/tokens'
import { useMemberSetting } from '../../shell/hooks'
import { useService } from '../../shell/use-view-model'
import { guide } from './messages'

/** Hint for new members that the website can analyse their rides. It's shown until they have opened the analysis or dismissed the hint. */
export function useRideAnalysisGuide(ride: WorkoutRecord | null) {
  const { entityList } = useService(WorkoutRecordStore)
  const messageBus = useService(MessageBus)
  const [isWanted, setShowRideAnalysisGuide] = useMemberSetting(MemberSettingKey.ShowRideAnalysisGuide)
  const isNew = entityList.filter(({ workoutId }) => !isRampTest(workoutId)).length < 2
  const closeRideAnalysisGuide = () => void setShowRideAnalysisGuide(false)
  return {
    showRideAnalysis: !!ride && ride.isSynchronized && !isRampTest(ride.workoutId) && isWanted && isNew,
    closeRideAnalysisGuide,
    onNavigateToRideAnalysis() {
      void messageBus.publish(trackedAction('AnalyzeRideClicked'))
      closeRideAnalysisGuide()
    },
  }
}

interface RideAnalysisGuideProps {
  isShown: boolean
  /** Opens the analysis. */
  onOpen: () => void
  onClose: () => void
  /** The button beside which the hint about the ride analysis is shown. */
  children: ReactNode
}

export const RideAnalysisGuide = observer(({ isShown, onOpen, onClose, children }: RideAnalysisGuideProps) => {
  const [place, setPlace] = useState<HTMLElement | null>(null)
  const bubble = usePlaceBeside(place, 'top-end', 12)
  return (
    <>
      <span ref={setPlace}>{children}</span>
      {isShown && place && (
        <WholeWindow holdsFocus close={onClose}>
          <Backdrop onClick={onClose} />
          <Bubble ref={bubble.ref} style={bubble.style} role="dialog" aria-label={translate(guide.title)}>
            <Heading level={7} tag="h3">
              {translate(guide.title)}
            </Heading>
            <Paragraph level="small">{translate(guide.text)}</Paragraph>
            <Button onClick={onOpen}>{translate(guide.checkItOut)}</Button>
          </Bubble>
        </WholeWindow>
      )}
    </>
  )
})

const WholeWindow = kitElement(Layer)({ position: 'fixed', inset: 0 })
const Backdrop = kitElement('div')({ position: 'absolute', inset: 0 })

const Bubble = kitElement('div')(({ theme: { mode } }) => ({
  display: 'grid',
  justifyItems: 'start',
  gap: 12,
  boxSizing: 'border-box',
  width: 370,
  maxWidth: 'calc(100vw - 16px)',
  padding: 20,
  background: paletteColorForMode('white', 'grey4', mode),
  boxShadow: '0 4px 16px rgba(0,0,0,0.4)',
}))
