import type { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { DisposerBag } from '../core/disposer-bag'
import { describeError } from '../core/logging/errors'
import type { TaggedLogger, TaggedLoggerFactory } from '../core/logging/tagged-logger'
import { ObservableValue } from '../core/observable-value'
import { SimpleEmitter } from '../core/simple-emitter'
import type { Beats, Moment } from '../platform/node/beat'

const normalSpeed = 1000
const turboSpeed = 100
/**
 * How often per second of the workout the clock checks whether the next one is due. A workout can be played faster, but its seconds last at
 * least 10 ms, so that the checks are at least 1 ms apart.
 */
const looksPerTick = 10
/** If two signals of the timer are further apart than this (in milliseconds), the computer slept in between. */
const sleep = 10_000

/** Creates the clock that plays the seconds of a workout. It calls `subscribeToDispose` to be told when the ride is over. */
export class PlayerClockFactory {
  constructor(
    private readonly messageBus: Pick<MessageBus, 'subscribe'>,
    private readonly loggers: Pick<TaggedLoggerFactory, 'makeTaggedLogger'>,
    private readonly beats: Beats,
  ) {}

  create(subscribeToDispose: (listener: () => void) => void, firstTick: number): IntervalWorkoutPlayerClock {
    const log = this.loggers.makeTaggedLogger('IntervalWorkoutPlayerClock')
    const clock = new IntervalWorkoutPlayerClock(firstTick, this.beats, this.messageBus, log)
    subscribeToDispose(() => clock.dispose())
    return clock
  }
}

/**
 * Plays a workout second by second (each is called a tick). If the page was blocked, all missed seconds are played at once. If a listener
 * throws, that's logged, and the others are still called.
 */
export class IntervalWorkoutPlayerClock {
  /** Time for which the last played second of the workout was due; null after a stop. These times have equal distances. */
  lastTickTimestamp: Date | null = null
  readonly #nextTick: ObservableValue<number>
  readonly #ticks = new SimpleEmitter<number>()
  readonly #pausedTicks = new SimpleEmitter<Date>()
  readonly #subscriptions = new DisposerBag()
  #msBetweenTicks = normalSpeed
  #stopRun?: () => void
  #stopPausedRecording?: () => void

  constructor(
    firstTick: number,
    private readonly beats: Beats,
    messageBus: Pick<MessageBus, 'subscribe'>,
    private readonly log: TaggedLogger,
  ) {
    this.#nextTick = new ObservableValue(firstTick)
    this.#subscriptions.add(messageBus.subscribe(MessageType.ToggleTurboMode, () => this.#toggleTurboMode()))
  }

  get msBetweenTicks(): number {
    return this.#msBetweenTicks
  }

  get nextTick(): number {
    return this.#nextTick.value
  }

  onTick(listener: (tick: number) => void): () => void {
    return this.#ticks.subscribe(listener)
  }

  /** Calls the listener once a second while the ride is paused. */
  onPausedRecordingTick(listener: (at: Date) => void): () => void {
    return this.#pausedTicks.subscribe(listener)
  }

  /** Calls the listener with the workout's next second, at once and whenever it changes. */
  onNextTickChange(listener: (tick: number) => void): () => void {
    return this.#nextTick.subscribe(listener)
  }

  start() {
    this.log.logWithoutIndexing('Starting workout player clock')
    this.#stop()
    this.#run()
  }

  startPausedRecording() {
    this.log.logWithoutIndexing('Pausing workout player clock; starting paused-recording timer')
    this.#stop()
    this.#stopPausedRecording = this.#startTimer(1000, ({ date }) =>
      this.#pausedTicks.emit(new Date(date), (error) => this.#failed('a second of the pause', error)),
    )
  }

  pause() {
    this.log.logWithoutIndexing('Pausing/stopping workout player clock')
    this.#stop()
  }

  /** Continues the ride at this second of the workout. It's played when the next second would have been due. */
  seek(tick: number) {
    this.#nextTick.emit(tick, (error) => this.#failed(`the change to tick ${tick}`, error))
  }

  /** Sets how many milliseconds a second of the workout lasts. Fewer than 1000 play the workout faster. */
  setClockSpeed(ms: number) {
    if (ms < looksPerTick)
      this.log.logWithoutIndexing(
        `Requested speed is faster than the sample rate. Setting speed to the sample rate, instead. Requested speed: ${ms}`,
      )
    this.#msBetweenTicks = Math.max(ms, looksPerTick)
    if (this.#stopRun) this.#run()
  }

  dispose() {
    this.#stop()
    this.#subscriptions.dispose()
  }

  #toggleTurboMode() {
    const isOn = this.#msBetweenTicks === normalSpeed
    this.setClockSpeed(isOn ? turboSpeed : normalSpeed)
    this.log.logWithoutIndexing(`Turbo mode ${isOn ? 'ON' : 'OFF'}`)
  }

  /** Starts the clock. Second 0 of the workout is played at once, any other first second after a pause of one second. */
  #run() {
    this.#endRun()
    const period = this.#msBetweenTicks
    const atOnce = this.nextTick === 0 ? 1 : 0
    let first: Moment | undefined
    let last: Moment | undefined
    let played = 0

    const stop = this.#startTimer(period / looksPerTick, (now) => {
      first ??= now
      if (last && hasSleptBetween(last, now)) {
        this.log.log(`The computer has slept before tick ${this.nextTick}`)
        return this.#run()
      }
      last = now
      const due = Math.floor((now.running - first.running) / period) + atOnce
      if (due > played + 1) this.log.log(`Behind schedule. elapsedRealTicks: ${due} playerTicks: ${played} delta: ${due - played}`)
      const before = played
      for (; played < due && this.#stopRun === stop; played++) {
        const { lastTickTimestamp } = this
        this.#play(lastTickTimestamp ? new Date(lastTickTimestamp.getTime() + period) : new Date(now.date))
      }
      if (played > before + 1) this.log.log(`Ran ${played - before} ticks to catch up`)
    })
    this.#stopRun = stop
  }

  #play(timestamp: Date) {
    const tick = this.nextTick
    this.lastTickTimestamp = timestamp
    this.#ticks.emit(tick, (error) => this.#failed(`tick ${tick}`, error))
    this.seek(tick + 1)
  }

  #stop() {
    this.#endRun()
    this.#stopPausedRecording?.()
    this.#stopPausedRecording = undefined
  }

  #endRun() {
    this.#stopRun?.()
    this.#stopRun = undefined
    this.lastTickTimestamp = null
  }

  /** Calls `work` at each signal of a timer. Signals that are still on their way when the timer is stopped are ignored. */
  #startTimer(every: number, work: (now: Moment) => void): () => void {
    let isOn = true
    const ended = this.beats.start(every, (now) => {
      if (isOn) work(now)
    })
    return () => {
      isOn = false
      void ended.then((end) => end())
    }
  }

  #failed(during: string, error: unknown) {
    this.log.logWithIndexing(`A listener failed at ${during}. ${describeError(error)}`)
  }
}

/**
 * True if the computer slept between two signals of the timer. Both of its clocks are compared, as some systems stop one of them during
 * sleep. A date that was set back is ignored.
 */
const hasSleptBetween = (last: Moment, now: Moment) => now.running - last.running > sleep || now.date - last.date > sleep
