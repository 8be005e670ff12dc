import type { OnlineService } from '../../../api/online'
import { translate } from '../../../members/locale/catalog'
import type { BasicModalContentProps } from '../../kit/modal/modal-content'
import { messages } from './messages'

/** Content of the dialog that explains why nothing can be changed when offline. */
export function offlineDialog({ deviceIsOnline }: Pick<OnlineService, 'deviceIsOnline'>, close: () => void): BasicModalContentProps {
  return {
    title: translate(deviceIsOnline ? messages.noService : messages.noNetwork),
    text: translate(deviceIsOnline ? messages.noServiceText : messages.noNetworkText),
    primaryButton: { content: translate(messages.gotIt), onClick: close },
  }
}
