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

/** Delay in milliseconds. Opening a screen closes the window's notices, and the player's screen has only just opened. */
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
          // Resets the flag later, as the room uses it to turn the device off and may observe it after this reaction.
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
