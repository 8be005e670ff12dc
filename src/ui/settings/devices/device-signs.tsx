import { observer } from 'mobx-react-lite'
import type { DeviceViewModel } from '../../../devices/model/device-view-model'
import { SensorType } from '../../../enums/devices'
import { translate } from '../../../members/locale/catalog'
import { BatteryLevelIcon } from '../../kit/icons/battery-icons'
import { AntIcon, BluetoothIcon } from '../../kit/icons/icons'
import { kitElement } from '../../kit/kit-element'
import { oneLine, Paragraph } from '../../kit/text'
import { currentTheme } from '../../kit/theme/theme'
import { pickForMode, type ThemeMode } from '../../kit/tokens'
import { messages } from './messages'

const typeLabels: Partial<Record<SensorType, string>> = {
  [SensorType.HeartRate]: messages.heartRateMonitor,
  [SensorType.Trainer]: messages.smartTrainer,
  [SensorType.Power]: messages.powerMeter,
  [SensorType.Speed]: messages.speedSensor,
  [SensorType.Cadence]: messages.cadenceSensor,
  [SensorType.SpeedCadence]: messages.speedCadenceSensor,
}

/** Returns the name of the device's type, such as "Power Meter". Undefined until the device has reported its type. */
export function deviceTypeLabel({ isController, sensorType }: Pick<DeviceViewModel, 'isController' | 'sensorType'>): string | undefined {
  const label = isController ? messages.controller : typeLabels[sensorType]
  return label && translate(label)
}

/** Shows a device's type and number. The number is never truncated, as riders tell two devices of one type apart by it. */
export const DeviceTypeLine = observer(({ device }: { device: DeviceViewModel }) => (
  <>
    <Label>{deviceTypeLabel(device)}</Label>
    {device.friendlyId && <Id> #{device.friendlyId}</Id>}
  </>
))

const Label = kitElement('span')(oneLine)

const Id = kitElement('span')({ whiteSpace: 'pre' })

/** Green for the icons of connected devices, and of Bluetooth and ANT+ while they are available. */
export const connectedColor = (mode?: ThemeMode) => pickForMode({ light: 'green1', dark: 'green4' } as const, mode)

/** Icon for Bluetooth or ANT+, green while the device is connected. */
export const TransportIcon = observer(({ device, size }: { device: DeviceViewModel; size: number }) => {
  const { mode } = currentTheme()
  const Sign = device.isAnt ? AntIcon : BluetoothIcon
  return <Sign title={device.isAnt ? 'ANT+' : 'Bluetooth'} size={size} color={device.isConnected ? connectedColor(mode) : 'grey9'} />
})

/** Icon for the battery of a connected device. Below 26 %, its colour warns. Hidden if the device doesn't report its battery. */
export const BatteryLevel = observer(({ device, size }: { device: DeviceViewModel; size: number }) => {
  const { batteryLevel, isConnected } = device
  const { mode } = currentTheme()
  if (!isConnected || !batteryLevel) return null
  return (
    <>
      <Paragraph
        tag="span"
        level="small"
        color={batteryLevel < 0.26 ? pickForMode({ light: 'red2', dark: 'yellow2' } as const, mode) : undefined}
      >
        {(batteryLevel * 100).toFixed(0)}%
      </Paragraph>
      <BatteryLevelIcon percent={batteryLevel} size={size} />
    </>
  )
})
