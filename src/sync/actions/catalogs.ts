// Sync jobs that are hardly more than a list of tables. The larger ones are in `prime.ts`, `full.ts` and `translations.ts`.
import type { CancellationToken } from '../../api/http/cancellation'
import {
  customPlanPhases,
  cyclingProgressionLevels,
  externalWorkoutSyncRecords,
  fitnessThresholds,
  plannedActivityMetrics,
  plans,
  progressionLevelsHistory,
  surveyResponses,
  workoutFavorites,
  workoutLevels,
  workoutProfiles,
} from '../commands/definitions'
import { annotations, calendarRecurrences, plannedActivities } from '../commands/planning'
import { SingleWorkoutRecordSyncCommand } from '../commands/rides'
import { MemberSettingsSyncCommand, SingleMemberSettingSyncCommand } from '../commands/settings'
import { TeamSyncCommand } from '../commands/teams'
import { WorkoutSyncCommand } from '../commands/workouts'
import { AppZipUploader } from '../uploads/app-data'
import { FailedArchivePurge, LogArchiveUploader } from '../uploads/log-archive-uploader'
import { LogArchiver } from '../uploads/log-archiver'
import { BleTapeUploader } from '../uploads/tapes'
import { CatalogSyncAction } from './catalog'
import { SyncCategory } from './category'
import { MemberSyncCommand } from './other-services'
import type { SyncContext } from './unit'

/**
 * Tables that are synchronised whenever planned activities are. Series are among them: if a member changes a single day of a series, it
 * becomes an activity of its own. Without the changed series, the calendar would show that day twice.
 */
const plannedTraining = [plannedActivities, plannedActivityMetrics, externalWorkoutSyncRecords, calendarRecurrences]

/** Uploads archives of log files that are waiting on this computer. */
export class ArchiveLogsSyncAction extends CatalogSyncAction {
  readonly name = SyncCategory.Logs
  protected readonly catalog = [LogArchiveUploader, FailedArchivePurge]
}

export class ArchiveOnlyLogsSyncAction extends CatalogSyncAction {
  readonly name = SyncCategory.Logs
  protected readonly catalog = [LogArchiver]
}

export class BleTapeSyncAction extends CatalogSyncAction {
  readonly name = SyncCategory.BleTapes
  protected readonly catalog = [BleTapeUploader]
}

export class CustomPlanPhasesSyncAction extends CatalogSyncAction {
  readonly name = SyncCategory.CustomPlanPhases
  protected readonly catalog = [customPlanPhases]
}

export class FitnessThresholdSyncAction extends CatalogSyncAction {
  readonly name = SyncCategory.FitnessThresholds
  protected readonly catalog = [fitnessThresholds]
}

export class LogSyncAction extends CatalogSyncAction {
  readonly name = SyncCategory.Logs
  protected readonly catalog = [LogArchiver, LogArchiveUploader, FailedArchivePurge]
}

export class MemberSettingSyncAction extends CatalogSyncAction {
  readonly name = SyncCategory.MemberSetting
  protected readonly catalog = [SingleMemberSettingSyncCommand]
}

export class MemberSyncAction extends CatalogSyncAction {
  readonly name = SyncCategory.Member
  protected readonly catalog = [
    MemberSyncCommand,
    MemberSettingsSyncCommand,
    // If the member has changed their time zone, planned activities are synchronised, too: the web service may have moved them to other
    // days.
    ...(this.context.settings.timezoneUpdated ? plannedTraining : []),
  ]
}

export class PlannedActivitiesSyncAction extends CatalogSyncAction {
  readonly name = SyncCategory.PlannedActivities
  // When a training plan is added or deleted, its entries on the calendar and its phases change, too.
  protected readonly catalog = [...plannedTraining, annotations, customPlanPhases]
}

/** Synchronises the ride that has just ended, and all data that the web service derives from it. */
export class PostRideSyncAction extends CatalogSyncAction {
  readonly name = SyncCategory.PostRide
  protected readonly catalog = [SingleWorkoutRecordSyncCommand, MemberSyncCommand, LogArchiver, fitnessThresholds]
}

export class ProgressionLevelSyncAction extends CatalogSyncAction {
  readonly name = SyncCategory.ProgressionLevel
  protected readonly catalog = [cyclingProgressionLevels, progressionLevelsHistory]
}

export class PushAppZipsSyncAction extends CatalogSyncAction {
  readonly name = SyncCategory.PushAppZips
  protected readonly catalog = [AppZipUploader]
}

/** Synchronises a single ride. Throws if that fails, so that the caller can show the reason. */
export class ResyncRideSyncAction extends CatalogSyncAction {
  readonly name = SyncCategory.ResyncRide
  protected readonly catalog = [SingleWorkoutRecordSyncCommand]

  protected override async runCommands(units: readonly SyncContext[], cancelToken: CancellationToken) {
    for (const unit of units) {
      cancelToken.throwIfAborted()
      try {
        await unit.execute(cancelToken)
      } catch (error) {
        this.logFailedCommand(unit, error)
        throw error
      }
    }
    return true
  }
}

export class SurveyResponseSyncAction extends CatalogSyncAction {
  readonly name = SyncCategory.SurveyResponses
  protected readonly catalog = [surveyResponses]
}

export class WorkoutSyncAction extends CatalogSyncAction {
  readonly name = SyncCategory.Workouts
  protected readonly catalog = [TeamSyncCommand, workoutProfiles, WorkoutSyncCommand, plans, workoutFavorites, workoutLevels]
}
