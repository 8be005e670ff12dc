import type { Stub } from '../../api/endpoints/sync-endpoint'
import { WorkoutsEndpoint } from '../../api/endpoints/workouts'
import type { DbConnection } from '../../db/connection'
import { type WorkoutRow, workout } from '../../db/tables/workouts'
import { workoutFields, workoutFromRecord } from '../../domain/web-records/workouts'
import { WorkoutDataRepository } from '../../domain/workouts/workout-data-repository'
import { WorkoutType } from '../../enums/activity'
import type { RunContext } from '../actions/run'
import type { SyncEntityDefinition } from './entity-definition'
import { SharedRowsSyncCommand } from './shared-rows'

export const workouts: SyncEntityDefinition<WorkoutRow> = {
  table: workout,
  endpoint: ({ httpClient }) => new WorkoutsEndpoint(httpClient),
  fields: workoutFields,
  map: workoutFromRecord,
  async attach({ Data }, { id }, { container }) {
    if (Data) await container.get(WorkoutDataRepository).writeData(id!, Data)
    return undefined
  },
  columns: ['type'],
  isCalendarRelated: true,
}

export class WorkoutSyncCommand extends SharedRowsSyncCommand<WorkoutRow> {
  /** Names of the files of workouts that are on this computer, without ".txt". */
  #files = new Set<string>()

  constructor(context: RunContext) {
    super(context, workouts, { table: 'MemberWorkout', column: 'workoutId' })
  }

  protected override async getLocalEntities(stubs: readonly Stub[]) {
    const files = await this.context.fileSystem.getFiles('Workouts').catch(() => [])
    this.#files = new Set(files.map((name) => name.replace(/\.txt$/, '')))
    return super.getLocalEntities(stubs)
  }

  /** A workout whose file is missing on this computer is downloaded again. Workouts for outside have no file. */
  protected override isOutdated({ id, type }: WorkoutRow) {
    return type !== WorkoutType.Outside && !this.#files.has(String(id))
  }

  protected override async onDeleting(ids: readonly number[], transaction: DbConnection) {
    const gone = await super.onDeleting(ids, transaction)
    await transaction.executeStatement('DELETE FROM Workout_Translation WHERE workoutId IN (SELECT value FROM json_each(?))', [
      JSON.stringify(gone),
    ])
    return gone
  }
}

/** Fetches workouts in the first sync after a sign-in, but only those that the web service has listed for it. */
export class PrimeWorkoutSyncCommand extends SharedRowsSyncCommand<WorkoutRow> {
  constructor(context: RunContext) {
    super(context, workouts, { table: 'MemberWorkout', column: 'workoutId' })
  }

  /** Makes the workouts of the catalogue visible for a new member at once, as they are on this computer already. */
  protected override async fetchStubs(): Promise<Stub[] | undefined> {
    const { connection, settings } = this.context
    const [known] = await connection.repositoryReadStatement('SELECT 1 FROM MemberWorkout WHERE memberId = ? LIMIT 1', [this.member.id])
    if (!known) {
      const catalogue = await this.rows.repository.all({ filter: { creatorId: 1 }, columns: ['id'] })
      await connection.transaction((transaction) => this.link(catalogue, transaction))
    }
    return settings.data?.workouts
  }

  /** Compares only the workouts that the web service has listed for the first sync after a sign-in. All others wait for the full sync. */
  protected override async getLocalEntities(stubs: readonly Stub[]): Promise<WorkoutRow[]> {
    await this.context.connection.transaction((transaction) => this.link(stubs, transaction))
    return this.rows.take({ id: stubs.map(({ id }) => id as number) })
  }
}
