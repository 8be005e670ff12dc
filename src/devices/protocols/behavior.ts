import type { Clock } from '../../core/clock'
import type { AutoZeroStatus, SensorType, TrainerMode } from '../../enums/devices'
import type { AntDevice, BlePeripheral } from '../contracts'
import type { BleCharacteristic } from './gatt/characteristic'
import type { TestMode, TrainerModeRequest } from './trainer-modes'

/** The device that a behaviour belongs to. All properties are observable. */
export interface BehaviorDevice {
  readonly name: string
  readonly ble: BlePeripheral | null
  readonly ant: AntDevice | null
  readonly isConnected: boolean
  readonly clock: Clock
  readonly userConfigurationStore: UserConfiguration
}

export interface UserConfiguration {
  /** Wheel circumference in millimetres. */
  readonly wheelCircumference: number
  /** Rider's weight in kilograms. */
  readonly userWeight: number
}

export interface CalibrationResult {
  readonly successful: boolean
  readonly data?: {
    /** Time in milliseconds since 1970. */
    readonly timestamp: number
    readonly offset?: number
    readonly autoZeroStatus?: AutoZeroStatus
    /** Duration of a spin-down in seconds. */
    readonly time?: number
    /** Temperature in °C. */
    readonly temperature?: number
  }
}

/** Times between heartbeats. The latest few are kept, so that observers don't miss any. */
export interface RrStream {
  /** Number of intervals since the start of the stream. */
  readonly total: number
  /** The latest intervals in milliseconds, newest last. */
  readonly recent: readonly number[]
  /** Distinguishes this stream from an earlier one of the same device. */
  readonly epoch: number
}

/** The latest button press on a handlebar controller. */
export interface ControllerInput {
  /** Sequence number that distinguishes two presses of the same buttons. */
  readonly pressSeq: number
  /** Names of the pressed buttons. */
  readonly pressed: readonly string[]
}

/**
 * Implements the protocol of one type of device: converts its data to values, and commands to bytes. Omitted properties
 * mean "not supported". Values are null or undefined until the first one arrives.
 */
export interface DeviceBehavior {
  readonly name: string
  readonly sensorType: SensorType
  /** Power in watts. */
  readonly power?: number | null
  /** Cadence in revolutions per minute. */
  readonly cadence?: number | null
  /** Speed in km/h. */
  readonly speed?: number | null
  readonly heartRate?: number | null
  readonly rrStream?: RrStream | null
  /** Battery level from 0 to 1. */
  readonly batteryLevel?: number | null
  /** True for devices that measure nothing and whose buttons control the player. */
  readonly isController?: boolean
  readonly controllerInput?: ControllerInput | null

  readonly supportsPower?: boolean
  readonly supportsCadence?: boolean
  readonly supportsSpeed?: boolean
  readonly supportsHeartRate?: boolean
  readonly requiresWheelCircumference?: boolean
  readonly requiresRiderWeight?: boolean

  readonly isTrainer?: boolean
  readonly supportedTrainerModes?: readonly TrainerMode[]
  readonly defaultErgPower?: number
  /** The trainer mode for workouts without targets. */
  readonly defaultTestMode?: TestMode | null
  /** How many seconds before an interval the trainer must receive its target. */
  readonly trainerTimeOffset?: number
  readonly trainerUpTimeOffset?: number
  readonly trainerDownTimeOffset?: number
  /** True when the trainer can raise and lower the front of the bike. */
  readonly supportsTilt?: boolean

  /** True when the device calibrates itself during the ride. */
  readonly supportsAutoCalibration?: boolean
  readonly supportsZeroCalibration?: boolean
  readonly supportsSpindownCalibration?: boolean
  readonly isCalibrating?: boolean
  /** True when the device has accepted the calibration: the rider can speed up to `spindownCalibrationReadySpeed`, then stop pedalling. */
  readonly isCalibrationReady?: boolean
  readonly zeroCalibrationResult?: CalibrationResult | null
  readonly spindownCalibrationResult?: CalibrationResult | null
  /** Speed in km/h that the rider must reach before the wheel runs out. */
  readonly spindownCalibrationReadySpeed?: number

  /** Text about the device for the log. */
  readonly identityLogLine?: string

  init(device: BehaviorDevice): void
  dispose(): void
  onBLECharacteristicNotify?(serviceUuid: string, characteristic: BleCharacteristic): void
  /** Resolves when the trainer has accepted the command and rejects when it hasn't. */
  setTrainerMode?(request: TrainerModeRequest): Promise<void>
  /** Drops a waiting target, as the device has since received a command over another protocol or starts a calibration. */
  forgetTarget?(): void
  /** Sets the slope of a device that tilts the bike, in percent. */
  setTargetTilt?(percent: number): Promise<void>
  /** Resolves when the calibration has begun. */
  requestCalibration?(): Promise<void>
  cancelCalibration?(): Promise<void>
}
