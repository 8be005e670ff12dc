import { observer } from 'mobx-react-lite'
import { use, useEffect, useState } from 'react'
import type { DeviceViewModel } from '../../../../devices/model/device-view-model'
import { DeviceDetailService, deviceDetailKey } from '../../../../domain/devices/details'
import { translate } from '../../../../members/locale/catalog'
import type { PanelContent } from '../../../kit/side-panel/navigation-store'
import { ScreenServicesContext } from '../../../kit/window-frame/screen-services'
import { useService } from '../../../shell/use-view-model'
import { DeviceHelpText } from './help-text'
import { messages } from './messages'

interface DeviceBestPracticesPanelProps {
  device: DeviceViewModel
  back?: PanelContent
}

/** Tips on how to get good readings from a paired device. Shown in a large side panel. */
export const DeviceBestPracticesPanel = observer(({ device, back }: DeviceBestPracticesPanelProps) => (
  <DeviceHelpText
    sensorType={device.sensorType}
    name={device.name}
    subject={translate(messages.bestPractices)}
    textId={useBestPractices(device)}
    back={back}
  />
))

/**
 * Looks up the id of the help text for this model, or for this type of device if the model is unknown. Undefined until the device has
 * reported enough.
 */
function useBestPractices(device: DeviceViewModel): number | null | undefined {
  const details = useService(DeviceDetailService)
  const { logger } = use(ScreenServicesContext)
  const [found, setFound] = useState<{ device: DeviceViewModel; textId: number | null }>()
  useEffect(
    () =>
      details.getDeviceDetails(device, (detail) => {
        if (!detail) logger('DeviceDetailQuery').logWithIndexing(`No DeviceDetail found for device ${deviceDetailKey(device)}`)
        setFound({ device, textId: detail?.bestPracticesId ?? null })
      }),
    [details, device, logger],
  )
  return found?.device === device ? found?.textId : undefined
}
