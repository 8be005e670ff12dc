import { action, makeObservable, observable, observableRef } from 'mobx'
import type { TaggedLoggerFactory } from '../core/logging/tagged-logger'
import type { SimpleEmitter } from '../core/simple-emitter'
import type { DeviceState } from '../devices/model/active-device-subject'
import { type RideSecond, TickStatus } from '../domain/rides/file/ride-lines'
import type { CourseAtTick, TargetPower } from './course/course-at-tick'
import { IntervalCompletionTracker, type PlayedIntervalSummary, type RecordedTick, trackIntervals } from './interval-summaries'
import { WorkoutSummary } from './workout-summary'

/** Functions that this file needs from the state of the ride. */
export interface TickRecorderCapabilities {
  /** FTP in watts from which stress score and the like are computed. */
  getFtp(): number
  getCourse(): CourseAtTick | null
  onIntervalSummaryUpdated(summary: PlayedIntervalSummary): void
}

/** Keeps the ridden seconds in memory, so that screens can show them. `RidePersistence` writes them to the disk. */
export class TickRecorder {
  /** The ridden seconds of the workout in their order, each only once. */
  readonly recordedTicks = observable.array<RecordedTick>([], { deep: false })
  lastPlayedTick: number | null = null
  currentIntervalSummary: PlayedIntervalSummary | null = null
  readonly workoutSummary: WorkoutSummary
  readonly #completions = new IntervalCompletionTracker()
  #currentInterval?: (tick: number) => PlayedIntervalSummary | null

  constructor(
    loggers: Pick<TaggedLoggerFactory, 'makeTaggedLogger'>,
    /** Computes during a ramp test which FTP the rider would get. Undefined for other rides. */
    readonly rollingFtpSuggestionCalculator: { onTick(ticks: readonly RecordedTick[], ftp: number): void } | undefined,
    private readonly capabilities: TickRecorderCapabilities,
  ) {
    this.workoutSummary = new WorkoutSummary(loggers.makeTaggedLogger('WorkoutSummary'))
    makeObservable(this, {
      lastPlayedTick: observable,
      currentIntervalSummary: observableRef,
      markTickPlayed: action,
      recordTick: action,
      recordPreviouslyRecordedData: action,
      deleteTicksAfter: action,
      onTickToDisplayChanged: action,
    })
  }

  get intervalCompletedEvents(): SimpleEmitter<PlayedIntervalSummary> {
    return this.#completions.intervalCompletedEvents
  }

  markTickPlayed(tick: number) {
    this.lastPlayedTick = tick
  }

  /** Records a ridden second of the workout. If the rider went back, it replaces the earlier seconds from there on. */
  recordTick(tick: number, deviceState: DeviceState, targetWatts: TargetPower) {
    this.deleteTicksAfter(tick - 1)
    const { cadence, heartRate, instantaneousPower: power, speed } = deviceState
    const { leftWatts: leftTargetPower, rightWatts: rightTargetPower } = targetWatts
    this.recordedTicks.push({ ticks: tick, cadence, heartRate, power, speed, leftTargetPower, rightTargetPower })
    const ftp = this.capabilities.getFtp()
    this.workoutSummary.onTick(this.recordedTicks, ftp)
    this.rollingFtpSuggestionCalculator?.onTick(this.recordedTicks, ftp)
  }

  notifyTickRecorded(tick: number) {
    this.#completions.onTickRecorded(this.capabilities.getCourse(), tick, this.recordedTicks)
  }

  /** Adds the seconds from the ride's file if an interrupted ride continues. */
  recordPreviouslyRecordedData(seconds: readonly RideSecond[]) {
    const ridden = seconds.filter(({ status }) => status !== TickStatus.Paused)
    this.recordedTicks.replace(
      ridden.map(({ ticks, cadence, heartRate, power, speed, startTargetPower, targetPower }) => {
        return { ticks, cadence, heartRate, power, speed, leftTargetPower: startTargetPower, rightTargetPower: targetPower }
      }),
    )
    this.workoutSummary.onTicksAltered(this.recordedTicks, this.capabilities.getFtp())
  }

  deleteTicksAfter(tick: number) {
    const kept = this.recordedTicks.findLastIndex(({ ticks }) => ticks <= tick) + 1
    if (kept === this.recordedTicks.length) return
    this.recordedTicks.length = kept
    this.workoutSummary.onTicksAltered(this.recordedTicks, this.capabilities.getFtp())
  }

  /** Called when the workout has changed. The averages of its intervals are computed anew. */
  rebuildTracker(course: CourseAtTick) {
    this.#currentInterval = trackIntervals(course, this.recordedTicks)
  }

  onTickToDisplayChanged(tick: number | null) {
    const summary = tick === null ? null : (this.#currentInterval?.(tick) ?? null)
    if (!summary) return
    this.currentIntervalSummary = summary
    this.capabilities.onIntervalSummaryUpdated(summary)
  }
}
