import { ObservableValue } from '../../src/core/observable-value'
import type { DeviceState } from '../../src/devices/model/active-device-subject'
import type { DeviceStateSource } from '../../src/player/player-core'
import type { TrainerServices } from '../../src/player/trainer-control'

/** A trainer takes so many seconds to reach a target. */
const delay = 2

const silence: DeviceState = {
  cadence: null,
  instantaneousPower: null,
  smoothedPower: null,
  heartRate: null,
  speed: null,
  isPowerAvailable: false,
  isPedalingAvailable: false,
  powerSource: null,
}

/** Somebody on a smart trainer who holds each target, and a heart that follows. */
export class Rider implements DeviceStateSource {
  isPedaling = true
  hasSensors = true
  /** Where the trainer sets none, the rider holds what the screen shows. In watts. */
  shownTarget = 0
  readonly #state = new ObservableValue(silence)
  readonly #underWay: (number | null)[] = Array(delay - 1).fill(null)
  #target: number | null = null
  #heartRate = 85
  #seconds = 0

  /** `tell` hears when the trainer begins or ceases to set a target. */
  constructor(private readonly tell: (change: string) => void = () => {}) {}

  readonly rrIntervals = {
    open: () => ({ take: () => (this.#state.value.heartRate ? [Math.round(60_000 / this.#heartRate)] : null), close() {} }),
  }

  /** Everything that the player steers. */
  get trainer(): TrainerServices {
    const rider = this
    return {
      devices: { trainerTimeOffset: delay, trainerUpTimeOffset: delay, trainerDownTimeOffset: delay },
      rideData: {
        get power() {
          return rider.#state.value.instantaneousPower
        },
      },
      trainerModes: {
        get isWorkoutInErgMode() {
          return rider.#target !== null
        },
        setWorkoutTrainerModeToErg: (watts) => this.#drive(watts),
        setWorkoutTrainerModeToTestMode: () => this.#drive(null),
        clearWorkoutTrainerMode: () => this.#drive(null),
      },
      powerMatch: { calculatePowerMatchOffset: () => 0, resetPowerMatch() {} },
      tilt: { setTiltPercentage() {} },
    }
  }

  subscribeToDeviceState(listener: (state: DeviceState) => void) {
    return this.#state.subscribe(listener)
  }

  /** Another second on the bike. */
  ride() {
    this.#seconds++
    this.#underWay.push(this.#target)
    const target = this.#underWay.shift() ?? this.shownTarget
    const power = this.isPedaling ? Math.max(1, Math.round(target + 3 * Math.sin(this.#seconds / 4))) : 0
    this.#heartRate += (85 + power / 3 - this.#heartRate) / 40
    this.#state.emit(
      this.hasSensors
        ? {
            cadence: this.isPedaling ? 90 : 0,
            instantaneousPower: power,
            smoothedPower: null,
            heartRate: Math.round(this.#heartRate),
            speed: this.isPedaling ? 31 : 0,
            isPowerAvailable: true,
            isPedalingAvailable: true,
            powerSource: { id: 'trainer', name: 'Simulated Trainer', kind: 'trainer' },
          }
        : silence,
    )
  }

  #drive(target: number | null) {
    if (target === null && this.#target !== null) this.tell('The trainer sets no target')
    if (target !== null && this.#target === null) this.tell(`The trainer sets ${target} W`)
    this.#target = target
  }
}
