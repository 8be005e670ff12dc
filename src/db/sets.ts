import type { Id } from './changes'
import type { DbContext } from './context'
import type { Entity } from './entity'

/** The rows of a table as a context holds them. */
export class DbSet<R extends { id: Id } = any, E extends Entity<R> = any> {
  declare readonly row: E
  constructor(readonly context: DbContext) {}
}

/** Only the rows of the signed-in member. */
export class MemberDbSet<R extends { id: Id; memberId: number | null } = any, E extends Entity<R> = any> extends DbSet<R, E> {}
