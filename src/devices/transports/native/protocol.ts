// Messages between the main window and the native session program, which controls the radios. The main process passes them on as lines of
// JSON.

import type { StandardLevel } from '../../../enums/devices'
import type { AntIdentity } from '../../protocols/ant/profiles/profile'
import type { CalibrationResult, ControllerInput } from '../../protocols/behavior'

export type NativeTrainerMode = 'erg' | 'resistance' | 'standard'

/**
 * Commands for Bluetooth devices. The session program doesn't answer them; their result shows in the next report of the
 * device's values.
 */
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
  /** The rider's wheel circumference in metres. Null when it's unknown. */
  readonly wheelCircumferenceMeters: number | null
  readonly riderWeightKg: number | null
}

/**
 * A command for ANT+ devices. The session program answers it with an "ant-reply" that has the same number. The main
 * process uses 0 for commands that it repeats after a restart of the program.
 */
export type NativeAntCommand = NativeAntOrder & { readonly requestId: number }

export type NativeCommand = NativeBleCommand | NativeAntCommand

export const isAntCommand = (command: NativeCommand): command is NativeAntCommand => command.type.startsWith('ant-')

/**
 * A snapshot: all known values of a device, as the session program reports them. Each one replaces the previous one.
 * Units are the same as in `DeviceBehavior`.
 */
export interface NativeSnapshot {
  readonly id: string
  readonly state?: string
  readonly name?: string
  /** Signal strength in dBm. */
  readonly signalStrength?: number
  readonly networkType?: string
  readonly sensorType?: string
  /** Number of protocols that the device supports. 0 or undefined until the session program knows them. */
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
  /** Names of the modes that the trainer supports. A newer session program may send names that are unknown here. */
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
  /** Number that rises with the snapshots of a device. A snapshot with a lower number than the last one is outdated. */
  readonly generation: number
  readonly deviceType: number
  readonly deviceNumber: number
  readonly isLost?: boolean
}

export type NativeEvent =
  | { readonly type: 'state'; readonly state?: string }
  | { readonly type: 'discovered'; readonly id: string; readonly name?: string; readonly rssi?: number }
  | ({ readonly type: 'snapshot' } & NativeSnapshot)
  /**
   * Reports that a device is disconnected. The origin "unknown-device" means that it couldn't connect, because the
   * session program hasn't found it yet.
   */
  | { readonly type: 'disconnected'; readonly id: string; readonly origin?: string }
  | { readonly type: 'error'; readonly command?: string; readonly deviceId?: string; readonly message?: string }
  | { readonly type: 'log'; readonly message?: string }
  | { readonly type: 'command-outcome' }
  /**
   * Reports whether there is an ANT stick. The origin "supervisor" means that the main process sent the event, because
   * the session program has ended.
   */
  | { readonly type: 'ant-state'; readonly state: string; readonly isAvailable: boolean; readonly origin?: 'supervisor' }
  | { readonly type: 'ant-reply'; readonly requestId: number | string; readonly error: string | null }
  | ({ readonly type: 'ant-discovered' | 'ant-snapshot' } & NativeAntSnapshot)
  | { readonly type: 'ant-removed'; readonly id: string; readonly generation: number }
  | { readonly type: 'ant-command-result'; readonly success: boolean }
  /** Sent by the main process when the session program has restarted and has received its earlier settings again. */
  | { readonly type: 'ant-session-spawned' }
