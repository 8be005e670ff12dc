import { DateTime } from 'luxon'
import { PrefetchedSyncEndpoint } from '../../api/endpoints/sync-endpoint'
import { TeamsEndpoint } from '../../api/endpoints/teams'
import type { DbConnection } from '../../db/connection'
import { type TeamRow, team } from '../../db/tables/member'
import { into, readRecord, same, type WebFields } from '../../domain/web-records/fields'
import type { RunContext } from '../actions/run'
import type { SyncEntityDefinition } from './entity-definition'
import { SharedRowsSyncCommand } from './shared-rows'

/**
 * The web service sends no time for teams, so each gets this one. It's later than that of any stored team, so all teams are written in each
 * sync.
 */
const latest = new Date(8_640_000_000_000_000).toISOString()

const fields: WebFields = {
  id: same,
  description: same,
  isPrivate: same,
  name: same,
  workouts: into('workoutIds', { read: (workouts: { id: number }[] | null) => workouts?.map(({ id }) => id) }),
}

export const teams: SyncEntityDefinition<TeamRow> = {
  table: team,
  endpoint({ httpClient }) {
    const endpoint = new TeamsEndpoint(httpClient)
    return new PrefetchedSyncEndpoint(
      endpoint,
      (cancelToken) => endpoint.get(cancelToken),
      () => latest,
    )
  },
  fields,
  map: (record) => ({ ...readRecord<TeamRow>(fields, record), updated: DateTime.utc() }),
}

export class TeamSyncCommand extends SharedRowsSyncCommand<TeamRow> {
  constructor(context: RunContext) {
    super(context, teams, { table: 'TeamMember', column: 'teamId' })
  }

  /** Teams are written in every sync, even if nothing has changed. So they don't count as a change. */
  override setIsProductive() {}

  protected override async onSaving(rows: readonly TeamRow[], transaction: DbConnection) {
    await super.onSaving(rows, transaction)
    for (const { id, workoutIds } of rows) {
      await transaction.executeStatement('DELETE FROM TeamWorkout WHERE teamId = ?', [id])
      await transaction.executeStatement('INSERT OR IGNORE INTO TeamWorkout (teamId, workoutId) SELECT ?, value FROM json_each(?)', [
        id,
        JSON.stringify(workoutIds ?? []),
      ])
    }
  }

  protected override async onDeleting(ids: readonly number[], transaction: DbConnection) {
    const gone = await super.onDeleting(ids, transaction)
    await transaction.executeStatement('DELETE FROM TeamWorkout WHERE teamId IN (SELECT value FROM json_each(?))', [JSON.stringify(gone)])
    return gone
  }
}
