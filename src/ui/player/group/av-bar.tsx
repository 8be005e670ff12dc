import { observer } from 'mobx-react-lite'
import type { ComponentType, ReactNode } from 'react'
import type { MessageBus } from '../../../core/bus/message-bus'
import { trackedAction } from '../../../core/tracked-action'
import { translate } from '../../../members/locale/catalog'
import { Button } from '../../kit/buttons'
import { useCopied } from '../../kit/copied'
import type { IconProps } from '../../kit/icons/icon'
import { CameraIcon, CameraOffIcon, CheckmarkIcon, MicrophoneIcon, MicrophoneOffIcon, SettingsIcon } from '../../kit/icons/icons'
import { kitElement } from '../../kit/kit-element'
import { colorPalette, fontFamily } from '../../kit/tokens'
import { Tooltip } from '../../kit/tooltip'
import { SettingsNavigation, SettingsPage } from '../../settings/navigation'
import { useService } from '../../shell/use-view-model'
import { useWorkoutPlayer } from '../provider'
import { messages } from './messages'
import type { GroupRoom, OwnDevice } from './room'

/** Bar in a group workout with buttons for the member's microphone and camera, and the code with which others join. */
export const GroupAvBar = observer(({ room }: { room: GroupRoom }) => {
  const { openSettings } = useService(SettingsNavigation)
  const { photonClient, mediaDeviceHandler, currentRoomName } = room
  if (!photonClient) return null
  return (
    <Bar>
      <BarButton
        variant="secondary"
        title={translate(messages.avSettings)}
        data-testid="avSettingsButton"
        onClick={() => openSettings(SettingsPage.AudioVideo)}
      >
        <SettingsIcon />
        {translate(messages.settings)}
      </BarButton>
      <DeviceButton device={mediaDeviceHandler.microphone} look={microphone} />
      <DeviceButton device={mediaDeviceHandler.webcam} look={camera} />
      {currentRoomName && <RoomCode code={currentRoomName} />}
    </Bar>
  )
})

interface State {
  Sign: ComponentType<IconProps>
  /** Text that says what a click on the button does, such as "Mute". */
  action: string
  title: string
  testId: string
}

interface DeviceLook {
  id: string
  key: string
  on: State
  off: State
}

const microphone: DeviceLook = {
  id: 'groupWorkoutActionsAudioButton',
  key: messages.pressM,
  on: { Sign: MicrophoneIcon, action: messages.mute, title: messages.voiceOn, testId: 'audioOn' },
  off: { Sign: MicrophoneOffIcon, action: messages.unmute, title: messages.voiceOff, testId: 'audioOff' },
}

const camera: DeviceLook = {
  id: 'groupWorkoutActionsVideoButton',
  key: messages.pressV,
  on: { Sign: CameraIcon, action: messages.disableVideo, title: messages.cameraOn, testId: 'videoOn' },
  off: { Sign: CameraOffIcon, action: messages.enableVideo, title: messages.cameraOff, testId: 'videoOff' },
}

const DeviceButton = observer(({ device, look }: { device: OwnDevice; look: DeviceLook }) => {
  const { isOn, canToggle } = device
  const { Sign, action, title, testId } = look[isOn ? 'on' : 'off']
  const state = translate(isOn ? messages.on : messages.off)
  return (
    <KeyTooltip title={action} text={look.key}>
      <BarButton
        variant="secondary"
        id={look.id}
        data-testid={look.id}
        title={translate(title)}
        aria-label={`${state}: ${translate(action)}`}
        disabled={!canToggle}
        onClick={() => void device.toggle()}
      >
        <Sign color={isOn ? 'green3' : undefined} />
        <span data-testid={testId}>{state}</span>
      </BarButton>
    </KeyTooltip>
  )
})

/** Shows the code with which others join the group workout. A click anywhere on it copies the code. */
const RoomCode = observer(({ code }: { code: string }) => {
  const { state } = useWorkoutPlayer()
  const { isCopied, copy } = useCopied(code)
  return (
    <KeyTooltip title={messages.toggleCode} text={messages.pressC}>
      <BarButton variant="secondary" id="copyIdToClipboard" onClick={copy}>
        <span>{translate(messages.code)}</span>
        <Code>{state.showWorkoutCode ? code : '••••••'}</Code>
        {isCopied && <CheckmarkIcon color="green3" />}
        <b role={isCopied ? 'status' : undefined}>{translate(isCopied ? messages.copied : messages.copy)}</b>
      </BarButton>
    </KeyTooltip>
  )
})

/** Tooltip that names a button's keyboard shortcut: riders out of breath find a key sooner than the mouse. */
const KeyTooltip = observer(({ title, text, children }: { title: string; text: string; children: ReactNode }) => (
  <Tooltip
    isToggleInteractive
    isTouchDisabled
    placement="bottom"
    title={translate(title)}
    text={translate(text)}
    style={{ minWidth: 0 }}
    toggleElement={children}
  />
))

/** Shows the code with which others join the group workout, or hides it, so that a camera behind the rider doesn't film it. */
export function toggleWorkoutCode(
  room: GroupRoom,
  state: ReturnType<typeof useWorkoutPlayer>['state'],
  messageBus: Pick<MessageBus, 'publish'>,
) {
  const sessionId = room.photonClient?.info.id
  if (!sessionId) return
  state.setShowWorkoutCode(!state.showWorkoutCode)
  void messageBus.publish(trackedAction('ShowWorkoutCodeToggled', { sessionId, value: state.showWorkoutCode }))
}

const Bar = kitElement('div')({ display: 'flex', justifyContent: 'center', gap: 8, height: 44, minWidth: 0 })

const BarButton = kitElement(Button)({
  alignSelf: 'stretch',
  height: 44,
  minWidth: 0,
  border: 'none',
  background: colorPalette.grey2,
  fontFamily,
  transition: 'none',
  '& b': { fontWeight: 600, textDecoration: 'underline' },
})

const Code = kitElement('b')({ fontVariantNumeric: 'tabular-nums', letterSpacing: '0.08em', '&&': { textDecoration: 'none' } })
