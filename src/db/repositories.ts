import type { EntityChangeManager } from './changes'
import type { DbConnection } from './connection'
import type { MemberId } from './query-builder'
import { type Keyed, Repository } from './repository'
import type { TableShape } from './shapes'
import { member } from './tables/member'
import { type MassUpdateRow, massUpdate } from './tables/system'

/** Creates a base class that reads and writes this table. A subclass of its own for each table lets the service container find it. */
export function repositoryOf<R extends Keyed>(shape: TableShape<R>) {
  return class extends Repository<R> {
    constructor(connection: DbConnection, entityChangeManager: EntityChangeManager, memberScope?: () => MemberId | undefined) {
      super(connection, shape, entityChangeManager, memberScope)
    }
  }
}

export class MemberRepository extends repositoryOf(member) {}

export class MassUpdateRepository extends repositoryOf(massUpdate) {
  /** Deletes the row of one member only, because several members may have rows with the same id. */
  override delete({ id, memberId }: Pick<MassUpdateRow, 'id' | 'memberId'>, source?: string) {
    return this.deleteBy({ sql: 'DELETE FROM MassUpdate WHERE id = ? AND memberId = ?', values: [id, memberId] }, id, source)
  }
}
