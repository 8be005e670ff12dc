/*
 * Joins the migrations of all areas into one list and keeps the import of older device data in a
 * second one. Services that some migrations need are handed in here and passed on.
 */
import type { ImportReports } from '../legacy-import'
import { importDeviceData } from '../legacy-import'
import { activityMigrations } from './activities'
import { annotationMigrations } from './annotations'
import { deviceMigrations } from './devices'
import { externalSyncMigrations } from './external-sync'
import { type FailedArchives, housekeepingMigrations } from './housekeeping'
import { levelMigrations } from './levels'
import { memberMigrations } from './members'
import type { Migration } from './migration'
import { planningMigrations } from './planning'
import { progressionMigrations } from './progression'
import { rideMigrations } from './rides'
import { type WorkoutFiles, workoutFileMigrations } from './workout-files'
import { workoutMigrations } from './workouts'

/**
 * Extends `WorkoutFiles` so that the whole object can go to `workoutFileMigrations`, while the
 * other consumers get just their own field.
 */
export interface MigrationServices extends WorkoutFiles {
  failedArchives: FailedArchives
  crashReports: ImportReports
}

/**
 * All migrations of the database except those that import data of an older edition. Migrations with the same timestamp run in the order of
 * this list.
 */
export const ordinaryMigrations = (services: MigrationServices): Migration[] => [
  ...deviceMigrations,
  ...memberMigrations,
  ...rideMigrations,
  ...housekeepingMigrations(services.failedArchives),
  ...workoutMigrations,
  ...workoutFileMigrations(services),
  ...levelMigrations,
  ...progressionMigrations,
  ...annotationMigrations,
  ...planningMigrations,
  ...externalSyncMigrations,
  ...activityMigrations,
]

/**
 * A separate list, so a caller that wants both kinds must ask for both. The import gets
 * `crashReports` for its reports.
 */
export const importMigrations = (services: MigrationServices): Migration[] => [importDeviceData(services.crashReports)]
