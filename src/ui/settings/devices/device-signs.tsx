import { observer } from 'mobx-react-lite'
import type { DeviceViewModel } from '../../../devices/model/device-view-model'
import { SensorType } from '../../../enums/devices'
import { translate } from '../../../members/locale/catalog'
import { BatteryLevelIcon } from '../../kit/icons/battery-icons'
import type { IconProps } from '../../kit/icons/icon'
import { AntIcon, BluetoothIcon } from '../../kit/icons/icons'
import { Paragraph } from '../../kit/text'
import { messages } from './messages'

const typeLabels: Partial<Record<SensorType, string>> = {
  [SensorType.HeartRate]: messages.heartRateMonitor,
  [SensorType.Trainer]: messages.smartTrainer,
  [SensorType.Power]: messages.powerMeter,
  [SensorType.Speed]: messages.speedSensor,
  [SensorType.Cadence]: messages.cadenceSensor,
  [SensorType.SpeedCadence]: messages.speedCadenceSensor,
}

/** Nothing for a device that hasn't told yet what it is. */
export function deviceTypeLabel({ isController, sensorType }: Pick<DeviceViewModel, 'isController' | 'sensorType'>): string | undefined {
  const label = isController ? messages.controller : typeLabels[sensorType]
  return label && translate(label)
}

/** What a device is, with the number by which riders tell two of them apart. */
export const deviceTypeLine = (device: DeviceViewModel) =>
  [deviceTypeLabel(device), device.friendlyId && `#${device.friendlyId}`].filter(Boolean).join(' ')

export const TransportIcon = ({ isAnt, ...props }: IconProps & { isAnt: boolean }) =>
  isAnt ? <AntIcon title="ANT+" {...props} /> : <BluetoothIcon title="Bluetooth" {...props} />

/** Of a connected device that tells it. Below 26 % it's time for new batteries. */
export const BatteryLevel = observer(({ device, size }: { device: DeviceViewModel; size: number }) => {
  const { batteryLevel, isConnected } = device
  if (!isConnected || !batteryLevel) return null
  return (
    <>
      <Paragraph tag="span" level="small" color={batteryLevel < 0.26 ? 'yellow2' : undefined}>
        {(batteryLevel * 100).toFixed(0)}%
      </Paragraph>
      <BatteryLevelIcon percent={batteryLevel} size={size} />
    </>
  )
})
