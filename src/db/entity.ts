import type { Id } from './changes'
import { toStored } from './converters'
import { Model, withColumns } from './model'
import { relatedTo } from './related-rows'
import type { DbSet } from './sets'
import type { TableShape } from './shapes'

/** The base of the class that a set makes for its rows: `class Activity extends entityOf(activity)`. */
export function entityOf<R extends { id: Id }>(shape: TableShape<R>): EntityClass<R, PlainEntity<R>> {
  return withColumns(class extends Entity<R> {}, shape)
}

/** Gives a class the properties that it declares for related rows. */
export function addNavigation(type: EntityClass<any, any>, names: string[]) {
  for (const name of names.filter((name) => !(name in type.prototype))) {
    Object.defineProperty(type.prototype, name, {
      get(this: Entity<any>) {
        return this.related(name)
      },
      configurable: true,
    })
  }
}

/** A row whose class has nothing of its own. */
export type PlainEntity<R extends { id: Id }> = Entity<R> & R

export type EntityClass<R extends { id: Id }, E extends Entity<R>> = new (row: R, dbSet: any) => E

/**
 * A row with the edits that aren't saved yet. A column answers its edit, else the text in the member's language, else
 * what is stored. The rows that belong to it are properties, too, once a query included them; its class declares them:
 *
 *   class CustomPlanPhase extends entityOf(customPlanPhase) {
 *     declare readonly plan?: Plan | null
 *   }
 */
export class Entity<R extends { id: Id }> extends Model<R> {
  #edits: Partial<R> = {}
  #attached?: Map<string, unknown>

  constructor(
    row: R,
    readonly dbSet: DbSet<R, any>,
  ) {
    super(row)
  }

  get context() {
    return this.dbSet.context
  }

  /** The row as a save writes it: in its own language. */
  get edited(): R {
    return { ...this.row, ...this.#edits }
  }

  override read(column: string): unknown {
    const { row } = this
    if (column in this.#edits) return this.#edits[column as keyof R]
    return this.dbSet.cache?.translations?.of(row.id)?.[column] ?? row[column as keyof R]
  }

  /** Edits the columns. One that gets back its stored value isn't edited any more. */
  override assign(changes: Partial<R>) {
    const { columns, tableName } = this.dbSet.table
    const edits = { ...this.#edits, ...changes }
    for (const column of Object.keys(changes) as (keyof R)[]) {
      const [edit, stored] = [changes[column], this.row[column]].map((value) => toStored(columns[column], value, tableName))
      if (edit === stored) delete edits[column]
    }
    this.#edits = edits
    this.replaceRow(this.row)
  }

  /** This is what was saved. Edits made since then stay. */
  persistChanges(saved: R = this.edited) {
    const edits = this.#edits
    this.#edits = {}
    this.replaceRow(saved)
    this.assign(edits)
  }

  /** The row has changed in the database. Edits stay. */
  entityUpdate(row: R) {
    this.replaceRow(row)
  }

  /** The row or rows of a navigation, as the context holds them, or as a query of an unmanaged context found them. */
  related(name: string): unknown {
    return this.dbSet.cache ? relatedTo(this, name) : this.#attached?.get(name)
  }

  attach(name: string, related: unknown) {
    this.#attached ??= new Map()
    this.#attached.set(name, related)
  }
}
