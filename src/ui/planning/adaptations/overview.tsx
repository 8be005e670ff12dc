import { observer } from 'mobx-react-lite'
import { use, useState } from 'react'
import { MessageBus } from '../../../core/bus/message-bus'
import { trackedAction } from '../../../core/tracked-action'
import { DayColor } from '../../../enums/coaching'
import { translate } from '../../../members/locale/catalog'
import { DayStatusService } from '../../../planning/coaching/day-status'
import { kitElement } from '../../kit/kit-element'
import { BasicModalContent, ModalButton, ModalTertiaryButton, ModalTitle } from '../../kit/modal/modal-content'
import type { ModalStore } from '../../kit/modal/modal-store'
import { Paragraph } from '../../kit/text'
import { paletteColorForMode } from '../../kit/tokens'
import { ScreenServicesContext } from '../../kit/window-frame/screen-services'
import { usePageView } from '../../shell/analytics'
import { runIfOnline } from '../../shell/online/when-online'
import { AppUpdateService } from '../../shell/updates'
import { useService } from '../../shell/use-view-model'
import { AdaptationCalendar } from './calendar'
import { messages } from './messages'
import { AdaptationsStatus, PlanAdaptationsStore } from './store'

/** Opens a dialog with all changes that the web service proposes for the member's training plan. */
export function openAdaptationOverview(modals: ModalStore, showCloseIcon = true) {
  const close = modals.openModal<AdaptationOverviewProps>({
    component: AdaptationOverview,
    componentProps: { close: () => close(), handleError: () => openAdaptationOverview(modals, false) },
    showCloseIcon,
  })
}

interface AdaptationOverviewProps {
  close: () => void
  /** Called when the proposed changes can't be accepted any more. */
  handleError: () => void
}

export const AdaptationOverview = observer(({ close, handleError }: AdaptationOverviewProps) => {
  const store = useService(PlanAdaptationsStore)
  const bus = useService(MessageBus)
  const updates = useService(AppUpdateService)
  const { trackClick } = use(ScreenServicesContext)
  const [kept, setKept] = useState<readonly string[]>([])
  const [isAdapting, setAdapting] = useState(false)
  const colors = useColorsOfChanges()
  usePageView('plan_adaptations_overview')

  const publish = (action: string) => {
    const names = [action, colors.includes(DayColor.Red) && `${action}RedDay`, colors.includes(DayColor.Yellow) && `${action}YellowDay`]
    for (const name of names) if (name) void bus.publish(trackedAction(name))
  }
  const accept = async () => {
    trackClick('accept_adaptations')
    setAdapting(true)
    publish('AcceptAdaptations')
    const isAdapted = await store.acceptAdaptations(kept)
    setAdapting(false)
    if (isAdapted) close()
    else handleError()
  }
  const skip = () => {
    publish('RejectAdaptations')
    trackClick('skip_adaptations')
    void store.skipAdaptations()
    close()
  }
  // The dialog's buttons are disabled while new changes are requested, because the plan has just changed.
  const isBusy = isAdapting || store.status !== AdaptationsStatus.AdaptationsPending
  const toggleWorkoutToKeep = (id: string) => setKept(kept.includes(id) ? kept.filter((one) => one !== id) : [...kept, id])

  if (store.adaptationFailed) {
    return (
      <BasicModalContent
        title={translate(messages.outdated)}
        text={translate(messages.outdatedText)}
        primaryButton={{ content: translate(messages.restart), onClick: updates.restart }}
      />
    )
  }
  return (
    <Overview>
      <Head>
        <ModalTitle>{translate(messages.overview)}</ModalTitle>
        <Paragraph>{translate(messages.overviewText)}</Paragraph>
      </Head>
      <AdaptationCalendar pairs={store.eventPairs} isAdapting={isAdapting} kept={kept} toggleWorkoutToKeep={toggleWorkoutToKeep} />
      <Foot>
        <ModalTertiaryButton type="button" disabled={isBusy} onClick={() => runIfOnline(skip)}>
          {translate(messages.skip)}
        </ModalTertiaryButton>
        <ModalButton disabled={isBusy} onClick={() => runIfOnline(accept)}>
          {translate(messages.accept)}
        </ModalButton>
      </Foot>
    </Overview>
  )
})

/** Returns the colours of the days that would change. A red day is for rest, a yellow one for easy training. */
function useColorsOfChanges() {
  const { eventPairs } = useService(PlanAdaptationsStore)
  const days = useService(DayStatusService)
  return eventPairs.filter(({ toActivity }) => toActivity).map(({ date }) => days.getDayStatus(date)?.color)
}

const Overview = kitElement('div')({
  display: 'flex',
  flexDirection: 'column',
  width: '95vw',
  maxWidth: 1600,
  height: '90vh',
})

const Head = kitElement('div')({ display: 'grid', gap: 4, padding: '16px 64px 12px 24px' })

const Foot = kitElement('div')(({ theme: { mode } }) => ({
  display: 'flex',
  alignItems: 'center',
  justifyContent: 'space-between',
  gap: 16,
  padding: '12px 24px',
  borderTop: `1px solid ${paletteColorForMode('grey13', 'grey5', mode)}`,
}))
