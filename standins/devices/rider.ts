import type { Load } from './link'

/** What the simulated rider and the bike do at a moment. */
export interface Ride {
  /** Power in watts, as the trainer measures it. */
  power: number
  /** Cadence in turns a minute. */
  cadence: number
  /** Speed of the rear wheel in km/h. */
  speed: number
  /** Heart rate in beats a minute. */
  heartRate: number
  crank: Turns
  wheel: Turns
  heart: Turns
}

/** The number of complete turns or heart beats, and the time at which the last of them was complete, in seconds since the start. */
export interface Turns {
  count: number
  at: number
}

/** Simulates one rider on one bike for all devices: a command to any trainer changes what every device measures. */
export class Rider {
  readonly #now: () => number
  readonly #start: number
  /** The moment for which the fields below hold the rider's values. */
  #at = 0
  #isPedalling = true
  #load: Load = { watts: 150 }
  /** After a new target, the rider's power changes evenly from `from` to that target, beginning at the time `since`. */
  #change = { from: 0, since: 0 }
  #speed = 0
  #heartRate = 70
  readonly #crank = new Turning()
  readonly #wheel = new Turning()
  readonly #heart = new Turning()

  /** @param now Returns the time in milliseconds, which must never go back. */
  constructor(now = () => performance.now()) {
    this.#now = now
    this.#start = now()
  }

  get isPedalling() {
    return this.#isPedalling
  }

  set isPedalling(isPedalling: boolean) {
    if (isPedalling === this.#isPedalling) return
    this.ride()
    this.#isPedalling = isPedalling
    this.#change = { from: 0, since: this.#at }
  }

  get load() {
    return this.#load
  }

  set load(load: Load) {
    this.#change = { from: this.ride().power, since: this.#at }
    this.#load = load
  }

  ride(): Ride {
    const at = (this.#now() - this.#start) / 1000
    const passed = at - this.#at
    this.#at = at
    const cadence = this.#isPedalling ? 90 : 0
    const power = this.#isPedalling ? this.#power() : 0
    // The wheel turns 3.3 times with each turn of the crank, and has a circumference of 2.096 m. So the simulated rider is fast enough for
    // the calibration of any trainer.
    this.#speed = towards(cadence * 3.3 * 2.096 * 0.06, this.#speed, passed / 3)
    if (!this.#isPedalling && this.#speed < 1) this.#speed = 0
    this.#heartRate = towards(70 + power * 0.4, this.#heartRate, passed / 40)
    this.#crank.turn(cadence / 60, passed, at)
    this.#wheel.turn(this.#speed / 3.6 / 2.096, passed, at)
    this.#heart.turn(this.#heartRate / 60, passed, at)
    return {
      power,
      cadence,
      speed: this.#speed,
      heartRate: this.#heartRate,
      crank: this.#crank.turns(),
      wheel: this.#wheel.turns(),
      heart: this.#heart.turns(),
    }
  }

  /** The rider's power in watts. It reaches a new target of the trainer within 1.5 s. */
  #power() {
    const { from, since } = this.#change
    const wanted = 'watts' in this.#load ? this.#load.watts : 60 + 440 * this.#load.resistance
    return from + (wanted - from) * Math.min(1, (this.#at - since) / 1.5)
  }
}

const towards = (goal: number, value: number, passed: number) => goal + (value - goal) * Math.exp(-passed)

class Turning {
  #turns = 0
  #last: Turns = { count: 0, at: 0 }

  turns() {
    return this.#last
  }

  turn(perSecond: number, seconds: number, now: number) {
    this.#turns += perSecond * seconds
    const whole = Math.floor(this.#turns)
    if (whole !== this.#last.count) this.#last = { count: whole, at: now - (this.#turns - whole) / perSecond }
  }
}
