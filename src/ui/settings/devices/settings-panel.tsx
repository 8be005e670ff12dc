import { reaction } from 'mobx'
import { observer } from 'mobx-react-lite'
import { use, useEffect } from 'react'
import { MessageBus } from '../../../core/bus/message-bus'
import { trackedAction } from '../../../core/tracked-action'
import { DeviceConnector } from '../../../devices/model/device-connector'
import type { DeviceViewModel } from '../../../devices/model/device-view-model'
import { translate } from '../../../members/locale/catalog'
import { MemberService } from '../../../members/member-service'
import { Button } from '../../kit/buttons'
import { sensorTypeIcons } from '../../kit/icons/device-icons'
import { kitElement } from '../../kit/kit-element'
import { LiveSensorValues } from '../../kit/sensors/live-sensor-values'
import { SidePanelHeading } from '../../kit/side-panel/panel-heading'
import { SidePanelFooter } from '../../kit/side-panel/panel-parts'
import { useSidePanelService } from '../../kit/side-panel/side-panel-context'
import { Heading, LineClamp, Paragraph } from '../../kit/text'
import { ScreenServicesContext } from '../../kit/window-frame/screen-services'
import { useService } from '../../shell/use-view-model'
import { BatteryLevel, deviceTypeLine, TransportIcon } from './device-signs'
import { messages } from './messages'

/** All that a rider can set on a paired device. For a large side panel. */
export const DeviceSettingsPanel = observer(({ device }: { device: DeviceViewModel }) => {
  const { trackPageView } = use(ScreenServicesContext)
  const { closeSidePanel } = useSidePanelService()
  const { current: member } = useService(MemberService)
  useEffect(() => trackPageView('device_settings'), [trackPageView])
  useEffect(
    () =>
      reaction(
        () => device.stateShowsUserIntentToConnect,
        (isWanted) => !isWanted && closeSidePanel(),
      ),
    [device, closeSidePanel],
  )
  return (
    <>
      <SidePanelHeading headline={translate(messages.deviceSettings)} icon={sensorTypeIcons[device.sensorType]} />
      <Body>
        <DeviceSummary device={device} />
        <LiveSensorValues device={device} member={member} />
      </Body>
      <Footer device={device} />
    </>
  )
})

/** Which device it is, and how it's connected. */
export const DeviceSummary = observer(({ device }: { device: DeviceViewModel }) => {
  const { name, isAnt, isConnected } = device
  return (
    <div>
      <Heading level={4} tag="h3">
        <LineClamp lines={2}>{name}</LineClamp>
      </Heading>
      <Line>
        {!isConnected && <TransportIcon isAnt={isAnt} size={14} />}
        <Paragraph tag="span" level="small" data-testid="deviceType">
          {deviceTypeLine(device)}
        </Paragraph>
        {isConnected && (
          <>
            <TransportIcon isAnt={isAnt} size={14} color="green4" />
            <Paragraph tag="span" level="small" weight="semibold" color="green4">
              Paired
            </Paragraph>
          </>
        )}
        <BatteryLevel device={device} size={20} />
      </Line>
    </div>
  )
})

const Footer = observer(({ device }: { device: DeviceViewModel }) => {
  const { trackClick } = use(ScreenServicesContext)
  const connector = useService(DeviceConnector)
  const bus = useService(MessageBus)
  const forget = () => {
    trackClick('forget_device')
    void bus.publish(trackedAction('ForgetDeviceClicked'))
    void connector.userWantsDeviceDisconnected(device)
  }
  return (
    <SidePanelFooter>
      <Button variant="secondary" onClick={forget} style={{ minHeight: 44 }}>
        {translate(messages.forgetDevice)}
      </Button>
    </SidePanelFooter>
  )
})

const Body = kitElement('div')({ display: 'flex', flex: 1, flexDirection: 'column', gap: 20, padding: 20, overflow: 'auto' })

const Line = kitElement('div')({ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: 8, minHeight: 22, marginTop: 4 })
