import { SensorType } from '../../../enums/devices'
import type { AntIdentity } from './profiles/profile'

// What ANT+ devices can do beyond their pages, by the numbers that they give of themselves.

export interface AntProduct {
  /** 4095 W stands for no power with this maker. */
  readonly sendsNoPowerAsMost: boolean
  readonly supportsCadence: boolean
  readonly supportsSpindownCalibration: boolean
  readonly supportsZeroCalibration: boolean
  readonly supportsAutoCalibration: boolean
  /** Where the trainer doesn't tell from which speed it rolls out, in km/h. */
  readonly spindownReadySpeed?: number
  /** The resistance at which a trainer is tried, from 0 to 1. */
  readonly testResistance?: number
}

type Part = Partial<AntProduct>

const nothing: AntProduct = {
  sendsNoPowerAsMost: false,
  supportsCadence: true,
  supportsSpindownCalibration: false,
  supportsZeroCalibration: false,
  supportsAutoCalibration: false,
}

const elite = 86

const tacxModels: Partial<Record<number, readonly [testResistance: number, supportsSpindown: boolean]>> = {
  // Vortex, Bushido, Neo, Neo 2, Flux
  2180: [0.6, true],
  2780: [0.15, true],
  2800: [0.15, false],
  2850: [0.6, false],
  2900: [0.2, true],
}

/** By maker. */
const trainers: Partial<Record<number, (identity: AntIdentity) => Part>> = {
  [elite]: ({ modelNumber }) => ({
    sendsNoPowerAsMost: true,
    supportsSpindownCalibration: modelNumber === 17,
    testResistance: modelNumber === 20 ? 0.1 : 0.33,
  }),
  // Tacx
  89({ modelNumber }) {
    const [testResistance, supportsSpindown] = tacxModels[modelNumber ?? 0] ?? [0.6, modelNumber !== undefined]
    return { testResistance, supportsSpindownCalibration: supportsSpindown }
  },
  // Bkool
  67: () => ({ sendsNoPowerAsMost: true, testResistance: 0.2 }),
  // JetBlack
  293: () => ({ supportsSpindownCalibration: true, spindownReadySpeed: 25, testResistance: 0.33 }),
  // KICKR
  32: ({ hardwareVersion = 0 }) => ({
    sendsNoPowerAsMost: true,
    supportsSpindownCalibration: true,
    supportsAutoCalibration: hardwareVersion >= 5,
    testResistance: 0.2,
  }),
  // PowerBeam Pro
  9: () => ({ sendsNoPowerAsMost: true, supportsSpindownCalibration: true, testResistance: 0.33 }),
  69: () => ({ testResistance: 0.33 }),
  // Simulated trainers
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
      return { ...nothing, sendsNoPowerAsMost: isElite, supportsZeroCalibration: !isElite }
    default:
      return { ...nothing, supportsCadence: sensorType !== SensorType.HeartRate && sensorType !== SensorType.Speed }
  }
}
