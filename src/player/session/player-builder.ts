/*
 * Puts together the workout player for one ride from services that outlive it. The builder takes
 * the signed-in member first, then makes a sync object tied to that member and to the player's
 * disposal, and hands it to the player by way of the ride persistence factory. The sync object
 * needs the disposal promise before the player exists, so the promise is created early and
 * connected to the player at the end.
 */
import type { MessageBus } from '../../core/bus/message-bus'
import type { LoggingToMessageBus, TaggedLoggerFactory } from '../../core/logging/tagged-logger'
import type { ActiveDeviceSubject } from '../../devices/model/active-device-subject'
import type { RideClassificationService } from '../../domain/rides/survey/classification'
import type { MemberService } from '../../members/member-service'
import type { MemberSettingService } from '../../members/member-settings'
import type { PlannedActivity } from '../../planning/planned-activity'
import type { SyncServiceProxy } from '../../sync/service/sync-service-proxy'
import type { PlayerClockFactory } from '../clock'
import { DynamicCourseFactory } from '../course/dynamic-course'
import type { MockRideOptions } from '../mock-ride'
import type { PlannedRideMatcher } from '../planned-ride'
import { createWorkoutPlayer, type PlayerInitResult, type WorkoutPlayer } from '../player-core'
import { PlayerLogger } from '../player-logger'
import { RidePersistenceFactory, type RidePersistenceServices } from '../ride-persistence'
import { SyncMessagingService } from '../ride-sync'
import { TrainerControlFactory, type TrainerServices } from '../trainer-control'

/** Services that all rides in a window share. */
export interface PlayerServices {
  readonly messageBus: MessageBus
  readonly loggers: TaggedLoggerFactory
  readonly logFiles: LoggingToMessageBus
  /**
   * Read in two ways: `loggedInMember` once when a build starts, and `current` again at each later
   * check of the session.
   */
  readonly members: MemberService
  readonly settings: MemberSettingService
  readonly syncService: SyncServiceProxy
  readonly activeDevices: ActiveDeviceSubject
  readonly trainers: TrainerServices
  readonly clocks: PlayerClockFactory
  readonly classification: RideClassificationService
  readonly plannedActivities: PlannedRideMatcher<PlannedActivity>
  /**
   * The part of the persistence services that comes ready-made; `build` adds the rest, such as the
   * ride's own sync object and notices. Its `rides` also goes to the sync object, which writes the
   * motivation answer through it.
   */
  readonly recording: Pick<RidePersistenceServices, 'systemInfo' | 'files' | 'rides' | 'storage' | 'rewriter' | 'images'>
}

/** Functions that the ride's screen provides for the workout player. */
export interface PlayerSurroundings extends Pick<RidePersistenceServices, 'notices'> {
  /** Updates the advice whether the member should rest today, which may depend on this ride. */
  refreshDayStatus(rideGuid: string): Promise<unknown>
}

/** Creates the workout player for one ride, with its own recording and its own control of the trainer. */
export class PlayerBuilder {
  constructor(private readonly services: PlayerServices) {}

  async build(
    initResult: PlayerInitResult,
    { notices, refreshDayStatus }: PlayerSurroundings,
    shouldMockRide: MockRideOptions | null = null,
  ): Promise<WorkoutPlayer> {
    const { messageBus, loggers, logFiles, members, settings, syncService, trainers, recording, plannedActivities } = this.services
    // Kept for as long as the sync object lives, as the member to compare with. The player itself
    // gets a snapshot of the id, FTP and username taken during the build.
    const member = members.loggedInMember
    // The empty function gives the variable a value that TypeScript accepts. The promise's
    // executor runs synchronously, so `disposed` is already the real `resolve` after the next
    // line.
    let disposed = () => {}
    const playerDisposed = new Promise<void>((resolve) => (disposed = resolve))
    const log = loggers.makeTaggedLogger('WorkoutPlayerSession')
    // Compares object identity, not ids. If `members.current` becomes a different object, even one
    // with the same id, post-ride requests of this ride are refused.
    const isCurrent = () => members.current === member
    const sync = new SyncMessagingService(syncService, recording.rides, settings, isCurrent, playerDisposed, refreshDayStatus, log)
    log.logWithoutIndexing('creating in process player')
    const player = await createWorkoutPlayer({
      memberSnapshot: { id: member.id, ftp: member.ftp, username: member.username },
      initResult,
      messageBus,
      shouldMockRide,
      logger: new PlayerLogger(loggers.makeTaggedLogger('WorkoutPlayer')),
      activeDeviceSubject: this.services.activeDevices,
      dynamicCourseFactory: new DynamicCourseFactory(loggers),
      ridePersistenceFactory: new RidePersistenceFactory({
        ...recording,
        messageBus,
        loggers,
        logFiles,
        sync,
        notices,
        plannedActivities,
      }),
      trainerControlFactory: new TrainerControlFactory(loggers, messageBus, members, trainers),
      workoutPlayerClockFactory: this.services.clocks,
      classificationService: this.services.classification,
      memberService: members,
    })
    // Resolves `playerDisposed`. Until then, a post-discard sync requested from the sync object
    // stays pending, so the full sync can't start while the player is still in use.
    player.onDispose(disposed)
    return player
  }
}
