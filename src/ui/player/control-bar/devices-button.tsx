import { observer } from 'mobx-react-lite'
import { use } from 'react'
import { MessageBus } from '../../../core/bus/message-bus'
import { trackedAction } from '../../../core/tracked-action'
import { DeviceDiscoveryModel } from '../../../devices/model/device-discovery-model'
import { translate } from '../../../members/locale/catalog'
import { Button } from '../../kit/buttons'
import { BatteryLevelIcon } from '../../kit/icons/battery-icons'
import { DeviceIcon } from '../../kit/icons/icons'
import { kitElement } from '../../kit/kit-element'
import { colorPalette } from '../../kit/tokens'
import { ScreenServicesContext } from '../../kit/window-frame/screen-services'
import { useService } from '../../shell/use-view-model'
import { messages } from '../messages'
import { NoPowerCard } from '../no-power-card'
import { useWorkoutPlayer } from '../provider'
import { BarButton } from './bar-parts'

/** Battery level below which the button warns, as the battery may not last for the ride. */
const lowBattery = 0.26

/** Button that opens the devices page. It shows how many devices are connected, and the level of the weakest battery. */
export const DevicesButton = observer(() => {
  const { trackClick, trackPageView } = use(ScreenServicesContext)
  const { controller } = useWorkoutPlayer()
  const messageBus = useService(MessageBus)
  const devices = useService(DeviceDiscoveryModel)
  const { numberOfConnectedDevices: count, lowestBatteryLevelOfConnectedDevices: battery } = devices
  const open = () => {
    trackClick(count > 0 ? `${count}_paired` : 'no_devices_found')
    trackPageView('devices')
    void messageBus.publish(trackedAction('RideDevicesTapped'))
    controller.navigateToDevices()
  }
  const { isOpen, component: Sheet = null, props } = controller.bottomSheetService
  const Content = Sheet ?? NoPowerCard
  const text = count > 0 ? translate(messages.paired, { count }) : translate(messages.noDevices)
  return (
    <Place>
      {count > 0 ? (
        <Paired isLow={battery < lowBattery} aria-label={text} onClick={open}>
          <BatteryLevelIcon percent={battery} color="green2" size={16} />
          {text}
        </Paired>
      ) : (
        <Missing onClick={open}>
          <DeviceIcon size={16} />
          {text}
        </Missing>
      )}
      {isOpen && <Content {...(props as any)} />}
    </Place>
  )
})

const Place = kitElement('div')({ position: 'relative', display: 'flex', alignSelf: 'stretch' })

/**
 * Button shown to riders without devices. Its text fits even into narrow windows, because the control bar has no list of trainer modes
 * then.
 */
const Missing = kitElement(Button)({ alignSelf: 'stretch', height: 'auto', borderRadius: 0 })

const Paired = kitElement(BarButton)<{ isLow: boolean }>(({ isLow }) => ({
  '&&': {
    border: `1px solid ${colorPalette[isLow ? 'yellow2' : 'green2']}`,
    color: colorPalette[isLow ? 'yellow2' : 'green3'],
  },
  '&&:hover': { borderColor: colorPalette[isLow ? 'yellow3' : 'green3'], color: colorPalette[isLow ? 'yellow3' : 'green3'] },
}))
