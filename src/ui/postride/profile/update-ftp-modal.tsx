import { observer } from 'mobx-react-lite'
import { translate } from '../../../members/locale/catalog'
import { AlertOutlineIcon } from '../../kit/icons/icons'
import { BasicModalContent } from '../../kit/modal/modal-content'
import { messages } from './messages'

interface UpdateFtpModalProps {
  primaryAction: () => void
  secondaryAction: () => void
}

export const UpdateFtpModal = observer(({ primaryAction, secondaryAction }: UpdateFtpModalProps) => (
  <BasicModalContent
    preComponent={<AlertOutlineIcon size={48} color="red" style={{ marginBottom: 40 }} />}
    title={translate(messages.changeFtp)}
    text={translate(messages.changeFtpText)}
    secondaryButton={{ content: translate(messages.cancel), onClick: secondaryAction }}
    primaryButton={{ content: translate(messages.updateFtp), onClick: primaryAction }}
  />
))
