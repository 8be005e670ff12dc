import { AntDeviceType } from '../../../domain/devices/identity'
import { SensorType } from '../../../enums/devices'

interface DeviceTypeDefinition {
  readonly sensorType: SensorType
  /** Time between two messages of the device, in units of 1/32768 s. */
  readonly period: number
  /** How the device's data pages are numbered, see `AntPageToggleReader`. */
  readonly pages: 'raw' | 'toggleMasked' | 'noPage'
}

const definitions: Partial<Record<number, DeviceTypeDefinition>> = {
  [AntDeviceType.BicycleCadence_0x7A]: { sensorType: SensorType.Cadence, period: 8102, pages: 'toggleMasked' },
  [AntDeviceType.BicyclePower_0x0B]: { sensorType: SensorType.Power, period: 8182, pages: 'raw' },
  [AntDeviceType.BicycleSpeedAndCadence_0x79]: { sensorType: SensorType.SpeedCadence, period: 8086, pages: 'noPage' },
  [AntDeviceType.BicycleSpeed_0x7B]: { sensorType: SensorType.Speed, period: 8118, pages: 'toggleMasked' },
  [AntDeviceType.FitnessEquipment_0x11]: { sensorType: SensorType.Trainer, period: 8192, pages: 'raw' },
  [AntDeviceType.HeartRate_0x78]: { sensorType: SensorType.HeartRate, period: 8070, pages: 'toggleMasked' },
}

export const antDeviceTypeToSensorType = (deviceType: number): SensorType => definitions[deviceType]?.sensorType ?? SensorType.None

export const antPageFormatOf = (deviceType: number): DeviceTypeDefinition['pages'] => definitions[deviceType]?.pages ?? 'raw'

export function antChannelPeriodForDeviceType(deviceType: number): number {
  const definition = definitions[deviceType]
  if (!definition) throw new Error(`Device type is not supported: ${deviceType} (hex ${deviceType.toString(16)})`)
  return definition.period
}
