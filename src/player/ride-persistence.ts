import type { MessageBus } from '../core/bus/message-bus'
import { type Clock, systemClock } from '../core/clock'
import type { FileSystem } from '../core/files/file-system'
import type { LoggingToMessageBus, TaggedLoggerFactory } from '../core/logging/tagged-logger'
import type { SystemInfoProvider } from '../core/system-info'
import type { WorkoutRecordRow } from '../db/tables/rides'
import type { ExtendInterval } from '../domain/rides/course'
import type { RideFileRewriter } from '../domain/rides/file/rewrite-ride-file'
import type { RideData } from '../domain/rides/file/ride-file'
import type { RideSecond } from '../domain/rides/file/ride-lines'
import type { RideTickData } from '../domain/rides/file/ride-tick-writer'
import type { RideImages } from '../domain/rides/pictures/images'
import type { RideStorage } from '../domain/rides/ride-storage'
import type { WorkoutRecordRepository } from '../domain/rides/workout-record-repository'
import type { RecommendationReason } from '../enums/planning'
import type { ControlMessage, PlayerInternalEvent, StageRecord } from './commands'
import type { CourseAtTick, TargetPower } from './course/course-at-tick'
import type { PowerSource } from './power-source-credit'
import { RideRecorder } from './ride-recorder'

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
  readonly subscribeToCourse: Subscribe<CourseAtTick>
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

export interface RecordedTick {
  readonly tick: number
  readonly timestamp: Date
  /** Not rounded yet. */
  readonly targetWatts: TargetPower
  readonly deviceState: {
    readonly cadence: number | null
    readonly heartRate: number | null
    readonly speed: number | null
    readonly instantaneousPower: number | null
    readonly powerSource: PowerSource | null
  }
}

export type PausedSample = { readonly timestamp: Date } & Readonly<Pick<RideSecond, 'heartRate' | 'cadence' | 'speed' | 'power'>>

/** The times between heartbeats, in milliseconds. */
export interface RrIntervalSource {
  open(): RrIntervalReader
}

export interface RrIntervalReader {
  /** Those that came since the last call; null without any. */
  take(): readonly number[] | null
  close(): void
}

/** The recording of one ride. */
export interface RidePersistence {
  /** Grows with the ride. */
  readonly tickData: RideTickData
  /** Completes when `tickData` holds every second so far. Doesn't wait for the database. */
  written(): Promise<unknown>
  /** Completes with "flushed" when all that has happened so far is stored. */
  flushed(): Promise<'flushed' | 'disposed'>
}

/** What recording needs of the rest of the application. */
export interface RidePersistenceServices {
  readonly messageBus: Pick<MessageBus, 'publish'>
  readonly systemInfo: Pick<SystemInfoProvider, 'appVersion' | 'osName' | 'osVersion'>
  readonly files: FileSystem
  readonly rides: WorkoutRecordRepository
  readonly storage: RideStorage
  readonly rewriter: Pick<RideFileRewriter, 'rewriteRideFile' | 'summarize'>
  readonly images: Pick<RideImages, 'generateChartImages'>
  readonly loggers: Pick<TaggedLoggerFactory, 'makeTaggedLogger'>
  readonly logFiles: Pick<LoggingToMessageBus, 'startNewLogFile'>
  readonly sync: RideSync
  readonly plannedActivities: PlannedRides
  readonly notices: Notices
}

/** Has the web service learn of what became of a ride. Both fail when it can't be told. */
export interface RideSync {
  requestPostDiscardSync(): Promise<void>
  requestPostRideSync(rideGuid: string, ftpChanged: boolean): Promise<void>
}

/** The calendar's side of a ride. */
export interface PlannedRides {
  /** The ride completes the planned activity, if that is still to be done and near enough. */
  associate(plannedActivityId: string, ride: Pick<WorkoutRecordRow, 'id' | 'dateTime'>): Promise<void>
  removeRideAssociationByRideId(rideId: string): Promise<void>
}

/** The bar at the top of the window. */
export interface Notices {
  show(id: string, props: { type: 'error'; text: string }): void
}

export class RidePersistenceFactory {
  constructor(
    private readonly services: RidePersistenceServices,
    private readonly clock: Clock = systemClock,
  ) {}

  makeRidePersistence(ride: RecordedRide): RidePersistence {
    return new RideRecorder(ride, this.services, this.clock)
  }
}
