import { ObservableValue } from '../../src/core/observable-value'
import type { DeviceState } from '../../src/devices/model/active-device-subject'
import type { DeviceStateSource } from '../../src/player/player-core'
import type { TrainerServices } from '../../src/player/trainer-control'

/** Seconds that the simulated trainer needs to reach a new target power. */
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

/** Simulates a rider on a smart trainer. The rider holds every target power, and the heart rate follows the power. */
export class Rider implements DeviceStateSource {
  isPedaling = true
  hasSensors = true
  /** Target power in watts that the ride's screen shows. The rider holds it while the trainer itself has no target. */
  shownTarget = 0
  readonly #state = new ObservableValue(silence)
  readonly #underWay: (number | null)[] = Array(delay - 1).fill(null)
  #target: number | null = null
  #heartRate = 85
  #seconds = 0

  /** @param tell Called when the trainer starts to hold a target power, and when it stops doing so. */
  constructor(private readonly tell: (change: string) => void = () => {}) {}

  readonly rrIntervals = {
    open: () => ({ take: () => (this.#state.value.heartRate ? [Math.round(60_000 / this.#heartRate)] : null), close() {} }),
  }

  /** The simulated trainer, as the code of a ride controls it. */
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

  /** Simulates another second on the bike. */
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
