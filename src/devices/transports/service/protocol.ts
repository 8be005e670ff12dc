import type { SensorType, TrainerMode } from '../../../enums/devices'
import type { TrainerModeCommand } from '../../protocols/trainer-modes'
import type { NetworkType } from '../../states'

/** A device as the embedded device service announces it. */
export interface ServiceDeviceRecord {
  readonly Id: string
  readonly Name: string
  readonly FriendlyId?: string
  readonly NetworkType: NetworkType
  /** The road that carries it, by the service's own numbers. */
  readonly ActualNetworkType: number
  readonly SensorType: SensorType
  readonly State: number
  readonly PowerSupported: boolean
  readonly SpeedSupported: boolean
  readonly CadenceSupported: boolean
  readonly HeartRateSupported: boolean
  readonly IsTrainerDevice: boolean
  readonly ZeroCalibrationSupported: boolean
  readonly SpindownCalibrationSupported: boolean
  readonly AutoCalibrationSupported?: boolean
  readonly TiltSupported: boolean
  readonly OptionalCadenceOnly: boolean
  readonly OptionalHeartRateOnly: boolean
  readonly IsCalibrationSupported: boolean
  readonly SpindownCalibrationReadySpeed: number
  readonly DefaultErgPower: number
  readonly SupportedModes: readonly TrainerMode[]
  readonly DefaultTestMode: TrainerModeCommand
  /** In seconds. */
  readonly TrainerTimeOffset?: number
  readonly RequiresRiderWeight: boolean
  readonly RequiresWheelCircumference: boolean
  readonly AntProductIdentificationTimeoutInSeconds: number
  readonly BluetoothAdvertisingName?: string
  readonly DeviceType?: unknown
}

/** What the service tells of a device that it has announced. */
export interface ServiceDevice {
  networkTypeChanged(networkType: NetworkType, actualNetworkType: number): void
  infoChanged(isCalibrationSupported: boolean, defaultTestMode: TrainerModeCommand): void
  /** From 0 to 1. */
  batteryLevelChanged(level: number): void
  /** In dBm. */
  signalStrengthChanged(strength: number): void
  stateChanged(state: number): void
  powerChanged(watts: number): void
  cadenceChanged(rpm: number): void
  speedChanged(kilometresPerHour: number): void
  heartRateChanged(beats: number): void
  antManufacturerIdChanged(id: number): void
  antModelIdChanged(id: number): void
  bluetoothManufacturerNameChanged(name: string): void
  spindownCalibrationReadySpeedChanged(kilometresPerHour: number): void
  softwareVersionChanged(version: number): void
  hardwareVersionChanged(version: number): void
}

/** The messages about one device, with the fields that they bring. */
export const deviceMessages: Readonly<Record<string, readonly [change: keyof ServiceDevice, ...fields: string[]]>> = {
  Device_UserFriendlyNetworkChanged: ['networkTypeChanged', 'NetworkTypeValue', 'ActualNetworkTypeValue'],
  Device_InfoChanged: ['infoChanged', 'IsCalibrationSupported', 'DefaultTestMode'],
  Device_BatteryLevelChanged: ['batteryLevelChanged', 'Level'],
  Device_SignalStrengthChanged: ['signalStrengthChanged', 'Strength'],
  Device_StateChanged: ['stateChanged', 'State'],
  DevicePowerChanged: ['powerChanged', 'PowerValue'],
  CadenceUpdated: ['cadenceChanged', 'CadenceValue'],
  SpeedUpdated: ['speedChanged', 'SpeedValue'],
  HeartRateUpdated: ['heartRateChanged', 'HeartRateValue'],
  'AntDevice.AntManufacturerId': ['antManufacturerIdChanged', 'ManufacturerId'],
  'AntDevice.AntModelId': ['antModelIdChanged', 'ModelId'],
  'BluetoothDevice.ManufacturerName': ['bluetoothManufacturerNameChanged', 'ManufacturerName'],
  Device_SpindownCalibrationReadySpeedChanged: ['spindownCalibrationReadySpeedChanged', 'Speed'],
  Device_SoftwareVersionUpdated: ['softwareVersionChanged', 'SoftwareVersion'],
  Device_HardwareVersionUpdated: ['hardwareVersionChanged', 'HardwareVersion'],
}
