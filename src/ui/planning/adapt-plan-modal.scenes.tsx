import { Modal } from '../kit/modal/modal'
import { AdaptCustomPlanModal, type AdaptCustomPlanModalProps } from './adapt-plan-modal'

const event: AdaptCustomPlanModalProps = {
  isDelete: false,
  wouldExtendPlan: true,
  planName: 'Hill Season',
  currentEnd: '06-07-2026',
  newEnd: '06-21-2026',
  primaryAction: () => new Promise((resolve) => setTimeout(resolve, 1000)),
  secondaryAction: () => {},
  supportUrl: 'https://example.com/help',
}

const Shown = (props: Partial<AdaptCustomPlanModalProps>) => (
  <Modal isShown>
    <AdaptCustomPlanModal {...event} {...props} />
  </Modal>
)

export const Extends = () => <Shown />
export const Joins = () => <Shown wouldExtendPlan={false} />
export const Changed = () => <Shown isDelete wouldExtendPlan={false} />
export const UnknownPlan = () => <Shown planName="" currentEnd="" newEnd="" />
