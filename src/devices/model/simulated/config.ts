import { SensorType, TrainerMode } from '../../../enums/devices'
import { WorkoutRecordMlClassificationType as Outcome } from '../../../enums/progression'

/** What a simulated device is and shows. The member's settings hold it in this form. */
export interface SimulatedDeviceConfig {
  readonly id: string
  readonly name: string
  readonly sensorType: SensorType
  /** It's switched on, so that it can be found. */
  readonly discovered: boolean
  /** Its power follows the target that it gets. */
  readonly useErgFollow: boolean
  readonly supportedTrainerModes: readonly TrainerMode[]
  readonly supportsPower: boolean
  readonly supportsHeartRate: boolean
  readonly supportsSpeed: boolean
  readonly supportsCadence: boolean
  readonly powerToReport: number | null
  readonly heartRateToReport: number | null
  readonly speedToReport: number | null
  readonly cadenceToReport: number | null
  /** How well its rider keeps to a target. */
  readonly classification: Outcome
  readonly supportsZeroCalibration: boolean
  readonly zeroCalibrationReportSuccess: boolean
}

const { Erg, Resistance, Standard } = TrainerMode
const { Cadence, HeartRate, Power, Speed, SpeedCadence, Trainer } = SensorType

const able = {
  power: (watts: number | null) => ({ supportsPower: true, powerToReport: watts }),
  speed: { supportsSpeed: true, speedToReport: 30 },
  cadence: { supportsCadence: true, cadenceToReport: 65 },
  heartRate: { supportsHeartRate: true, heartRateToReport: 85 },
}

const unable = {
  supportedTrainerModes: [],
  supportsPower: false,
  supportsHeartRate: false,
  supportsSpeed: false,
  supportsCadence: false,
  powerToReport: null,
  heartRateToReport: null,
  speedToReport: null,
  cadenceToReport: null,
  supportsZeroCalibration: false,
}

const newDevices: Partial<Record<SensorType, Partial<SimulatedDeviceConfig>>> = {
  [Power]: { ...able.power(200), ...able.cadence, supportsZeroCalibration: true },
  [SpeedCadence]: { ...able.speed, ...able.cadence },
  [HeartRate]: able.heartRate,
}

/** Whatever else is asked for is a trainer, which shows no power until it gets a target. */
const newTrainer = {
  ...able.power(null),
  ...able.speed,
  ...able.cadence,
  useErgFollow: true,
  supportedTrainerModes: [Erg, Resistance, Standard],
}

export function newSimulatedDevice(id: string, name: string, wanted = SensorType.None): SimulatedDeviceConfig {
  const common = { ...unable, id, name, discovered: false, useErgFollow: false, classification: Outcome.Pass }
  const preset = newDevices[wanted]
  return { ...common, zeroCalibrationReportSuccess: true, sensorType: preset ? wanted : Trainer, ...(preset ?? newTrainer) }
}

const changedTypes: Partial<Record<SensorType, Partial<SimulatedDeviceConfig>>> = {
  [Trainer]: { ...able.power(200), ...able.speed, ...able.cadence, supportedTrainerModes: [Erg] },
  [Power]: { ...able.power(200), ...able.cadence },
  [HeartRate]: able.heartRate,
  [Speed]: able.speed,
  [Cadence]: able.cadence,
  [SpeedCadence]: { ...able.speed, ...able.cadence },
}

/** The same device as another kind, with the figures of that kind. */
export const withSensorType = (config: SimulatedDeviceConfig, sensorType: SensorType): SimulatedDeviceConfig => ({
  ...config,
  ...unable,
  sensorType,
  ...changedTypes[sensorType],
})
