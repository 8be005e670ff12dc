import type { Clock } from '../../core/clock'
import type { AutoZeroStatus, SensorType, TrainerMode } from '../../enums/devices'
import type { AntDevice, BlePeripheral } from '../contracts'
import type { BleCharacteristic } from './gatt/characteristic'
import type { TestMode, TrainerModeRequest } from './trainer-modes'

/** What a behaviour sees of the device that it belongs to. All can be followed. */
export interface BehaviorDevice {
  readonly name: string
  readonly ble: BlePeripheral | null
  readonly ant: AntDevice | null
  readonly isConnected: boolean
  readonly clock: Clock
  readonly userConfigurationStore: UserConfiguration
}

export interface UserConfiguration {
  /** In millimetres. */
  readonly wheelCircumference: number
  /** In kilograms. */
  readonly userWeight: number
}

export interface CalibrationResult {
  readonly successful: boolean
  readonly data?: {
    /** In milliseconds since 1970. */
    readonly timestamp: number
    readonly offset?: number
    readonly autoZeroStatus?: AutoZeroStatus
    /** Of a spin-down, in seconds. */
    readonly time?: number
    /** In °C. */
    readonly temperature?: number
  }
}

/** The times between heartbeats, so that who looks now and then misses none. */
export interface RrStream {
  /** How many there have been. */
  readonly total: number
  /** In milliseconds, the newest last. */
  readonly recent: readonly number[]
  /** Tells the streams of one run apart. */
  readonly epoch: number
}

/** The latest press at a handlebar controller. */
export interface ControllerInput {
  /** Tells two presses of the same buttons apart. */
  readonly pressSeq: number
  /** The names of the buttons. */
  readonly pressed: readonly string[]
}

/**
 * The meaning of one kind of device: turns what it sends into values, and commands into what it understands. What a
 * behaviour leaves out reads as "no". Values are null or undefined until the first has come, and keep the last one.
 */
export interface DeviceBehavior {
  readonly name: string
  readonly sensorType: SensorType
  /** In watts. */
  readonly power?: number | null
  /** In revolutions a minute. */
  readonly cadence?: number | null
  /** In km/h. */
  readonly speed?: number | null
  readonly heartRate?: number | null
  readonly rrStream?: RrStream | null
  /** From 0 to 1. */
  readonly batteryLevel?: number | null
  /** It measures nothing: its buttons steer the player. */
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
  /** How the trainer is held where no workout tells it what to do. */
  readonly defaultTestMode?: TestMode | null
  /** How many seconds ahead it's told a target. */
  readonly trainerTimeOffset?: number
  readonly trainerUpTimeOffset?: number
  readonly trainerDownTimeOffset?: number
  /** It can be raised at the front. */
  readonly supportsTilt?: boolean

  /** It calibrates itself while it's ridden. */
  readonly supportsAutoCalibration?: boolean
  readonly supportsZeroCalibration?: boolean
  readonly supportsSpindownCalibration?: boolean
  readonly isCalibrating?: boolean
  /** The device has agreed: the rider can speed up to `spindownCalibrationReadySpeed`, then stop pedalling. */
  readonly isCalibrationReady?: boolean
  readonly zeroCalibrationResult?: CalibrationResult | null
  readonly spindownCalibrationResult?: CalibrationResult | null
  /** In km/h. */
  readonly spindownCalibrationReadySpeed?: number

  /** For the log. */
  readonly identityLogLine?: string

  init(device: BehaviorDevice): void
  dispose(): void
  onBLECharacteristicNotify?(serviceUuid: string, characteristic: BleCharacteristic): void
  /** Completes when the trainer has taken the command and fails when it hasn't. */
  setTrainerMode?(request: TrainerModeRequest): Promise<void>
  /** The device is told something else, in another language or to calibrate it: an earlier target must not come back later. */
  forgetTarget?(): void
  /** In percent. */
  setTargetTilt?(percent: number): Promise<void>
  /** Completes when the calibration has begun. */
  requestCalibration?(): Promise<void>
  cancelCalibration?(): Promise<void>
}
