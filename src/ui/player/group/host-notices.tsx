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

/** In milliseconds. The window's notices go when another screen opens, and the player has just done so. */
const settling = 100

/** Tells the member that the host has turned off their microphone or camera, and offers to undo that. */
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
          // The room turns the device off by the same flag, and may hear of it after this.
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
