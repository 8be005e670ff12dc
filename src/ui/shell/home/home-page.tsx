import { DateTime } from 'luxon'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { OnlineService } from '../../../api/online'
import { MessageBus } from '../../../core/bus/message-bus'
import { MessageType } from '../../../core/bus/message-type'
import { getContainer } from '../../../core/services'
import { DeviceConnector } from '../../../devices/model/device-connector'
import { DeviceDiscoveryModel } from '../../../devices/model/device-discovery-model'
import type { DeviceViewModel } from '../../../devices/model/device-view-model'
import { DeviceConnectionStatus } from '../../../devices/states'
import { translate } from '../../../members/locale/catalog'
import { MemberService } from '../../../members/member-service'
import { Button } from '../../kit/buttons'
import { InlineNotification } from '../../kit/feedback/inline-notification'
import { kitElement } from '../../kit/kit-element'
import { Heading, Paragraph } from '../../kit/text'
import { Card } from '../../kit/window-frame/card'
import { messages } from './messages'

/** Where a member arrives after the sign-in. */
export const HomePage = observer(() => {
  const services = getContainer()
  const messageBus = services.get(MessageBus)
  const { current, today } = services.get(MemberService)
  const [path, setPath] = useState<string>()
  useEffect(() => {
    const end = messageBus.subscribe(MessageType.AppLoadFromLink, (link) => setPath(link.path))
    // The login window gives way.
    void messageBus.publish({ type: MessageType.FirstRender })
    return end
  }, [messageBus])
  return (
    <>
      {!services.get(OnlineService).isOnline && <InlineNotification type="banner" position="top" text={translate(messages.offline)} />}
      <Middle tag="main">
        <Card>
          <Column>
            <Heading level={3} tag="h1">
              {current?.firstName} {current?.lastName}
            </Heading>
            <Paragraph>{today?.toLocaleString(DateTime.DATE_HUGE)}</Paragraph>
            <Paragraph>{translate(messages.ftp, { ftp: current?.ftp })}</Paragraph>
            {services.get(DeviceDiscoveryModel).discoveredDevices.map((device) => (
              <DeviceLine key={device.id} device={device} />
            ))}
            {path !== undefined && <Paragraph>{translate(messages.openedByLink, { path })}</Paragraph>}
            <Button level="large" stretch="fullWidth" onClick={() => messageBus.publish({ type: MessageType.RequestLogout })}>
              {translate(messages.logOut)}
            </Button>
          </Column>
        </Card>
      </Middle>
    </>
  )
})

/** It changes with every reading. */
const DeviceLine = observer(({ device }: { device: DeviceViewModel }) => (
  <Button level="small" stretch="fullWidth" onClick={() => getContainer().get(DeviceConnector).userWantsDeviceConnected(device)}>
    {device.name}: {DeviceConnectionStatus[device.state]}
    {device.power !== null && `, ${device.power} W`}
  </Button>
))

const Middle = kitElement('div')({ flex: 1, display: 'grid', placeItems: 'center' })
const Column = kitElement('div')({ width: 320, padding: 32, display: 'grid', gap: 16 })
