import { reaction } from 'mobx'
import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { translate } from '../../../members/locale/catalog'
import { bannerNotificationService as notices } from '../../shell/banner'
import { messages } from './messages'
import type { GroupRoom } from './room'

const devices = [
  ['microphone', 'hostDisabledAudio', 'resetHostDisabledAudio', messages.microphoneDisabled, messages.unmute],
  ['webcam', 'hostDisabledVideo', 'resetHostDisabledVideo', messages.cameraDisabled, messages.turnOnCamera],
] as const

/** Milliseconds before a notice is shown. The player has only just opened, and opening a screen closes all notices. */
const settling = 100

/** Tells the member that the host has turned off their microphone or camera, and offers to turn it on again. */
export const HostNotices = observer(({ room }: { room: GroupRoom }) => {
  useEffect(() => {
    const listening = devices.map(([device, flag, reset, text, action]) =>
      reaction(
        () => room[flag],
        (isDisabled) => {
          if (!isDisabled) return
          notices.show(flag, {
            type: 'error',
            text: translate(text),
            primaryActionText: translate(action),
            primaryAction() {
              void room.mediaDeviceHandler[device].turnOn()
              notices.hide()
            },
          })
          // The flag says that the host has turned this device off. It's reset a moment later, because the code that turns the device off
          // may still read it.
          setTimeout(() => room[reset]())
        },
        { fireImmediately: true, delay: settling },
      ),
    )
    return () => {
      for (const end of listening) end()
    }
  }, [room])
  return null
})
