import { type DecodedDevice, readySpeed } from '../devices/decoded-devices'
import type { DeviceKind, Readings } from '../devices/link'

/** Numbers that stand for kinds of sensors, and for other values, in the messages between the application and this service. */
const sensorType = { cadence: 1, heartRate: 2, power: 3, speed: 4, speedCadence: 5, trainer: 6 }
const connectionStatus = { connecting: 0, connected: 1, disconnected: 4 }
const networkType = { bluetooth: 1, ant: 2 }
const transport = { bluetooth: 5, ant: 1 }
const trainerMode = { erg: 1, resistance: 2, standard: 3 }
const autoZeroNotSupported = 255
const commandResult = { success: 0 }

export interface Message {
  Type: string
  [field: string]: unknown
}

export const discovered = (device: DecodedDevice): Message => {
  const { id, name, road, kind, readings, connection } = device
  const isTrainer = kind === 'trainer'
  return {
    Type: 'Device_Discovered',
    Device: {
      Id: id,
      Name: name,
      FriendlyId: id.split(':').slice(-2).join(''),
      NetworkType: networkType[road],
      ActualNetworkType: transport[road],
      SensorType: sensorType[kind],
      State: connectionStatus[connection],
      PowerSupported: readings.power !== undefined,
      SpeedSupported: readings.speed !== undefined,
      CadenceSupported: readings.cadence !== undefined,
      HeartRateSupported: readings.heartRate !== undefined,
      IsTrainerDevice: isTrainer,
      ZeroCalibrationSupported: kind === 'power',
      SpindownCalibrationSupported: isTrainer,
      AutoCalibrationSupported: false,
      TiltSupported: isTrainer,
      OptionalCadenceOnly: kind === 'power',
      OptionalHeartRateOnly: false,
      IsCalibrationSupported: canBeCalibrated(kind),
      SpindownCalibrationReadySpeed: isTrainer ? readySpeed : 0,
      DefaultErgPower: isTrainer ? 100 : 0,
      SupportedModes: isTrainer ? Object.values(trainerMode) : [],
      DefaultTestMode: testMode,
      TrainerTimeOffset: isTrainer ? 2 : 0,
      RequiresRiderWeight: isTrainer,
      RequiresWheelCircumference: isTrainer,
      AntProductIdentificationTimeoutInSeconds: 0,
      BluetoothAdvertisingName: road === 'bluetooth' ? name : '',
      DeviceType: kind,
    },
  }
}

const canBeCalibrated = (kind: DeviceKind) => kind === 'trainer' || kind === 'power'

const testMode = { Mode: trainerMode.resistance, Scale: 0.3 }

export const lost = ({ id, road }: DecodedDevice): Message => ({
  Type: 'Device_Lost',
  Device: { Id: id, ActualNetworkType: transport[road] },
})

export const connection = ({ id, connection }: DecodedDevice): Message => ({
  Type: 'Device_StateChanged',
  Id: id,
  State: connectionStatus[connection],
})

/** Messages with the maker, model and abilities of a device, which are sent once it's connected. */
export function identity({ id: Id, road, kind }: DecodedDevice): Message[] {
  const maker: Message[] =
    road === 'ant'
      ? [
          // Manufacturer number 255 is reserved for devices in development.
          { Type: 'AntDevice.AntManufacturerId', Id, ManufacturerId: 255 },
          { Type: 'AntDevice.AntModelId', Id, ModelId: 1 },
        ]
      : [{ Type: 'BluetoothDevice.ManufacturerName', Id, ManufacturerName: 'GlimmerFenn' }]
  const isTrainer = kind === 'trainer'
  return [
    ...maker,
    { Type: 'Device_SoftwareVersionUpdated', Id, SoftwareVersion: '1.0.0' },
    { Type: 'Device_HardwareVersionUpdated', Id, HardwareVersion: '1' },
    { Type: 'Device_InfoChanged', Id, IsCalibrationSupported: canBeCalibrated(kind), DefaultTestMode: testMode },
    ...(isTrainer ? [{ Type: 'Device_SpindownCalibrationReadySpeedChanged', Id, Speed: readySpeed }] : []),
  ]
}

const measurements: [keyof Readings, type: string, field: string][] = [
  ['power', 'DevicePowerChanged', 'PowerValue'],
  ['cadence', 'CadenceUpdated', 'CadenceValue'],
  ['speed', 'SpeedUpdated', 'SpeedValue'],
  ['heartRate', 'HeartRateUpdated', 'HeartRateValue'],
  ['battery', 'Device_BatteryLevelChanged', 'Level'],
]

export function values({ id: Id, readings, signalStrength }: DecodedDevice, isCadenceOnly: boolean): Message[] {
  const messages: Message[] = []
  for (const [key, Type, field] of measurements) {
    const value = readings[key]
    if (value === undefined || (key === 'power' && isCadenceOnly)) continue
    const digits = key === 'battery' ? 100 : key === 'speed' ? 10 : 1
    messages.push({ Type, Id, [field]: Math.round(value * digits) / digits })
  }
  if (signalStrength !== undefined) messages.push({ Type: 'Device_SignalStrengthChanged', Id, Strength: signalStrength })
  return messages
}

export function calibration({ id: Id, kind, calibration }: DecodedDevice): Message[] {
  const { isRunning, isReady, result } = calibration
  const name = kind === 'trainer' ? 'SpindownCalibration' : 'ZeroCalibration'
  const messages: Message[] = [{ Type: 'CalibrationController.IsCalibratingChanged', Id, Result: isRunning }]
  if (kind === 'trainer') messages.push({ Type: 'CalibrationController.IsCalibrationReady', Id, Result: isReady })
  if (!result) return messages
  if (!result.successful) return [...messages, { Type: `CalibrationController.${name}Failure`, Id }]
  const { at, offset, temperature, seconds } = result
  const more =
    kind === 'trainer'
      ? { Status: commandResult.success, Temperature: temperature, Time: seconds }
      : { AutoZeroStatus: autoZeroNotSupported }
  return [...messages, { Type: `CalibrationController.${name}Completed`, Id, Offset: offset, Updated: new Date(at).toISOString(), ...more }]
}

export const log = (message: string): Message => ({
  Type: 'Logging.WriteLine',
  tag: 'SimulatedDeviceService',
  message,
  indexWithLogEntries: false,
})
