import { observer } from 'mobx-react-lite'
import { OnlineService } from '../../../api/online'
import { translate } from '../../../members/locale/catalog'
import { InlineNotification } from '../../kit/feedback/inline-notification'
import { kitElement } from '../../kit/kit-element'
import { TextLink } from '../../kit/links'
import { modalStore } from '../../kit/modal/modal-store'
import { inStrip } from '../banner'
import { useService } from '../use-view-model'
import { messages } from './messages'

/** Banner above the content while the web service can't be reached. */
export const OfflineBanner = observer(() => {
  const { deviceIsOnline, isOnline } = useService(OnlineService)
  if (isOnline) return null
  if (!deviceIsOnline) {
    const text = `${translate(messages.offline)} – ${translate(messages.checkConnection)}`
    return <Bar type="error" position="top" text={text} />
  }
  return (
    <Bar type="error" position="top">
      <Row>
        {translate(messages.unavailable)}
        <LearnMore level="small" text={translate(messages.learnMore)} onClick={explain} />
      </Row>
    </Bar>
  )
})

const explain = () =>
  modalStore.openModal({
    basicModalProps: {
      title: translate(messages.unavailableTitle),
      text: translate(messages.unavailableText),
      primaryButton: { content: translate(messages.gotIt), onClick: modalStore.closeModal },
    },
  })

/** Hides the banner while the window is only a strip at the lower edge of the screen: a ride goes on without the web service. */
const Bar = kitElement(InlineNotification)({ [inStrip]: { display: 'none' } })
const Row = kitElement('span')({ display: 'flex', alignItems: 'center', justifyContent: 'center', gap: 12 })
const LearnMore = kitElement(TextLink)({ textDecoration: 'underline' })
