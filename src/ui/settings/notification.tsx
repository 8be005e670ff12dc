import { observer } from 'mobx-react-lite'
import { use } from 'react'
import { translate } from '../../members/locale/catalog'
import { InlineNotification } from '../kit/feedback/inline-notification'
import { WarningIcon } from '../kit/icons/icons'
import { kitElement } from '../kit/kit-element'
import { TitleBarContext } from '../kit/window-frame/window-frame'
import { bannerNotificationService } from '../shell/banner'
import { useService } from '../shell/use-view-model'
import { messages } from './messages'
import { SettingsStore } from './settings-store'

/** Notice that a changed setting applies only after a restart. A click on it restarts the application, but not during a ride. */
export const RestartNotice = observer(() => {
  const store = useService(SettingsStore)
  const frame = use(TitleBarContext)
  if (!store.pendingRestart) return null
  const hasRide = frame.isCloseBlocked
  // Does nothing if a ride has started since the notice was rendered.
  const restart = () => frame.isCloseBlocked || void store.relaunch()
  return (
    <Notice type="update" size="stretch" animate iconName={WarningIcon} onClick={hasRide ? undefined : restart}>
      <strong>{translate(messages.restartRequired)}</strong> {!hasRide && <u>{translate(messages.restartNow)}</u>}
    </Notice>
  )
})

/** Shows the window's error message once more inside the settings, which cover the original. */
export const FailureNotice = observer(() => {
  const { type, text } = bannerNotificationService.props
  if (type !== 'error' || !text) return null
  return (
    <Notice type="error" size="stretch" animate>
      {translate(text)}
    </Notice>
  )
})

const Notice = kitElement(InlineNotification)({ flexShrink: 0, borderRadius: 0 })
