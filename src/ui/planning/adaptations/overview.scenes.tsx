import { Modal } from '../../kit/modal/modal'
import { AdaptationOverview } from './overview'
import { WithProposal } from './test-overview'

const nothing = () => {}

const Dialog = ({ adaptationFailed = false }) => (
  <WithProposal store={{ adaptationFailed }}>
    <Modal isShown hide={nothing} showCloseIcon={!adaptationFailed}>
      <AdaptationOverview close={nothing} handleError={nothing} />
    </Modal>
  </WithProposal>
)

export const Overview = () => <Dialog />
export const Outdated = () => <Dialog adaptationFailed />
export const German = () => <Dialog />
