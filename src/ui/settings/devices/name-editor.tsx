import { observer } from 'mobx-react-lite'
import { type FormEvent, use, useEffect, useState } from 'react'
import { DeviceFriendlyNames } from '../../../devices/model/device-friendly-names'
import type { DeviceViewModel } from '../../../devices/model/device-view-model'
import { translate } from '../../../members/locale/catalog'
import { Button } from '../../kit/buttons'
import { TextInput } from '../../kit/fields/text-input'
import { kitElement } from '../../kit/kit-element'
import { SidePanelHeading } from '../../kit/side-panel/panel-heading'
import { SidePanelFooter } from '../../kit/side-panel/panel-parts'
import { useSidePanelService } from '../../kit/side-panel/side-panel-context'
import { ScreenServicesContext } from '../../kit/window-frame/screen-services'
import { useService } from '../../shell/use-view-model'
import { messages } from './messages'

/** Form that renames a device. Shown in a second panel beside the side panel. */
export const DeviceNameEditor = observer(({ device }: { device: DeviceViewModel }) => {
  const { trackPageView, trackClick } = use(ScreenServicesContext)
  const names = useService(DeviceFriendlyNames)
  const { closeSlideOut } = useSidePanelService()
  const [name, setName] = useState(device.name)
  useEffect(() => trackPageView('edit_device'), [trackPageView])
  const save = async (event: FormEvent) => {
    event.preventDefault()
    trackClick('save_change')
    await names.setUserSpecifiedDeviceName(device, name)
    closeSlideOut()
  }
  return (
    <Form onSubmit={save}>
      <SidePanelHeading headline={translate(messages.deviceName)} collapse />
      <Body>
        <TextInput
          id="device-name"
          data-testid="deviceNameInput"
          label={translate(messages.deviceName)}
          value={name}
          onChange={({ target }) => setName(target.value)}
        />
      </Body>
      <SidePanelFooter>
        <Button variant="secondary" type="submit" style={{ minHeight: 44 }}>
          {translate(messages.saveChange)}
        </Button>
      </SidePanelFooter>
    </Form>
  )
})

const Form = kitElement('form')({ display: 'flex', flex: 1, flexDirection: 'column', minHeight: 0 })

const Body = kitElement('div')({ flex: 1, padding: 20, overflow: 'auto' })
