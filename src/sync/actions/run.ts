import { Container } from 'inversify'
import { MemberApi } from '../../api/endpoints/members'
import type { PrimeData } from '../../api/endpoints/prime'
import { HttpClient } from '../../api/http/client'
import { MessageBus } from '../../core/bus/message-bus'
import { FileSystem } from '../../core/files/file-system'
import { WorkoutFileEncryption } from '../../core/files/workout-file-encryption'
import { logger } from '../../core/logging/tagged-logger'
import { derived, fill, newContainer, one, ready, type Service, type Services, token } from '../../core/services'
import { SystemInfoProvider } from '../../core/system-info'
import { EntityChangeManager } from '../../db/changes'
import { type DbConnection, IDbConnection, IEmbeddedDbConnection } from '../../db/connection'
import { MassUpdateRepository, MemberRepository } from '../../db/repositories'
import { changes } from '../../db/services'
import type { MemberRow } from '../../db/tables/member'
import { ActivityDataService } from '../../domain/rides/file/ride-file'
import { RideStorage } from '../../domain/rides/ride-storage'
import { WorkoutRecordRepository } from '../../domain/rides/workout-record-repository'
import { WorkoutDataRepository } from '../../domain/workouts/workout-data-repository'
import { Locale } from '../../enums/member'
import { GlobalSettingRepository } from '../../members/global-settings'
import { MemberSettingRepository } from '../../members/member-setting-repository'
import { MemberSyncService } from '../../members/member-sync'
import { AppDbContext, EmbeddedAppDbContext } from '../../planning/context'
import { type Timed, withCallMetrics } from './metrics'
import { SyncThrottle, ThroughputSetting } from './throughput'

/** What one sync job synchronises. It goes on for the given `member`, even if another member signs in meanwhile. */
export interface SyncSettings {
  readonly member: Pick<MemberRow, 'id' | 'locale' | 'roles'>
  /** HTTP client that keeps the member's sign-in, also after they have signed out. It's made by `http.withPresentCredential()`. */
  readonly httpClient: HttpClient
  /** Id of a ride or a setting, if the sync job concerns only this one. */
  readonly entityId?: string
  /** True if the ride of this sync job may be fetched from the web service, but neither sent nor deleted. */
  readonly isOnlyFetched?: boolean
  readonly numRetries?: number
  readonly rideIds?: readonly string[]
  readonly timezoneUpdated?: boolean
  /** Ids of the rows that the first sync after a sign-in fetches, as the web service has listed them. */
  readonly data?: PrimeData
}

/** Services and data that all steps of one sync job share. */
export interface RunContext {
  readonly settings: SyncSettings
  readonly member: SyncSettings['member']
  /** Services that only some steps need. Their files, requests and rows belong to this sync job and its member. */
  readonly container: Services
  /** Access to the database. In tables with rows of several members, only those of this sync job's member are visible. */
  readonly dbContext: AppDbContext
  /** The database that comes with the application. Its rows are the same for all members. */
  readonly embeddedDbContext: EmbeddedAppDbContext
  readonly connection: Timed<DbConnection>
  readonly httpClient: Timed<HttpClient>
  readonly fileSystem: Timed<FileSystem>
  readonly messageBus: MessageBus
  readonly systemInfoProvider: SystemInfoProvider
  readonly throughput: ThroughputSetting
  readonly throttle: Timed<SyncThrottle>
}

/**
 * Function that sync jobs call and await before each step and each batch of rows. In a full sync, it lets rides that have just ended be
 * uploaded first.
 */
export const SyncActionCheckpoint = token<() => Promise<void>>('SyncActionCheckpoint')

/** Function that is called when all settings of the member have been received. */
export const MemberSettingsSyncCompleted = token<() => void>('MemberSettingsSyncCompleted')

/**
 * Creates the services for one sync job. `worker` has the services of the process, with a `ThroughputSetting` and a `SyncThrottle`; `extra`
 * are those for this job only. The caller disposes of `dbContext` at the end.
 */
export function startRun(worker: Services, settings: SyncSettings, extra: readonly Service[] = []): RunContext {
  const { member } = settings
  const httpClient = withCallMetrics(settings.httpClient)
  const fileSystem = withCallMetrics(worker.get(FileSystem))
  const connection = withCallMetrics(worker.get(IDbConnection))
  const context = [
    EntityChangeManager,
    SystemInfoProvider,
    derived(Container, () => ({ selectedLanguage: member.locale ?? Locale.English })),
  ] as const
  const signedIn = derived(Container, () => ({ current: member }))
  const container = fill(
    newContainer(worker),
    [
      ready(httpClient, HttpClient),
      ready(fileSystem, FileSystem),
      ready(connection, IDbConnection),
      one(WorkoutRecordRepository, [...changes, MemberSettingRepository, logger('WorkoutRecordRepository')]),
      one(WorkoutDataRepository, [...changes, WorkoutFileEncryption, FileSystem]),
      one(MassUpdateRepository, changes),
      one(MemberRepository, changes),
      one(ActivityDataService, [FileSystem]),
      one(RideStorage, [WorkoutRecordRepository, MemberSettingRepository, FileSystem, SystemInfoProvider]),
      one(MemberApi, [HttpClient]),
      one(GlobalSettingRepository, changes),
      one(MemberSyncService, [MemberApi, MemberRepository, GlobalSettingRepository, logger('MemberSyncService')]),
      one(AppDbContext, [IDbConnection, signedIn, ...context, WorkoutRecordRepository]),
      one(EmbeddedAppDbContext, [IEmbeddedDbConnection, signedIn, ...context]),
    ],
    extra,
  )
  return {
    settings,
    member,
    container,
    dbContext: container.get(AppDbContext),
    embeddedDbContext: container.get(EmbeddedAppDbContext),
    connection,
    httpClient,
    fileSystem,
    messageBus: container.get(MessageBus),
    systemInfoProvider: container.get(SystemInfoProvider),
    throughput: container.get(ThroughputSetting),
    throttle: withCallMetrics(container.get(SyncThrottle)),
  }
}
