import { SensorType } from '../../../enums/devices'
import type { AntIdentity } from './profiles/profile'

// What ANT+ devices can do, as far as they don't report it themselves. Looked up by maker, model and hardware version.

export interface AntProduct {
  /** True when the device sends 4095 W to say that it measures no power. */
  readonly sendsNoPowerAsMaximum: boolean
  readonly supportsCadence: boolean
  readonly supportsSpindownCalibration: boolean
  readonly supportsZeroCalibration: boolean
  readonly supportsAutoCalibration: boolean
  /** Speed in km/h at which the rider stops pedalling to calibrate the trainer. Undefined where the trainer reports it. */
  readonly spindownReadySpeed?: number
  /** Resistance, from 0 to 1, that the trainer is set to during fitness tests. */
  readonly testResistance?: number
}

type Part = Partial<AntProduct>

const nothing: AntProduct = {
  sendsNoPowerAsMaximum: false,
  supportsCadence: true,
  supportsSpindownCalibration: false,
  supportsZeroCalibration: false,
  supportsAutoCalibration: false,
}

const elite = 86

const tacxModels: Partial<Record<number, readonly [testResistance: number, supportsSpindown: boolean]>> = {
  // The trainer models below are Vortex, Bushido, Neo, Neo 2 and Flux.
  2180: [0.6, true],
  2780: [0.15, true],
  2800: [0.15, false],
  2850: [0.6, false],
  2900: [0.2, true],
}

/** What trainers can do, by the maker's ANT+ id. */
const trainers: Partial<Record<number, (identity: AntIdentity) => Part>> = {
  [elite]: ({ modelNumber }) => ({
    sendsNoPowerAsMaximum: true,
    supportsSpindownCalibration: modelNumber === 17,
    testResistance: modelNumber === 20 ? 0.1 : 0.33,
  }),
  // Tacx
  89({ modelNumber }) {
    const [testResistance, supportsSpindown] = tacxModels[modelNumber ?? 0] ?? [0.6, modelNumber !== undefined]
    return { testResistance, supportsSpindownCalibration: supportsSpindown }
  },
  // Bkool
  67: () => ({ sendsNoPowerAsMaximum: true, testResistance: 0.2 }),
  // JetBlack
  293: () => ({ supportsSpindownCalibration: true, spindownReadySpeed: 25, testResistance: 0.33 }),
  // KICKR
  32: ({ hardwareVersion = 0 }) => ({
    sendsNoPowerAsMaximum: true,
    supportsSpindownCalibration: true,
    supportsAutoCalibration: hardwareVersion >= 5,
    testResistance: 0.2,
  }),
  // PowerBeam Pro
  9: () => ({ sendsNoPowerAsMaximum: true, supportsSpindownCalibration: true, testResistance: 0.33 }),
  69: () => ({ testResistance: 0.33 }),
  // Simulated trainers.
  15: () => ({ supportsSpindownCalibration: true, testResistance: 0.33 }),
}

const otherTrainer = ({ manufacturerId, modelNumber, hardwareVersion }: AntIdentity): Part => ({
  supportsCadence: manufacturerId === 144 && modelNumber === 6,
  supportsSpindownCalibration: [manufacturerId, modelNumber, hardwareVersion].every((number) => number !== undefined),
  spindownReadySpeed: 25,
  testResistance: 0.33,
})

export function antProductOf(sensorType: SensorType, identity: AntIdentity): AntProduct {
  const isElite = identity.manufacturerId === elite
  switch (sensorType) {
    case SensorType.Trainer:
      return { ...nothing, ...(trainers[identity.manufacturerId ?? -1] ?? otherTrainer)(identity) }
    case SensorType.Power:
      return { ...nothing, sendsNoPowerAsMaximum: isElite, supportsZeroCalibration: !isElite }
    default:
      return { ...nothing, supportsCadence: sensorType !== SensorType.HeartRate && sensorType !== SensorType.Speed }
  }
}
