import type { SensorType, TrainerMode } from '../../../enums/devices'
import type { TrainerModeCommand } from '../../protocols/trainer-modes'
import type { NetworkType } from '../../states'

/** A device as the embedded device service describes it when it has found the device. */
export interface ServiceDeviceRecord {
  readonly Id: string
  readonly Name: string
  readonly FriendlyId?: string
  readonly NetworkType: NetworkType
  /** The device's transport, as a `DeviceTransport`. */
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
  /** How many seconds before an interval of the workout begins the trainer must receive the interval's target. */
  readonly TrainerTimeOffset?: number
  readonly RequiresRiderWeight: boolean
  readonly RequiresWheelCircumference: boolean
  readonly AntProductIdentificationTimeoutInSeconds: number
  readonly BluetoothAdvertisingName?: string
  readonly DeviceType?: unknown
}

/** What is called when the embedded device service sends messages about a device that it has found. */
export interface ServiceDevice {
  networkTypeChanged(networkType: NetworkType, actualNetworkType: number): void
  infoChanged(isCalibrationSupported: boolean, defaultTestMode: TrainerModeCommand): void
  /** Called with the device's battery level from 0 to 1. */
  batteryLevelChanged(level: number): void
  /** Sets the signal strength in dBm. */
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

/** For each type of message about a device: the method of `ServiceDevice` to call, and the message's fields to pass to it. */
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
