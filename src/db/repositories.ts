import type { EntityChangeManager } from './changes'
import type { DbConnection } from './connection'
import type { Member } from './query-builder'
import { type Keyed, Repository } from './repository'
import type { TableShape } from './shapes'
import { member } from './tables/member'
import { type MassUpdateRow, massUpdate } from './tables/system'

/** The base of a repository that is found in the container by its class. */
export function repositoryOf<R extends Keyed>(shape: TableShape<R>) {
  return class extends Repository<R> {
    constructor(connection: DbConnection, entityChangeManager: EntityChangeManager, memberScope?: () => Member | undefined) {
      super(connection, shape, entityChangeManager, memberScope)
    }
  }
}

export class MemberRepository extends repositoryOf(member) {}

export class MassUpdateRepository extends repositoryOf(massUpdate) {
  /** Each member has a row of their own under the update's id. */
  override delete({ id, memberId }: Pick<MassUpdateRow, 'id' | 'memberId'>, source?: string) {
    return this.deleteBy({ sql: 'DELETE FROM MassUpdate WHERE id = ? AND memberId = ?', values: [id, memberId] }, id, source)
  }
}
