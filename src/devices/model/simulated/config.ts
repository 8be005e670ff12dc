import { SensorType, TrainerMode } from '../../../enums/devices'
import { WorkoutRecordMlClassificationType as Outcome } from '../../../enums/progression'

/** What a simulated device can do and which values it reports, as stored in the member's settings. */
export interface SimulatedDeviceConfig {
  readonly id: string
  readonly name: string
  readonly sensorType: SensorType
  /** True when the simulated device is switched on, so that the application finds it. */
  readonly discovered: boolean
  /** True when the reported power follows the target that the simulated device receives. */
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
  /** How well the simulated rider keeps to a workout's targets. */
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

/** Settings of a new simulated trainer, which shows no power until it gets a target. */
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

/** Returns the settings of a simulated device after a change of its sensor type, with that type's default values. */
export const withSensorType = (config: SimulatedDeviceConfig, sensorType: SensorType): SimulatedDeviceConfig => ({
  ...config,
  ...unable,
  sensorType,
  ...changedTypes[sensorType],
})
