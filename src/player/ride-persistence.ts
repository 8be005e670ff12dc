import type { ExtendInterval } from '../domain/rides/course'
import type { RiddenCourse } from '../domain/rides/rewrite-ride-file'
import type { RideData } from '../domain/rides/ride-file'
import type { RideTickData } from '../domain/rides/ride-tick-writer'
import type { RecommendationReason } from '../enums/planning'
import type { ControlMessage, PlayerInternalEvent, StageRecord } from './commands'
import type { PowerSource } from './power-source-credit'

/** Answers a function that ends the subscription. */
type Subscribe<Value = void> = (listener: (value: Value) => void) => () => void

/** A ride that is to be recorded, and what its player tells of it. */
export interface RecordedRide {
  readonly guid: string
  /** The planned activity that the ride may complete. */
  readonly plannedActivityIdToAssociate: string | null
  readonly recommendationReason: RecommendationReason | null
  readonly groupSessionInfo: { readonly id: string } | null
  /** In watts. Figures of the ride are reckoned by it, whatever the rider's FTP becomes. */
  readonly initialFtpForCalculations: number
  /** What the file of a resumed ride holds. */
  readonly previouslyRecordedData: RideData | null
  readonly memberSnapshot: { readonly id: number; readonly ftp: number; readonly username: string }
  readonly rrIntervals: RrIntervalSource
  /** At once and at each change. */
  readonly subscribeToCourse: Subscribe<RecordedCourse>
  readonly subscribeToWorkoutStartedFirstTime: Subscribe
  readonly subscribeToPlayerDiscarded: Subscribe
  readonly subscribeToWorkoutCompleted: Subscribe<StageRecord>
  readonly subscribeToControlMessages: Subscribe<ControlMessage>
  readonly subscribeToInternalEvents: Subscribe<PlayerInternalEvent>
  readonly subscribeToWillTick: Subscribe<RecordedTick>
  readonly subscribeToExtendIntervalCommitted: Subscribe<Pick<ExtendInterval, 'start' | 'duration' | 'undo'>>
  readonly subscribeToPausedRecordingTick: Subscribe<PausedSample>
  readonly subscribeToDispose: Subscribe
}

export interface RecordedCourse extends RiddenCourse {
  readonly basedOnFtp: number
  readonly isRampTest: boolean
  /** Set once the ramp test has one. */
  readonly rampTestCooldown?: unknown
}

export interface RecordedTick {
  readonly tick: number
  readonly timestamp: Date
  /** Not rounded yet. */
  readonly targetWatts: { readonly leftWatts: number | null; readonly rightWatts: number | null }
  readonly deviceState: {
    readonly cadence: number | null
    readonly heartRate: number | null
    readonly speed: number | null
    readonly instantaneousPower: number | null
    readonly powerSource: PowerSource | null
  }
}

export interface PausedSample {
  readonly timestamp: Date
  readonly heartRate: number | null
  readonly cadence: number | null
  readonly speed: number | null
  readonly power: number | null
}

/** The times between heartbeats, in milliseconds. */
export interface RrIntervalSource {
  open(): {
    /** Those that came since the last call; null without any. */
    take(): number[] | null
    close(): void
  }
}

/** The recording of one ride. */
export interface RidePersistence {
  /** Grows with the ride. */
  readonly tickData: RideTickData
  /** Completes with "flushed" when all that has happened so far is stored. */
  flushed(): Promise<'flushed' | 'disposed'>
}
