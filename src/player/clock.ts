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
/** The clock looks ten times a tick whether one is due, and no more often than every millisecond. */
const looksPerTick = 10
/** Beats further apart than this, in milliseconds, had a sleeping computer between them. */
const sleep = 10_000

/** Makes the clock of a ride. `subscribeToDispose` tells it when the ride is over. */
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
 * Turns real time into ticks, the seconds of a workout. A page that was blocked plays those it has missed in one go. A listener
 * that fails is logged and holds up neither the others nor the ride.
 */
export class IntervalWorkoutPlayerClock {
  /** Of the tick being played, or played last, since the clock was started. Ticks of one run are exactly a period apart. */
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

  /** Once a second while the ride is paused. */
  onPausedRecordingTick(listener: (at: Date) => void): () => void {
    return this.#pausedTicks.subscribe(listener)
  }

  /** At once, too. */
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

  /** The tick comes when the next one would have been due. */
  seek(tick: number) {
    this.#nextTick.emit(tick, (error) => this.#failed(`the change to tick ${tick}`, error))
  }

  /** In milliseconds a tick. */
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

  /** Tick 0 is played at once, any other when a whole period has passed. */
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

  /** Beats that are still on their way when the timer is stopped don't count. */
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

/** Some systems stop the running time of a sleeping computer. A date that was set back says nothing. */
const hasSleptBetween = (last: Moment, now: Moment) => now.running - last.running > sleep || now.date - last.date > sleep
