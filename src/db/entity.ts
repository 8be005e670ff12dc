import type { Id } from './changes'
import { toStored } from './converters'
import { Model, withColumns } from './model'
import type { DbSet } from './sets'
import type { TableShape } from './shapes'

/** The base of the classes of rows that a set hands out: `class Activity extends entityOf(activity)`. */
export function entityOf<R extends { id: Id }>(shape: TableShape<R>): new (row: R, set: DbSet<R, any>) => Entity<R> & R {
  return withColumns(class extends Entity<R> {}, shape)
}

/**
 * A row of a set, with the edits that aren't saved yet. A column reads as its edit, else in the member's language, else
 * as it's stored. The rows that it leads to are properties, too, which its class declares.
 */
export class Entity<R extends { id: Id }> extends Model<R> {
  #edits: Partial<R> = {}

  constructor(
    row: R,
    readonly dbSet: DbSet<R, any>,
  ) {
    super(row)
  }

  get context() {
    return this.dbSet.context
  }
}
