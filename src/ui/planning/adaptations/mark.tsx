import { observer } from 'mobx-react-lite'
import { OnlineService } from '../../../api/online'
import { MessageBus } from '../../../core/bus/message-bus'
import { trackedAction } from '../../../core/tracked-action'
import type { PlannedActivity } from '../../../planning/planned-activity'
import type { CardOrientation } from '../../calendar/cards/card'
import { openRpeDialog } from '../../calendar/cards/rpe-dialog'
import { ModalStore } from '../../kit/modal/modal-store'
import { useService } from '../../shell/use-view-model'
import { AdaptationPending } from './cards'
import { openAdaptationOverview } from './overview'
import { RevealAnimation } from './reveal-animation'
import { AdaptationsStatus, PlanAdaptationsStore } from './store'

interface AdaptationMarkProps {
  activity: PlannedActivity
  /** Layout of the card below this overlay. The parent element of both must be positioned. */
  orientation: CardOrientation
}

/** Overlay on the card of a planned activity that the web service proposes to change. A click opens the proposal. */
export const AdaptationMark = observer(function AdaptationMark({ activity, orientation }: AdaptationMarkProps) {
  const store = useService(PlanAdaptationsStore)
  return store.needsAdaptation(activity) ? <Mark orientation={orientation} store={store} /> : null
})

const Mark = observer(({ orientation, store }: { orientation: CardOrientation; store: PlanAdaptationsStore }) => {
  const modals = useService(ModalStore)
  const bus = useService(MessageBus)
  const online = useService(OnlineService)
  if (store.isRpeRevealAnimating) return <RevealAnimation orientation={orientation} />
  if (store.status === AdaptationsStatus.RpeAdaptationPending)
    return <AdaptationPending onClick={() => openRpeDialog(modals, store, online)} />
  if (store.status !== AdaptationsStatus.AdaptationsPending) return null
  const open = () => {
    void bus.publish(trackedAction('PreviewAdaptations'))
    openAdaptationOverview(modals)
  }
  return <AdaptationPending onClick={open} />
})
