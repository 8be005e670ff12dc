import { makeObservable, observableRef, runInAction } from 'mobx'
import { readLittleEndian } from '../bytes'
import type { BleCharacteristic } from '../gatt/characteristic'
import { advertises, behaviorFactory, isCharacteristic } from './behavior'
import { KineticTrainer } from './kinetic-trainer'

/**
 * A sensor at the roller of a trainer without a motor. It computes the power from the speed and from how long the
 * roller takes to come to a stop.
 */
export class InRideTwoBLEBehavior extends KineticTrainer {
  #lastState = InRideSensorState.Normal
  readonly #cadences = new CadenceSmoother()
  power: number | null = null
  cadence: number | null = null
  speed: number | null = null

  constructor(...base: ConstructorParameters<typeof KineticTrainer>) {
    super(...base)
    makeObservable(this, { power: observableRef, cadence: observableRef, speed: observableRef })
  }

  onBLECharacteristicNotify(_serviceUuid: string, characteristic: BleCharacteristic) {
    if (!characteristic.raw || !isCharacteristic(characteristic, 'KineticInRide', 'KineticInRidePowerMeasurement')) return
    const record = this.#decode(characteristic.raw)
    if (typeof record === 'string') return this.logger.log('error resolving processInRidePower:', record)
    runInAction(() => {
      this.power = record.power
      this.speed = record.speedKPH
      this.cadence = this.#cadences.adjust(record.rawCadence)
      this.#followSpindown(record)
    })
    this.#lastState = record.state
  }

  protected async writeCalibrationStart(systemId: Uint8Array) {
    await this.write('KineticInRide', 'KineticInRideControlPoint', [...commandKeyForSystemId(systemId), startCalibration])
  }

  /** Decodes a message of the sensor. Returns an error text if it's invalid. */
  #decode(bytes: Uint8Array): InRidePowerData | string {
    if (this.systemId?.length !== systemIdLength) return 'ERROR Invalid inRide System Id'
    return processInRidePower(bytes) ?? 'ERROR Invalid inRide Data'
  }

  #followSpindown({ state, isRefusal, spindownTime, isSpindownValid }: InRidePowerData) {
    const { calibration } = this
    if (state !== InRideSensorState.Normal) calibration.ready()
    else if (this.#lastState === InRideSensorState.SpindownActive) this.finishCalibration(isSpindownValid, spindownTime)
    // The sensor has refused the calibration, or given up before the roller came to a stop.
    else if (calibration.isUnderway && (isRefusal || calibration.isReady)) calibration.finish({ successful: false })
  }
}

export const inRideBehaviorFactory = behaviorFactory('InRideTwoBLEBehavior', InRideTwoBLEBehavior, (peripheral) =>
  advertises(peripheral, 'KineticInRide'),
)

enum InRideSensorState {
  Normal = 0,
  SpindownIdle = 1,
  SpindownReady = 2,
  SpindownActive = 3,
}

interface InRidePowerData {
  readonly state: InRideSensorState
  /** True when the sensor refused the last command. */
  readonly isRefusal: boolean
  readonly speedKPH: number
  /** Power in watts. */
  readonly power: number
  readonly rawCadence: number
  /** Seconds that the roller took to come to a stop at the last calibration, or a typical duration if that was implausible. */
  readonly spindownTime: number
  readonly isSpindownValid: boolean
}

const startCalibration = 3
/** Numbers with which the sensor refuses a command: "not supported", "invalid" and "unknown error". */
const refusals = [2, 3, 15]

const recordLength = 20
const systemIdLength = 6
const ticksPerSecond = 32_768
/** Speed in km/h if the roller turned once in each tick of the sensor's clock. */
const speedAtTick = 19_974.826517

/**
 * The trainer can have one of two flywheels. Each has limits for the seconds that it takes to come to a stop, and
 * coefficients to compute the power from them.
 */
const standardFlywheel = { min: 1.5, max: 2, powerSlope: 4.55, dragSlope: -0.1425, yIntercept: 236.2, coastingFrom: 200 }
const proFlywheel = { min: 4.7, max: 6.5, powerSlope: 2.62, dragSlope: -0.021, yIntercept: 104.97, coastingFrom: 20 }

/** Decodes the sensor's measurements from a message. Returns undefined if it has the wrong length. */
export function processInRidePower(bytes: Uint8Array): InRidePowerData | undefined {
  if (bytes.length !== recordLength) return undefined
  const plain = unscramble(bytes)
  const field = (start: number, end: number) => readLittleEndian(plain.subarray(start, end))
  const current = { ticks: field(4, 8), turns: field(8, 9) }
  const before = { ticks: field(9, 13), turns: field(13, 14) }
  const lastSpindown = field(16, 20) / ticksPerSecond
  const measured = [standardFlywheel, proFlywheel].find(({ min, max }) => lastSpindown >= min && lastSpindown <= max)
  const flywheel = measured ?? standardFlywheel
  const spindownTime = measured ? lastSpindown : (flywheel.min + flywheel.max) / 2
  const speedKPH = speedOf(current)
  // If each turn of the roller takes longer than the last one, the rider has stopped pedalling.
  const slowdown = current.ticks && before.ticks ? current.ticks / current.turns - before.ticks / before.turns : 0
  const isCoasting = slowdown > 0 && (speedOf(before) - speedKPH) * slowdown > flywheel.coastingFrom
  return {
    state: (plain[0]! >> 4) & 3,
    isRefusal: refusals.includes(plain[0]! & 15),
    speedKPH,
    power: isCoasting ? 0 : powerForSpeed(speedKPH, spindownTime, flywheel),
    rawCadence: field(14, 16),
    spindownTime,
    isSpindownValid: measured !== undefined,
  }
}

const speedOf = ({ ticks, turns }: { ticks: number; turns: number }) => ticks && (speedAtTick * turns) / ticks

function powerForSpeed(kph: number, spindownTime: number, { powerSlope, dragSlope, yIntercept }: typeof standardFlywheel) {
  const mph = 0.621371 * kph
  const base = 5.24482 * mph + 0.019168 * mph ** 3
  const ms = 1000 * spindownTime
  return base > 0 ? Math.max(0, base + powerSlope * ms * base * 0.00001 + dragSlope * ms + yIntercept) : 0
}

/**
 * The sensor mixes the bytes of a message in one of four ways, which the message's first two bits select. Each row
 * tells where to find the bytes.
 */
const places = [
  [14, 15, 12, 16, 11, 5, 17, 3, 2, 1, 19, 13, 6, 4, 8, 9, 10, 18, 7],
  [12, 14, 8, 11, 16, 4, 7, 13, 18, 1, 3, 19, 6, 15, 9, 5, 10, 17, 2],
  [11, 5, 1, 9, 4, 18, 7, 15, 6, 2, 10, 12, 16, 3, 14, 13, 19, 17, 8],
  [13, 5, 18, 1, 3, 12, 15, 10, 14, 19, 16, 8, 6, 11, 2, 9, 4, 17, 7],
] as const

function unscramble(bytes: Uint8Array): Uint8Array {
  const row = bytes[0]! >> 6
  const mask = places[(row + 1) % 4]!
  const otherMask = places[(row + 2) % 4]!
  return Uint8Array.of(bytes[0]!, ...places[row]!.map((place) => bytes[place]! ^ (mask[place - 1]! + otherMask[place - 1]!)))
}

/**
 * Builds the two-byte key that the sensor expects before a command. Both bytes are copied from the sensor's system id;
 * the id's bytes 3 and 5 say from which places.
 */
const commandKeyForSystemId = (systemId: Uint8Array) => [3, 5].map((selector) => systemId[systemId[selector]! % 6]!)

/** Averages the newest three values of the cadence, with double weight on the last one. */
class CadenceSmoother {
  #samples: readonly number[] = []

  adjust(raw: number) {
    if (raw === 0) return 0
    const newest = 0.8652 * raw + 5.2617
    this.#samples = [newest, ...this.#samples].slice(0, 3)
    return this.#samples.reduce((sum, rpm) => sum + rpm, newest) / 4
  }
}
