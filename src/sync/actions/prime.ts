import { type PrimeData, PrimeEndpoint } from '../../api/endpoints/prime'
import type { CancellationToken } from '../../api/http/cancellation'
import { activities } from '../commands/activities'
import { activityMetrics, activityValues, cyclingProgressionLevels, plannedActivityMetrics } from '../commands/definitions'
import { MassUpdateSyncCommand } from '../commands/mass-updates'
import { annotations, calendarRecurrences, plannedActivities } from '../commands/planning'
import { workoutRecords } from '../commands/rides'
import { MemberSettingsSyncCommand } from '../commands/settings'
import { PrimeSyncCommand } from '../commands/sync-command'
import { PrimeWorkoutSyncCommand } from '../commands/workouts'
import { type CatalogEntry, CatalogSyncAction } from './catalog'
import { SyncCategory } from './category'
import { SyncThroughput } from './throughput'
import type { SyncContext } from './unit'

/** Fetches what a member needs first after signing in: their data of the last weeks and the next ones. */
export class PrimeSyncAction extends CatalogSyncAction {
  readonly name = SyncCategory.Prime
  protected readonly catalog = [
    MassUpdateSyncCommand,
    MemberSettingsSyncCommand,
    PrimeWorkoutSyncCommand,
    annotations,
    calendarRecurrences,
    cyclingProgressionLevels,
    workoutRecords,
    activities,
    activityMetrics,
    activityValues,
    plannedActivities,
    plannedActivityMetrics,
  ]
  #data?: PrimeData

  protected override async determineThroughput() {
    return SyncThroughput.High
  }

  protected override async beforeRun(cancelToken: CancellationToken) {
    await super.beforeRun(cancelToken)
    this.#data = await new PrimeEndpoint(this.context.httpClient).get(cancelToken)
  }

  protected override toCommand(entry: CatalogEntry): SyncContext {
    const context = { ...this.context, settings: { ...this.context.settings, data: this.#data } }
    if (typeof entry === 'function') return new entry(context)
    return entry.prime ? new PrimeSyncCommand(context, entry) : super.toCommand(entry)
  }
}
