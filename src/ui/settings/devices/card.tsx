import { keyframes } from '@emotion/react'
import styled from '@emotion/styled'
import { observer } from 'mobx-react-lite'
import type { MouseEvent } from 'react'
import { MessageBus } from '../../../core/bus/message-bus'
import { trackedAction } from '../../../core/tracked-action'
import { DeviceConnector } from '../../../devices/model/device-connector'
import type { DeviceViewModel } from '../../../devices/model/device-view-model'
import { DeviceConnectionStatus as Status } from '../../../devices/states'
import { translate } from '../../../members/locale/catalog'
import { MemberService } from '../../../members/member-service'
import { Button, UnstyledButton } from '../../kit/buttons'
import { focusVisibleRing, visuallyHidden } from '../../kit/focus'
import { SensorTypeIcon } from '../../kit/icons/device-icons'
import { Logo } from '../../kit/icons/logo'
import { kitElement } from '../../kit/kit-element'
import { LiveSensorValues } from '../../kit/sensors/live-sensor-values'
import { Heading, LineClamp, Paragraph } from '../../kit/text'
import { currentTheme } from '../../kit/theme/theme'
import { colorPalette } from '../../kit/tokens'
import { Card } from '../../kit/window-frame/card'
import { useService } from '../../shell/use-view-model'
import { CalibrationPanel } from './calibration/card-button'
import { BatteryLevel, connectedColor, DeviceTypeLine, deviceTypeLabel, TransportIcon } from './device-signs'
import { messages } from './messages'

interface DeviceCardProps {
  device: DeviceViewModel
  /** Shows a button that calibrates the device instead of its measured values. */
  calibrate?: boolean
  /** Called by a click on the card. Opens the settings of a connected device; pairs any other. */
  onClick: () => void
}

/** Card for a device on the devices page. It shows the device's type, whether it's connected, and its measured values. */
export const DeviceCard = observer(({ device, calibrate = false, onClick }: DeviceCardProps) => {
  const { current: member } = useService(MemberService)
  const { name, state, isConnected } = device
  return (
    <Box role="group" aria-label={name} tabIndex={-1} data-testid="deviceCard" state={state} onClick={onClick}>
      <Frame state={state}>
        <Identity isPulsing={state === Status.Connecting}>
          <TopRow>
            {deviceTypeLabel(device) ? <SensorTypeIcon sensor={device.sensorType} /> : <Logo variant="badge" size={16} />}
            <Type tag="span" level="small" data-testid="deviceType">
              <DeviceTypeLine device={device} />
            </Type>
            <BatteryLevel device={device} size={16} />
            <TransportIcon device={device} size={16} />
          </TopRow>
          <Heading level={6} tag="h2">
            <LineClamp lines={2}>{name}</LineClamp>
          </Heading>
        </Identity>
        {calibrate ? <CalibrationPanel device={device} /> : <DevicePairButton device={device} member={member} pairButtonClick={onClick} />}
      </Frame>
      {/* Invisible button that opens the device's settings by keyboard. Its click event bubbles up to the card. */}
      {isConnected && !calibrate && <OpenButton type="button" aria-label={translate(messages.settingsOf, { name })} />}
    </Box>
  )
})

interface DevicePairButtonProps {
  device: DeviceViewModel
  /** The member whose units are used. */
  member: { isMetric: boolean } | null
  pairButtonClick: () => void
}

const statusTexts: Record<Status, string | undefined> = {
  [Status.Connecting]: messages.pairingDevice,
  [Status.Connected]: messages.devicePaired,
  [Status.Interrupted]: messages.pairingDevice,
  [Status.Disconnecting]: messages.disconnecting,
  [Status.Disconnected]: undefined,
}

/** Button that pairs a device or cancels pairing. Once the device is connected, its measured values are shown instead. */
export const DevicePairButton = observer(({ device, member, pairButtonClick }: DevicePairButtonProps) => {
  const connector = useService(DeviceConnector)
  const bus = useService(MessageBus)
  const { state, isConnected, stateShowsUserIntentToConnect: isWanted } = device
  const text = statusTexts[state]
  const click = (event: MouseEvent<HTMLElement>) => {
    event.stopPropagation()
    // The button disappears after the click, so the card gets the focus. Otherwise the next Tab would start at the top of the page.
    event.currentTarget.closest<HTMLElement>('[tabindex]')?.focus()
    if (isWanted) return void connector.userWantsDeviceDisconnected(device)
    pairButtonClick()
    void bus.publish(trackedAction('PairDeviceClicked'))
  }
  return (
    <div>
      <StatusLine
        tag="div"
        role="status"
        level="small"
        weight="semibold"
        color={connectedColor(currentTheme().mode)}
        isOnButton={!isConnected}
      >
        {text && translate(text)}
      </StatusLine>
      {isConnected ? (
        <LiveSensorValues device={device} size="small" member={member} />
      ) : (
        <Buttons>
          {text && (
            <TallButton variant="secondary" disabled>
              {translate(text)}
            </TallButton>
          )}
          {state !== Status.Disconnecting && (
            <TallButton variant="secondary" aria-description={device.name} onClick={click}>
              {translate(isWanted ? messages.cancel : messages.pairDevice)}
            </TallButton>
          )}
        </Buttons>
      )}
    </div>
  )
})

const Box = kitElement('div')<{ state: Status }>(
  { position: 'relative', boxSizing: 'border-box', width: 300, height: 192, borderRadius: 2, cursor: 'pointer' },
  ({ state }) => state === Status.Connecting && { outline: `1px solid ${colorPalette.green}`, outlineOffset: -1 },
  focusVisibleRing,
)

/** Covers the whole card. */
const OpenButton = kitElement(UnstyledButton)(
  { position: 'absolute', inset: 0, borderRadius: 2, background: 'transparent', pointerEvents: 'none' },
  focusVisibleRing,
)

const Frame = styled(Card, { shouldForwardProp: (name) => name !== 'state' })<{ state: Status }>(({ state }) => ({
  display: 'flex',
  flexDirection: 'column',
  justifyContent: 'space-between',
  height: '100%',
  padding: 19,
  borderColor: state === Status.Connected ? colorPalette.green : 'transparent',
  transition: 'border-color 200ms',
  ':is(:hover, :focus-within) > &': state === Status.Connected && { borderColor: colorPalette.greenHover },
}))

const pulse = keyframes({ '0%, 100%': { opacity: 0.8 }, '50%': { opacity: 0.2 } })

/** The device's name and type. They pulse while the device connects, but the button below doesn't, so that it's easy to press. */
const Identity = kitElement('div')<{ isPulsing: boolean }>(
  ({ isPulsing }) => isPulsing && { animation: `${pulse} 1200ms ease-in-out infinite` },
)

const TopRow = kitElement('div')({ display: 'flex', alignItems: 'center', gap: 8, height: 22, marginBottom: 4 })

const Type = styled(Paragraph)({ display: 'flex', flex: 1, minWidth: 0 })

/** Says whether the device is connected. If the button below says the same, the line is only for screen readers. */
const StatusLine = styled(Paragraph, { shouldForwardProp: (name) => name !== 'isOnButton' })<{ isOnButton: boolean }>(
  ({ isOnButton }) => isOnButton && visuallyHidden,
)

const Buttons = kitElement('div')({ display: 'flex', gap: 8 })

/** Button high enough for wet fingers. */
const TallButton = styled(Button)({ minHeight: 44, flexShrink: 1, paddingInline: 12 })
