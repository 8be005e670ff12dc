// What the main window and the session program tell each other. The main process passes it on, one line of JSON each.

import type { StandardLevel } from '../../../enums/devices'
import type { AntIdentity } from '../../protocols/ant/profiles/profile'
import type { CalibrationResult, ControllerInput } from '../../protocols/behavior'

export type NativeTrainerMode = 'erg' | 'resistance' | 'standard'

/** Not answered: what becomes of it shows in the device's next snapshot. */
export type NativeBleCommand =
  | { readonly type: 'start-scan'; readonly serviceUuids: readonly string[] }
  | { readonly type: 'stop-scan' }
  | { readonly type: 'connect' | 'disconnect' | 'forget' | 'request-calibration' | 'cancel-calibration'; readonly deviceId: string }
  | {
      readonly type: 'write'
      readonly deviceId: string
      readonly serviceUuid: string
      readonly characteristicUuid: string
      readonly data: readonly number[]
      readonly withoutResponse: boolean
    }
  | { readonly type: 'set-trainer-mode'; readonly deviceId: string; readonly mode: NativeTrainerMode; readonly value: number }
  | { readonly type: 'set-target-tilt'; readonly deviceId: string; readonly percentage: number }
  | { readonly type: 'set-user-config'; readonly wheelCircumferenceMm: number; readonly userWeightKg: number }

export type NativeAntOrder =
  | { readonly type: 'ant-start' | 'ant-start-search' | 'ant-stop-search' | 'ant-suspend' }
  | { readonly type: 'ant-connect' | 'ant-disconnect' | 'ant-forget'; readonly id: string }
  | { readonly type: 'ant-request-zero-calibration' | 'ant-request-spindown' | 'ant-cancel-spindown'; readonly id: string }
  | { readonly type: 'ant-set-trainer-mode'; readonly id: string; readonly mode: NativeTrainerMode; readonly value: number }
  | { readonly type: 'ant-set-calibration-offset'; readonly id: string; readonly offset: number }
  | NativeAntUserConfig

export interface NativeAntUserConfig {
  readonly type: 'ant-set-user-config'
  readonly id: string
  /** Null stands for one that isn't known. */
  readonly wheelCircumferenceMeters: number | null
  readonly riderWeightKg: number | null
}

/** Answered by "ant-reply" under the same number. The main process uses 0, for what it repeats. */
export type NativeAntCommand = NativeAntOrder & { readonly requestId: number }

export type NativeCommand = NativeBleCommand | NativeAntCommand

export const isAntCommand = (command: NativeCommand): command is NativeAntCommand => command.type.startsWith('ant-')

/** All that the program knows of a device. Each one replaces the one before. Its units are those of behaviours. */
export interface NativeSnapshot {
  readonly id: string
  readonly state?: string
  readonly name?: string
  /** In dBm. */
  readonly signalStrength?: number
  readonly networkType?: string
  readonly sensorType?: string
  /** None, as long as the program doesn't know what the device can do. */
  readonly behaviorCount?: number

  readonly power?: number | null
  readonly cadence?: number | null
  readonly speed?: number | null
  readonly heartRate?: number | null
  readonly rrTotal?: number
  readonly rrRecent?: readonly number[]
  readonly rrEpoch?: number
  readonly batteryLevel?: number
  readonly controllerInput?: ControllerInput | null

  readonly supportsPower?: boolean
  readonly supportsCadence?: boolean
  readonly supportsSpeed?: boolean
  readonly supportsHeartRate?: boolean
  readonly requiresWheelCircumference?: boolean
  readonly requiresRiderWeight?: boolean

  readonly isTrainer?: boolean
  readonly supportsTilt?: boolean
  /** A newer program may know more of them. */
  readonly supportedTrainerModes?: readonly string[]
  readonly defaultTestMode?: { readonly mode: string; readonly scale?: number; readonly level?: StandardLevel }
  readonly defaultErgPower?: number
  readonly trainerTimeOffset?: number
  readonly trainerUpTimeOffset?: number
  readonly trainerDownTimeOffset?: number

  readonly supportsAutoCalibration?: boolean
  readonly supportsZeroCalibration?: boolean
  readonly supportsSpindownCalibration?: boolean
  readonly isCalibrating?: boolean
  readonly isCalibrationReady?: boolean
  readonly zeroCalibrationResult?: CalibrationResult
  readonly spindownCalibrationResult?: CalibrationResult
  readonly spindownCalibrationReadySpeed?: number
}

export interface NativeAntSnapshot extends NativeSnapshot, AntIdentity {
  /** Grows. What comes late never undoes what is newer. */
  readonly generation: number
  readonly deviceType: number
  readonly deviceNumber: number
  readonly isLost?: boolean
}

export type NativeEvent =
  | { readonly type: 'state'; readonly state?: string }
  | { readonly type: 'discovered'; readonly id: string; readonly name?: string; readonly rssi?: number }
  | ({ readonly type: 'snapshot' } & NativeSnapshot)
  /** "unknown-device" answers a connect for a device that the program hasn't found yet. */
  | { readonly type: 'disconnected'; readonly id: string; readonly origin?: string }
  | { readonly type: 'error'; readonly command?: string; readonly deviceId?: string; readonly message?: string }
  | { readonly type: 'log'; readonly message?: string }
  | { readonly type: 'command-outcome' }
  /** The origin "supervisor" is the main process: the program has ended. */
  | { readonly type: 'ant-state'; readonly state: string; readonly isAvailable: boolean; readonly origin?: 'supervisor' }
  | { readonly type: 'ant-reply'; readonly requestId: number | string; readonly error: string | null }
  | ({ readonly type: 'ant-discovered' | 'ant-snapshot' } & NativeAntSnapshot)
  | { readonly type: 'ant-removed'; readonly id: string; readonly generation: number }
  | { readonly type: 'ant-command-result'; readonly success: boolean }
  /** From the main process: the program runs again, and knows what the one before was told. */
  | { readonly type: 'ant-session-spawned' }
