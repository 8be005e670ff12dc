import { observer } from 'mobx-react-lite'
import { use, useState } from 'react'
import { translate } from '../../members/locale/catalog'
import type { PlanAdaptation, PlanDialogs } from '../../planning/scheduling/plan-adaptations'
import { InlineElementText } from '../kit/inline-element-text'
import { kitElement } from '../kit/kit-element'
import { ExternalLink } from '../kit/links'
import { BasicModalContent, ModalButton, ModalFooter } from '../kit/modal/modal-content'
import type { ModalStore } from '../kit/modal/modal-store'
import { Label, Paragraph } from '../kit/text'
import { paletteColorForMode } from '../kit/tokens'
import { ScreenServicesContext } from '../kit/window-frame/screen-services'
import { messages } from './messages'

export interface AdaptCustomPlanModalProps extends PlanAdaptation {
  /** Address of the help page about adding races and time off to plans. */
  supportUrl: string
}

/** Asks whether the member's training plan should be adapted to a change of the calendar. */
export const AdaptCustomPlanModal = observer((props: AdaptCustomPlanModalProps) => {
  const { isDelete, wouldExtendPlan, currentEnd, newEnd, primaryAction, secondaryAction, supportUrl } = props
  const { logger } = use(ScreenServicesContext)
  const [isWorking, setWorking] = useState(false)
  const adapt = async () => {
    setWorking(true)
    try {
      await primaryAction()
    } catch (error) {
      logger('AdaptCustomPlanModal').logWithIndexing("The plan wasn't adapted:", error)
    }
    setWorking(false)
  }
  return (
    <BasicModalContent
      title={translate(isDelete ? messages.adaptTitle : messages.addTitle)}
      text={<Question {...props} />}
      postComponent={
        wouldExtendPlan && <ExternalLink href={supportUrl} text={translate(messages.learnMore)} underline style={{ marginTop: 24 }} />
      }
    >
      {wouldExtendPlan && newEnd && (
        <Ends>
          <div>
            <Label>{translate(messages.currentEnd)}</Label>
            <End level="large" weight="bold" style={{ opacity: 0.6 }}>
              {currentEnd}
            </End>
          </div>
          <div>
            <Label>{translate(messages.newEnd)}</Label>
            <End level="large" weight="bold">
              {newEnd}
            </End>
          </div>
        </Ends>
      )}
      <ModalFooter>
        <ModalButton variant="secondary" disabled={isWorking} onClick={secondaryAction}>
          {translate(messages.no)}
        </ModalButton>
        <ModalButton disabled={isWorking} isLoading={isWorking} onClick={adapt}>
          {translate(messages.yes)}
        </ModalButton>
      </ModalFooter>
    </BasicModalContent>
  )
})

/** Returns functions that ask the member questions about their training plan, in dialogs of this window. */
export const planDialogsIn = (modals: ModalStore, supportUrl: () => string): PlanDialogs => ({
  adaptPlan: (adaptation) =>
    modals.openModal({
      component: AdaptCustomPlanModal,
      componentProps: { ...adaptation, supportUrl: supportUrl() },
      onDismiss: adaptation.secondaryAction,
    }),
})

const Question = observer(({ isDelete, wouldExtendPlan, planName }: PlanAdaptation) => {
  if (isDelete) return translate(messages.adapt)
  const question = wouldExtendPlan ? messages.extend : messages.include
  return <InlineElementText id={question} values={{ planName }} components={[<strong key="name" />]} />
})

const Ends = kitElement('div')(({ theme: { mode } }) => ({
  display: 'flex',
  justifyContent: 'space-around',
  gap: 24,
  boxSizing: 'border-box',
  width: '100%',
  marginTop: 32,
  padding: 24,
  borderRadius: 4,
  background: paletteColorForMode('grey14', 'grey5', mode),
}))

const End = kitElement(Paragraph)({ marginTop: 8, fontSize: '2.4rem', fontVariantNumeric: 'tabular-nums' })
