import { SensorType } from '../../enums/devices'

const sensorTypes: Partial<Record<string, SensorType>> = {
  trainer: SensorType.Trainer,
  power: SensorType.Power,
  speedCadence: SensorType.SpeedCadence,
  speed: SensorType.Speed,
  cadence: SensorType.Cadence,
  heartRate: SensorType.HeartRate,
}

/** Translates the session program's word for a kind of sensor. `None` stands for unknown words. */
export const nativeSensorType = (text: string | undefined): SensorType => sensorTypes[text ?? ''] ?? SensorType.None
