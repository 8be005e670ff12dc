/*
 * Draws the side panel in which a rider sees and changes the settings of one device. The panel,
 * its summary and its footer all work on the same view model, and as observers they render again
 * when observable state they read changes. The panel decides from the device's abilities and the
 * connected sensors which sections appear between the fixed heading and footer. The footer opens
 * the name editor and starts the forgetting of the device.
 */
import { observer } from 'mobx-react-lite'
import { use, useEffect } from 'react'
import { MessageBus } from '../../../core/bus/message-bus'
import { trackedAction } from '../../../core/tracked-action'
import { DeviceConnector } from '../../../devices/model/device-connector'
import type { DeviceViewModel } from '../../../devices/model/device-view-model'
import { RideSensorData } from '../../../devices/model/ride-sensor-data'
import { TrainerModeConfigurationSession } from '../../../devices/model/trainer-modes/trainer-mode-configuration-session'
import { translate } from '../../../members/locale/catalog'
import { MemberService } from '../../../members/member-service'
import { Button } from '../../kit/buttons'
import { Toggle } from '../../kit/fields/toggle'
import { sensorTypeIcons } from '../../kit/icons/device-icons'
import { EditIcon, InformationIcon } from '../../kit/icons/icons'
import { kitElement } from '../../kit/kit-element'
import { ScrollBox } from '../../kit/scroll-box'
import { LiveSensorValues } from '../../kit/sensors/live-sensor-values'
import { SidePanelHeading } from '../../kit/side-panel/panel-heading'
import { SidePanelFooter } from '../../kit/side-panel/panel-parts'
import { SidePanelLink } from '../../kit/side-panel/side-panel-link'
import { Heading, HorizontalRule, LineClamp, Paragraph } from '../../kit/text'
import { currentTheme } from '../../kit/theme/theme'
import { ScreenServicesContext } from '../../kit/window-frame/screen-services'
import { useService } from '../../shell/use-view-model'
import { CalibrationSection } from './calibration/section'
import { useCloseWithDevice } from './close-with-device'
import { BatteryLevel, connectedColor, DeviceTypeLine, TransportIcon } from './device-signs'
import { DeviceBestPracticesPanel } from './help/best-practices'
import { messages } from './messages'
import { DeviceNameEditor } from './name-editor'
import { PowerMatchSection } from './power-match'
import { TrainerModeSection } from './trainer-mode'

/** All settings of a paired device. Shown in a large side panel. */
export const DeviceSettingsPanel = observer(({ device }: { device: DeviceViewModel }) => {
  const { trackPageView } = use(ScreenServicesContext)
  const { current: member } = useService(MemberService)
  // Read during render, inside the observer, so that MobX can track it and the power match section
  // can come and go with the power meter.
  const { hasPowerMeterConnected } = useService(RideSensorData)
  const trainerModes = useService(TrainerModeConfigurationSession)
  // Some trainers only measure power and can't be controlled. They have no settings for a mode.
  const configuration = device.supportedTrainerModes.length > 0 ? trainerModes.getUserConfiguration(device) : null
  // Runs after the panel has appeared and again only if `trackPageView` itself changes. Renders
  // caused by new device data therefore don't count as further page views.
  useEffect(() => trackPageView('device_settings'), [trackPageView])
  useCloseWithDevice(device)
  // Describes this very panel, with its device and size, so that the help and calibration can lead
  // back to it. `as const` keeps `large` a literal type instead of a plain string.
  const here = { component: DeviceSettingsPanel, props: { device }, config: { size: 'large' } } as const
  // Power match needs three things: a mode configuration, a `powerMatch` that isn't null, and a
  // connected power meter. A trainer without modes has a null configuration and so shows neither
  // section, even with power match set. The comparison with null matters, as a plain truth test
  // would also hide the section for an enum value of 0.
  return (
    <>
      <SidePanelHeading headline={translate(messages.deviceSettings)} icon={sensorTypeIcons[device.sensorType]}>
        <SidePanelLink
          asButton
          component={DeviceBestPracticesPanel}
          props={{ device, back: here }}
          config={here.config}
          ariaLabel={translate(messages.bestPractices)}
          style={{ width: 'fit-content', marginInlineStart: 'auto', padding: 14 }}
        >
          <InformationIcon size={16} />
        </SidePanelLink>
      </SidePanelHeading>
      <Middle>
        <ScrollBox level="secondary">
          <Body>
            <DeviceSummary device={device} />
            <LiveSensorValues device={device} member={member} />
            <HorizontalRule />
            <CalibrationSection device={device} back={here} />
            {configuration && <TrainerModeSection device={device} configuration={configuration} />}
            {configuration && device.powerMatch !== null && hasPowerMeterConnected && <PowerMatchSection device={device} />}
            {device.supportsUseCadenceOnly && <CadenceOnly device={device} />}
          </Body>
        </ScrollBox>
      </Middle>
      <Footer device={device} />
    </>
  )
})

/** Shows the device's type, name and connection. */
export const DeviceSummary = observer(({ device }: { device: DeviceViewModel }) => {
  // The connection decides where the transport icon stands: before the device type while there is
  // no connection, and after it, next to the coloured word for paired, once there is one.
  const { name, isConnected } = device
  return (
    <div>
      <Heading level={4} tag="h3">
        <LineClamp lines={2}>{name}</LineClamp>
      </Heading>
      <Line>
        {!isConnected && <TransportIcon device={device} size={14} />}
        <Paragraph tag="span" level="small" data-testid="deviceType">
          <DeviceTypeLine device={device} />
        </Paragraph>
        {isConnected && (
          <>
            <TransportIcon device={device} size={14} />
            <Paragraph tag="span" level="small" weight="semibold" color={connectedColor(currentTheme().mode)}>
              {translate(messages.paired)}
            </Paragraph>
          </>
        )}
        <BatteryLevel device={device} size={20} />
      </Line>
    </div>
  )
})

/** Option for power meters to report only their cadence, for when another device measures power better. */
const CadenceOnly = observer(({ device }: { device: DeviceViewModel }) => {
  // The toggle reports only that it was pressed, so the new value is worked out as the opposite of
  // the one rendered.
  const { useCadenceOnly: isOn } = device
  // The row is a label tied to the toggle by its id, so a press on the text switches it as well.
  // The id is fixed, so only one such row may be on the page at a time.
  return (
    <SwitchRow htmlFor="cadence-only">
      <Paragraph tag="span">{translate(messages.useCadenceOnly)}</Paragraph>
      <Toggle
        id="cadence-only"
        data-testid={`useCadenceOnlyToggle${isOn ? 'Checked' : 'UnChecked'}`}
        isChecked={isOn}
        onChange={() => device.useCadenceOnlyChanged(!isOn)}
      />
    </SwitchRow>
  )
})

/**
 * Stays below the scrolling part, with the edit button at the start and the forget button at the
 * end. The automatic margin on the link takes up the free space between them.
 */
const Footer = observer(({ device }: { device: DeviceViewModel }) => {
  const { trackClick } = use(ScreenServicesContext)
  const connector = useService(DeviceConnector)
  const bus = useService(MessageBus)
  // Reports the click and publishes the action before it asks for the disconnection. Neither
  // promise is awaited, so the handler returns at once, and it doesn't close the panel itself.
  const forget = () => {
    trackClick('forget_device')
    void bus.publish(trackedAction('ForgetDeviceClicked'))
    void connector.userWantsDeviceDisconnected(device)
  }
  return (
    <SidePanelFooter>
      <SidePanelLink
        automationId="editDeviceButton"
        component={DeviceNameEditor}
        props={{ device }}
        config={{ slideOutSide: 'left', size: 'medium' }}
        toggleable
        onClick={() => trackClick('edit')}
        style={{ marginInlineEnd: 'auto' }}
      >
        <Button variant="secondary" level="large" isSquare aria-label={translate(messages.edit)}>
          <EditIcon />
        </Button>
      </SidePanelLink>
      <Button variant="secondary" onClick={forget} style={{ minHeight: 44 }}>
        {translate(messages.forgetDevice)}
      </Button>
    </SidePanelFooter>
  )
})

/**
 * A flex item doesn't normally shrink below the height of its content. With `minHeight: 0` it can,
 * so long settings scroll inside the box instead of pushing the footer out of the panel.
 */
const Middle = kitElement('div')({ flex: 1, minHeight: 0 })

/**
 * The space comes from `gap`, which applies only between rendered children, so a section that is
 * left out leaves no hole.
 */
const Body = kitElement('div')({ display: 'flex', flexDirection: 'column', gap: 20, padding: 20 })

const SwitchRow = kitElement('label')({ display: 'flex', alignItems: 'center', justifyContent: 'space-between', minHeight: 44 })

/**
 * Signs that don't fit beside each other wrap to the next line. The minimum height keeps the row
 * from becoming lower when few signs are shown.
 */
const Line = kitElement('div')({ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: 8, minHeight: 22, marginTop: 4 })
