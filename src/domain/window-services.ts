import { Container } from 'inversify'
import { computed } from 'mobx'
import { MessageBus } from '../core/bus/message-bus'
import { groupBy } from '../core/group-by'
import { logger } from '../core/logging/tagged-logger'
import { derived, each, one, type Token, token } from '../core/services'
import { EntityChangeManager } from '../db/changes'
import { lazyEntity } from '../db/lazy-entity'
import {
  CyclingProgressionLevelRepository,
  CyclingProgressionLevelsHistoryRepository,
  MemberWorkoutRepository,
  PartialWorkoutRepository,
  TrainerRepository,
  WorkoutFavoriteRepository,
  WorkoutLevelViewRepository,
  WorkoutTranslationRepository,
} from '../db/repositories'
import type { PlannedActivity } from '../db/tables/planning'
import { LanguageService } from '../members/locale/language-services'
import { MemberService } from '../members/member-service'
import { ISyncService } from '../members/sync-requests'
import { DomainDbContext } from './context'
import { CalibrationStore } from './devices/calibration'
import { DeviceDetailService } from './devices/details'
import { DeviceNameService } from './devices/names'
import { DeviceSettingsStore } from './devices/power-match'
import { TrainerModeService } from './devices/trainer-mode'
import type { Credentials } from './entity-store'
import { CyclingProgressionLevelsHistoryService } from './progression/history'
import { CyclingProgressionLevelService } from './progression/levels'
import { PostWorkoutProgressionLevelChangeService } from './progression/projected-changes'
import { RideImages } from './rides/images'
import { ActivityDataService } from './rides/ride-file'
import { RideUpdates } from './rides/ride-updates'
import type { RideRelations } from './rides/workout-record'
import { WorkoutRecordRepository } from './rides/workout-record-repository'
import { WorkoutRecordService } from './rides/workout-record-service'
import { WorkoutRecordStore } from './rides/workout-record-store'
import { TrainerService } from './trainers'
import { MemberWorkoutService, PartialWorkoutService, WorkoutFavoriteService, WorkoutService } from './workouts/services'
import { MemberWorkoutStore, WorkoutStore } from './workouts/stores'
import { WorkoutTranslations } from './workouts/translations'
import { WorkoutDataRepository } from './workouts/workout-data-repository'
import { WorkoutLevelService } from './workouts/workout-levels'

const ICredentialService = token<Credentials & { readonly isInitialized: boolean }>('ICredentialService')
const following = [MessageBus, ICredentialService, EntityChangeManager] as const

/** Planned activities and levels know rides, too, so they are looked up when they are needed. */
const relationsWith = <T>(workouts: Token<T>, find: (workouts: T, workoutId: number) => ReturnType<RideRelations['workout']>) =>
  derived(Container, (container): RideRelations => {
    // Not every window has a calendar.
    const plannedActivities = () => container.get<PlannedActivities>(IPlannedActivities, { optional: true })
    // Every ride of a calendar asks, so nobody searches the whole list.
    const plannedByRide = computed(() => groupBy(plannedActivities()?.entityList ?? [], (activity) => activity.workoutRecordId))
    return {
      workout: (workoutId) => find(container.get(workouts), workoutId),
      plannedActivity: (rideId) => plannedByRide.get().get(rideId)?.[0] ?? null,
      loadPlannedActivities: async () => plannedActivities()?.load(),
      progressionChange: (rideId) => container.get(CyclingProgressionLevelsHistoryService).getProgressionChange(rideId),
      get timeZone() {
        return container.get(MemberService).timezoneId
      },
      get language() {
        return container.get(LanguageService).selectedLanguage
      },
    }
  })

interface PlannedActivities {
  readonly entityList: readonly PlannedActivity[]
  load(): Promise<void>
}
const IPlannedActivities = token<PlannedActivities>('PlannedActivityService')

/** For windows that work with the signed-in member. */
export const domainOfMember = [
  one(WorkoutTranslations, [MemberService, WorkoutTranslationRepository, EntityChangeManager]),
  one(WorkoutLevelService, [WorkoutLevelViewRepository, ...following]),
  one(WorkoutService, [WorkoutDataRepository, ...following, MemberService, WorkoutTranslations, WorkoutLevelService]),
  one(PartialWorkoutService, [PartialWorkoutRepository, ...following, WorkoutService, WorkoutLevelService]),
  one(MemberWorkoutService, [MemberWorkoutRepository, ...following, WorkoutService, PartialWorkoutService]),
  one(WorkoutFavoriteService, [WorkoutFavoriteRepository, ...following]),
  one(WorkoutRecordService, [
    WorkoutRecordRepository,
    ...following,
    relationsWith(PartialWorkoutService, (workouts, id) => lazyEntity(workouts, id)),
    ISyncService,
  ]),
  one(CyclingProgressionLevelService, [CyclingProgressionLevelRepository, ...following]),
  one(CyclingProgressionLevelsHistoryService, [
    CyclingProgressionLevelsHistoryRepository,
    ...following,
    DomainDbContext,
    WorkoutRecordService,
    PartialWorkoutService,
    WorkoutLevelService,
  ]),
  one(PostWorkoutProgressionLevelChangeService, [
    CyclingProgressionLevelsHistoryService,
    MemberService,
    logger('PostWorkoutProgressionLevelChangeService'),
  ]),
  one(TrainerService, [TrainerRepository, ...following]),
  each(DeviceDetailService, [DomainDbContext]),
  each(DeviceNameService, [DomainDbContext, MemberService]),
  each(DeviceSettingsStore, [DomainDbContext, MemberService]),
  each(CalibrationStore, [DomainDbContext, MemberService]),
  each(TrainerModeService, [DomainDbContext, MemberService]),
]

/** For the main window, whose screens can't wait. */
export const stores = [
  one(WorkoutStore, [DomainDbContext, MemberService, MessageBus, WorkoutTranslations]),
  one(MemberWorkoutStore, [DomainDbContext, MemberService, MessageBus, WorkoutStore]),
  one(WorkoutRecordStore, [
    DomainDbContext,
    MemberService,
    MessageBus,
    WorkoutRecordRepository,
    relationsWith(WorkoutStore, (workouts, id) => workouts.getOrFetch(id)),
    logger('WorkoutRecordStore'),
  ]),
  one(RideUpdates, [WorkoutRecordStore, ActivityDataService, RideImages, ISyncService]),
]
