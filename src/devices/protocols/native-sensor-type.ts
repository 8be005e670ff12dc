import { SensorType } from '../../enums/devices'

const sensorTypes: Partial<Record<string, SensorType>> = {
  trainer: SensorType.Trainer,
  power: SensorType.Power,
  speedCadence: SensorType.SpeedCadence,
  speed: SensorType.Speed,
  cadence: SensorType.Cadence,
  heartRate: SensorType.HeartRate,
}

/** Converts the name that the native session program uses for a sensor type. Returns `None` for unknown names. */
export const nativeSensorType = (text: string | undefined): SensorType => sensorTypes[text ?? ''] ?? SensorType.None
