import { logger } from '../core/logging/tagged-logger'
import { each, one } from '../core/services'
import { MemberService } from '../members/member-service'
import { ISyncService } from '../members/sync-requests'
import { DomainDbContext } from './context'
import { CalibrationStore } from './devices/calibration'
import { DeviceDetailService } from './devices/details'
import { DeviceNameService } from './devices/names'
import { DeviceSettingsStore } from './devices/power-match'
import { TrainerModeService } from './devices/trainer-mode'
import { CyclingProgressionLevelsHistoryService } from './progression/history'
import { CyclingProgressionLevelService } from './progression/levels'
import { PostWorkoutProgressionLevelChangeService } from './progression/projected-changes'
import { ActivityDataService } from './rides/file/ride-file'
import { RideImages } from './rides/pictures/images'
import { RideUpdates } from './rides/ride-updates'
import { WorkoutRecordRepository } from './rides/workout-record-repository'
import { WorkoutRecordService } from './rides/workout-record-service'
import { WorkoutRecordStore } from './rides/workout-record-store'
import { TrainerService } from './trainers'
import { MemberWorkoutService, WorkoutFavoriteService, WorkoutService } from './workouts/services'
import { MemberWorkoutStore, WorkoutStore } from './workouts/stores'
import { WorkoutLevelService } from './workouts/workout-levels'

/** Services for windows in which a member is signed in. */
export const domainOfMember = [
  one(WorkoutLevelService, [DomainDbContext]),
  one(WorkoutService, [DomainDbContext]),
  one(MemberWorkoutService, [DomainDbContext, logger('MemberWorkoutService')]),
  one(WorkoutFavoriteService, [DomainDbContext]),
  one(WorkoutRecordService, [DomainDbContext]),
  one(CyclingProgressionLevelService, [DomainDbContext]),
  one(CyclingProgressionLevelsHistoryService, [DomainDbContext]),
  one(PostWorkoutProgressionLevelChangeService, [
    CyclingProgressionLevelsHistoryService,
    MemberService,
    logger('PostWorkoutProgressionLevelChangeService'),
  ]),
  one(TrainerService, [DomainDbContext]),
  each(DeviceDetailService, [DomainDbContext, logger('DeviceDetailService')]),
  each(DeviceNameService, [DomainDbContext, MemberService]),
  each(DeviceSettingsStore, [DomainDbContext, MemberService]),
  each(CalibrationStore, [DomainDbContext, MemberService]),
  each(TrainerModeService, [DomainDbContext, MemberService]),
]

/** Rows of the database for the main window, whose screens can't wait until they are read. */
export const stores = [
  one(WorkoutStore, [DomainDbContext]),
  one(MemberWorkoutStore, [DomainDbContext]),
  one(WorkoutRecordStore, [DomainDbContext, WorkoutRecordRepository]),
  one(RideUpdates, [WorkoutRecordStore, ActivityDataService, RideImages, ISyncService]),
]
