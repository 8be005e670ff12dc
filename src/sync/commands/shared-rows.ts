import type { Id, Stub } from '../../api/endpoints/sync-endpoint'
import type { DbConnection } from '../../db/connection'
import type { Keyed } from '../../db/repository'
import type { RunContext } from '../actions/run'
import type { SyncEntityDefinition } from './entity-definition'
import { SyncCommand } from './sync-command'

/** Table that says which members of this computer may see which shared rows. */
interface Links {
  readonly table: 'MemberWorkout' | 'TeamMember'
  /** Column with the id of the shared row. */
  readonly column: 'workoutId' | 'teamId'
}

/**
 * Synchronises rows that several members of this computer share, such as workouts. A second table links each member to their rows. A row is
 * deleted when no member is linked to it any more.
 */
export class SharedRowsSyncCommand<R extends Keyed> extends SyncCommand<R> {
  constructor(
    context: RunContext,
    definition: SyncEntityDefinition<R>,
    private readonly links: Links,
  ) {
    super(context, definition)
  }

  protected override async getLocalEntities(stubs: readonly Stub[]): Promise<R[]> {
    const { table, column } = this.links
    const { connection } = this.context
    await connection.transaction((transaction) => this.link(stubs, transaction))
    const linked = await connection.repositoryReadStatement(`SELECT ${column} FROM ${table} WHERE memberId = ?`, [this.member.id])
    return this.rows.take({ id: linked.flat() } as object)
  }

  protected override onSaving(rows: readonly Partial<R>[], transaction: DbConnection): Promise<void> {
    return this.link(rows as readonly Keyed[], transaction)
  }

  protected override async onDeleting(ids: readonly R['id'][], transaction: DbConnection): Promise<readonly R['id'][]> {
    const { table, column } = this.links
    const list = JSON.stringify(ids)
    const among = `${column} IN (SELECT value FROM json_each(?))`
    const removed = await transaction.repositoryReadStatement(`DELETE FROM ${table} WHERE memberId = ? AND ${among} RETURNING id`, [
      this.member.id,
      list,
    ])
    await this.#links.on(transaction).publishEntitiesDeleted(removed.flat() as Id[])
    const others = await transaction.repositoryReadStatement(`SELECT ${column} FROM ${table} WHERE ${among}`, [list])
    const kept = new Set<unknown>(others.flat())
    return ids.filter((id) => !kept.has(id))
  }

  /** Links the member to shared rows that exist on this computer, unless they are linked already. */
  protected async link(rows: readonly Keyed[], transaction: DbConnection): Promise<void> {
    const { table, column } = this.links
    const added = await transaction.repositoryReadStatement(
      `INSERT INTO ${table} (memberId, ${column}) SELECT ?, id FROM ${this.definition.table.tableName}
       WHERE id IN (SELECT value FROM json_each(?)) AND id NOT IN (SELECT ${column} FROM ${table} WHERE memberId = ?) RETURNING id`,
      [this.member.id, JSON.stringify(rows.map(({ id }) => id)), this.member.id],
    )
    await this.#links.on(transaction).publishEntitiesSaved(added.flat().map((id) => ({ id: id as number })))
  }

  get #links() {
    const { memberWorkouts, teamMembers } = this.context.dbContext
    return (this.links.table === 'MemberWorkout' ? memberWorkouts : teamMembers).repository
  }
}
