import { FileSystem } from '../core/files/file-system'
import { WorkoutFileEncryption } from '../core/files/workout-file-encryption'
import { logger, TaggedLoggerFactory } from '../core/logging/tagged-logger'
import { one } from '../core/services'
import { SystemInfoProvider } from '../core/system-info'
import { changes } from '../db/services'
import { MemberSettingRepository } from '../members/member-setting-repository'
import { RideFileRewriter } from './rides/file/rewrite-ride-file'
import { ActivityDataService } from './rides/file/ride-file'
import { RideImages } from './rides/pictures/images'
import { RideStorage } from './rides/ride-storage'
import { WorkoutRecordRepository } from './rides/workout-record-repository'
import { WorkoutDataRepository } from './workouts/workout-data-repository'

/**
 * Services that every process needs. Those only for windows are in `window-services.ts`, so that the main process doesn't load them and
 * their translations.
 */
export const domain = [
  one(WorkoutDataRepository, [...changes, WorkoutFileEncryption, FileSystem]),
  one(WorkoutRecordRepository, [...changes, MemberSettingRepository, logger('WorkoutRecordRepository')]),
  one(ActivityDataService, [FileSystem]),
  one(RideStorage, [WorkoutRecordRepository, MemberSettingRepository, FileSystem, SystemInfoProvider]),
  one(RideFileRewriter, [TaggedLoggerFactory, ActivityDataService, RideStorage]),
  one(RideImages, [FileSystem]),
]
