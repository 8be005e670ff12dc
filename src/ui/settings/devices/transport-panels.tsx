import { observer } from 'mobx-react-lite'
import { type ComponentType, use, useEffect } from 'react'
import { config } from '../../../core/config'
import { DeviceDiscoveryModel } from '../../../devices/model/device-discovery-model'
import { translate } from '../../../members/locale/catalog'
import { Button } from '../../kit/buttons'
import { InlineNotification } from '../../kit/feedback/inline-notification'
import type { IconProps } from '../../kit/icons/icon'
import { AntIcon, BluetoothIcon, ExternalLinkIcon } from '../../kit/icons/icons'
import { kitElement } from '../../kit/kit-element'
import { openExternalUrl } from '../../kit/links'
import { SidePanelHeading } from '../../kit/side-panel/panel-heading'
import { Heading, Paragraph } from '../../kit/text'
import { ScreenServicesContext } from '../../kit/window-frame/screen-services'
import { useService } from '../../shell/use-view-model'
import { messages } from './messages'

/** Side panel that explains what the computer needs to find devices by Bluetooth. */
export const BluetoothPanel = observer(() => (
  <TransportPanel
    counted="bluetooth"
    icon={BluetoothIcon}
    headline={messages.bluetooth}
    connected={useService(DeviceDiscoveryModel).bluetoothAvailable && messages.bluetoothConnected}
    title={messages.connectingBluetooth}
    text={messages.bluetoothText}
    helpUrl={config.bluetoothHelpUrl}
  />
))

/** Side panel that explains what the computer needs to find devices by ANT+. */
export const AntPlusPanel = observer(() => (
  <TransportPanel
    counted="ant"
    icon={AntIcon}
    headline={messages.ant}
    connected={useService(DeviceDiscoveryModel).antAvailable && messages.antConnected}
    title={messages.connectingAnt}
    text={messages.antText}
    helpUrl={config.antDeviceHelpUrl}
  />
))

interface TransportPanelProps {
  /** Name of this panel in the usage statistics, which count how often it's opened. */
  counted: string
  icon: ComponentType<IconProps>
  headline: string
  connected: string | false
  title: string
  text: string
  helpUrl: string
}

const TransportPanel = observer(({ counted, icon, headline, connected, title, text, helpUrl }: TransportPanelProps) => {
  const { trackPageView, trackClick } = use(ScreenServicesContext)
  useEffect(() => trackPageView(counted), [trackPageView, counted])
  const learnMore = () => {
    trackClick('learn_more')
    openExternalUrl(helpUrl)
  }
  return (
    <>
      <SidePanelHeading icon={icon} headline={translate(headline)} />
      <Body>
        {connected && <InlineNotification type="success" size="stretch" text={translate(connected)} />}
        <Heading level={5} tag="h3">
          {translate(title)}
        </Heading>
        <Paragraph>{translate(text)}</Paragraph>
        <Button variant="secondary" onClick={learnMore} style={{ minHeight: 44 }}>
          {translate(messages.learnMore)}
          <ExternalLinkIcon />
        </Button>
      </Body>
    </>
  )
})

const Body = kitElement('div')({
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'flex-start',
  gap: 16,
  padding: 20,
  overflow: 'auto',
})
