import { MessageBus } from '../core/bus/message-bus'
import type { Clock } from '../core/clock'
import { FileSystem } from '../core/files/file-system'
import { ObservableValue } from '../core/observable-value'
import { SimpleEmitter } from '../core/simple-emitter'
import { EntityChangeManager } from '../db/changes'
import type { NodeDbConnection } from '../db/node-connection'
import { RideFileRewriter } from '../domain/rides/file/rewrite-ride-file'
import { ActivityDataService } from '../domain/rides/file/ride-file'
import { RideImages } from '../domain/rides/pictures/images'
import { RideStorage } from '../domain/rides/ride-storage'
import { WorkoutRecordRepository } from '../domain/rides/workout-record-repository'
import { MemberSettingRepository } from '../members/member-setting-repository'
import { type Files, filesUnder } from '../platform/node/files'
import { CompletionType, type ControlMessage, type PlayerInternalEvent, PlayerMessage, PlayerStageType, type StageRecord } from './commands'
import { type CourseAtTick, makeCourseAtTick } from './course/course-at-tick'
import {
  type RecordedRide,
  type RidePersistence,
  RidePersistenceFactory,
  type RidePersistenceServices,
  type TickToRecord,
} from './ride-persistence'

/** For tests: services for recording a ride, with real files and a real database. Calls to all other services are collected in `heard`. */
export function recordingIn(
  folder: string,
  connection: NodeDbConnection,
  others: Partial<RidePersistenceServices> = {},
  files: Files = filesUnder(folder),
) {
  const heard: unknown[][] = []
  const hear =
    (name: string) =>
    async (...values: unknown[]) =>
      void heard.push([name, ...values])
  const fileSystem = new FileSystem(files)
  const changes = new EntityChangeManager(new MessageBus(), console.error)
  const settings = new MemberSettingRepository(connection, changes)
  const write = (...values: unknown[]) => void heard.push(['log', values.join(' ')])
  const log = { log: write, logWithIndexing: write, logWithoutIndexing() {} } as any
  const loggers = { makeTaggedLogger: () => log }
  const rides = new WorkoutRecordRepository(connection, changes, settings, log)
  const storage = new RideStorage(rides, settings, fileSystem, { isWindows: false })
  const data = new ActivityDataService(fileSystem)
  const services: RidePersistenceServices = {
    messageBus: { publish: hear('bus') as any },
    systemInfo: { appVersion: '1.0', osName: 'Linux', osVersion: '6' },
    files: fileSystem,
    rides,
    storage,
    loggers,
    rewriter: new RideFileRewriter(loggers, data, storage),
    images: new RideImages(fileSystem),
    logFiles: { startNewLogFile: hear('new log') },
    sync: { requestPostDiscardSync: hear('sync after discard'), requestPostRideSync: hear('sync after ride') },
    plannedActivities: { associate: hear('planned'), removeRideAssociationByRideId: hear('not planned') },
    notices: { show: hear('notice') },
    ...others,
  }
  return { services, heard, rides, settings, data, fileSystem, names: (heard: unknown[][]) => heard.map(([name]) => name) }
}

export const simpleCourse = (length = 600, others: Partial<CourseAtTick> = {}): CourseAtTick =>
  makeCourseAtTick({
    workoutId: 12,
    sparsePoints: [
      { seconds: 0, ftpPercent: 50 },
      { seconds: length, ftpPercent: 50 },
    ],
    intervals: [{ name: 'Workout', start: 0, end: length, isFake: false, isTest: false }],
    basedOnFtp: 200,
    trainerModes: [],
    workoutTexts: [],
    isRampTest: false,
    intensity: 100,
    ...others,
  })

/** For tests of the recording: simulates what happens in a ride. */
export class TestPlayer {
  readonly course: ObservableValue<CourseAtTick>
  readonly recording: RidePersistence
  readonly #start = new SimpleEmitter()
  readonly #discarded = new SimpleEmitter()
  readonly #completed = new SimpleEmitter<StageRecord>()
  readonly #messages = new SimpleEmitter<ControlMessage>()
  readonly events = new SimpleEmitter<PlayerInternalEvent>()
  readonly #ticks = new SimpleEmitter<TickToRecord>()
  readonly extensions = new SimpleEmitter<{ start: number; duration: number; undo: boolean }>()
  readonly #pauses = new SimpleEmitter<any>()
  readonly #disposed = new SimpleEmitter()

  constructor(course: CourseAtTick, services: RidePersistenceServices, ride: Partial<RecordedRide> = {}, clock?: Clock) {
    this.course = new ObservableValue(course)
    const listen =
      <T>(emitter: { subscribe(listener: (value: T) => void): () => void }) =>
      (listener: (value: T) => void) =>
        emitter.subscribe(listener)
    this.recording = new RidePersistenceFactory(services, clock).makeRidePersistence({
      guid: 'ride',
      plannedActivityIdToAssociate: null,
      recommendationReason: null,
      groupSessionInfo: null,
      previouslyRecordedData: null,
      initialFtpForCalculations: 200,
      memberSnapshot: { id: 7, ftp: 200, username: 'Rider' },
      rrIntervals: { open: () => ({ take: () => null, close() {} }) },
      subscribeToCourse: listen(this.course),
      subscribeToWorkoutStartedFirstTime: listen(this.#start),
      subscribeToPlayerDiscarded: listen(this.#discarded),
      subscribeToWorkoutCompleted: listen(this.#completed),
      subscribeToControlMessages: listen(this.#messages),
      subscribeToInternalEvents: listen(this.events),
      subscribeToWillTick: listen(this.#ticks),
      subscribeToExtendIntervalCommitted: listen(this.extensions),
      subscribeToPausedRecordingTick: listen(this.#pauses),
      subscribeToDispose: listen(this.#disposed),
      ...ride,
    })
  }

  start() {
    this.#start.emit()
  }

  /** Simulates a second of the ride, by default at 150 W. A different power for each second makes them distinguishable. */
  tick(tick: number, power = 150) {
    const powerSource = { id: 'a', name: 'Crank', kind: 'powerMeter' } as const
    this.#ticks.emit({
      tick,
      timestamp: new Date(Date.UTC(2024, 2, 5, 18) + tick * 1000),
      targetWatts: this.course.value.targetPowerAtTickUnrounded(tick),
      deviceState: { cadence: 90, heartRate: 120, speed: 36, instantaneousPower: power, powerSource },
    })
  }

  ticks(from: number, to: number) {
    for (let tick = from; tick <= to; tick++) this.tick(tick)
  }

  pause() {
    this.#pauses.emit({ timestamp: new Date(Date.UTC(2024, 2, 5, 20)), heartRate: 100, cadence: null, speed: null, power: null })
  }

  answerFtp(recommendedFtp: number, accept = true) {
    this.#messages.emit({ type: PlayerMessage.FtpPromptResponse, accept, recommendedFtp })
  }

  complete(completionType = CompletionType.UserRequested) {
    this.#completed.emit({ stage: PlayerStageType.WorkoutComplete, completionType })
  }

  discard() {
    this.#discarded.emit()
  }

  dispose() {
    this.#disposed.emit()
  }
}
