// Actions that are hardly more than a list of units. The others are in `prime.ts`, `full.ts` and `translations.ts`.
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
 * Planned activities and the tables that belong to them. Series must come along: a day that has left its series would otherwise be shown
 * twice.
 */
const plannedTraining = [plannedActivities, plannedActivityMetrics, externalWorkoutSyncRecords, calendarRecurrences]

/** Uploads log archives that are waiting on this computer. */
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
    // The web service may plan other days for a member who has changed the time zone.
    ...(this.context.settings.timezoneUpdated ? plannedTraining : []),
  ]
}

export class PlannedActivitiesSyncAction extends CatalogSyncAction {
  readonly name = SyncCategory.PlannedActivities
  // Adding or deleting a plan also changes its annotations on the calendar and its phases.
  protected readonly catalog = [...plannedTraining, annotations, customPlanPhases]
}

/** Synchronises the ride that has just ended, and what it changes. */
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

/** Synchronises one ride, and throws if that fails: the caller shows the reason. */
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
