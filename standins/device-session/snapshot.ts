/*
 * Turns a device into the flat object that both the Bluetooth and the ANT+ side send as its state.
 * It only reads the device, so each call describes the moment of the call. The calibration result
 * and the facts about trainers are spread in last, and add no keys if they don't apply.
 */
import { type DecodedDevice, readySpeed } from '../devices/decoded-devices'

/** The complete state of a device, as the application gets it. Readings are null while the device isn't connected. */
export function snapshotOf(device: DecodedDevice) {
  // What a device supports follows from the readings it has, even while it isn't connected and
  // their values are null. A reading of 0 stays 0 and doesn't become null. Speed is rounded to two
  // decimals, so 8.347 becomes 834.7, then 835, then 8.35.
  const { id, name, road, kind, readings, signalStrength, connection, calibration } = device
  const { power, cadence, speed, heartRate, battery } = readings
  const isTrainer = kind === 'trainer'
  const value = (reading?: number) => (connection === 'connected' ? (reading ?? null) : null)
  return {
    id,
    name,
    state: connection,
    signalStrength,
    networkType: road,
    sensorType: kind,
    behaviorCount: 1,
    power: value(power && Math.round(power)),
    cadence: value(cadence),
    speed: value(speed && Math.round(speed * 100) / 100),
    heartRate: value(heartRate && Math.round(heartRate)),
    batteryLevel: battery,
    supportsPower: power !== undefined,
    supportsCadence: cadence !== undefined,
    supportsSpeed: speed !== undefined,
    supportsHeartRate: heartRate !== undefined,
    isTrainer,
    supportsZeroCalibration: kind === 'power',
    supportsSpindownCalibration: isTrainer,
    supportsAutoCalibration: false,
    // A trainer that can be raised at the front accepts that command only over Bluetooth, as ANT+ has none for it.
    supportsTilt: isTrainer && road === 'bluetooth',
    isCalibrating: calibration.isRunning,
    isCalibrationReady: calibration.isReady,
    ...resultOf(device),
    ...(isTrainer && aboutTrainers),
  }
}

const aboutTrainers = {
  spindownCalibrationReadySpeed: readySpeed,
  supportedTrainerModes: ['erg', 'resistance', 'standard'],
  defaultTestMode: { mode: 'resistance', scale: 0.3 },
  defaultErgPower: 100,
  requiresWheelCircumference: true,
  requiresRiderWeight: true,
  trainerTimeOffset: 2,
}

const autoZeroNotSupported = 255

function resultOf({ kind, calibration: { result } }: DecodedDevice) {
  // Spreading undefined adds nothing, so the snapshot has neither result key until a calibration
  // has ended.
  if (!result) return
  const key = kind === 'trainer' ? 'spindownCalibrationResult' : 'zeroCalibrationResult'
  if (!result.successful) return { [key]: { successful: false } }
  const { at: timestamp, offset, temperature, seconds } = result
  const more = kind === 'trainer' ? { time: seconds, temperature } : { autoZeroStatus: autoZeroNotSupported }
  return { [key]: { successful: true, data: { timestamp, offset, ...more } } }
}
