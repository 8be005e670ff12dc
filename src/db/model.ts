import { _isComputingDerivation, computed, createAtom, type IAtom, type IComputedValue } from 'mobx'
import type { SqlValue } from '../platform/machine'
import { fromStored, toStored } from './converters'
import { loadRelated, relatedTo } from './related-rows'
import type { DbSet } from './sets'
import type { TableShape } from './shapes'

/** A row of a table as the database stores it: a list of values in the order of the table's columns. */
export type StoredRow = readonly SqlValue[]

/** One write to the database that saves edits of one or more rows. */
export interface Save {
  /**
   * Queries are numbered. This is the number of the latest one that had started when the write finished; Infinity until then. Only later
   * queries return the written values.
   */
  question: number
  hasFailed?: boolean
  /** Settles when the write has finished. Resolves to false when one of the rows had been deleted. */
  done?: Promise<boolean>
}

/** The type of a row's object when its table has no class of its own. */
export type PlainModel<R extends object> = Model<R> & R

export type ModelClass<R extends object, E = PlainModel<R>> = new (source: R | StoredRow, dbSet?: DbSet<any, any>) => E

/**
 * Returns a base class for the rows of this table. The table's own class extends it:
 *
 *   class CustomPlanPhase extends modelOf(customPlanPhase) {
 *     declare readonly plan?: Plan | null
 *
 *     get planName() {
 *       return this.plan?.name
 *     }
 *   }
 *
 * Each column becomes a property of the class. So does each related row that the class declares, such as `plan`, if the relation between
 * the tables is defined. Screens observe the rows that they read. All getters of the class become MobX computed values: see README.md.
 */
export function modelOf<R extends object>(shape: TableShape<R>): ModelClass<R> {
  class Row extends Model<R> {}
  Object.defineProperty(Row.prototype, 'table', { value: shape })
  for (const column of Object.keys(shape.columns)) {
    Object.defineProperty(Row.prototype, column, {
      get(this: Row) {
        return this.read(column)
      },
      set(this: Row, value) {
        this.assign({ [column]: value } as Partial<R>)
      },
      configurable: true,
    })
  }
  settled.add(Row.prototype)
  return Row as unknown as ModelClass<R>
}

/** Adds properties to the class of a table's rows, with which code reads related rows: `names` are like "plan". */
export function addNavigation(type: ModelClass<any, any>, names: readonly string[]) {
  for (const name of names.filter((name) => !(name in type.prototype))) {
    Object.defineProperty(type.prototype, name, {
      get(this: Model<any>) {
        return this.related(name)
      },
      configurable: true,
    })
  }
}

/**
 * A row of a table together with its unsaved edits, which all screens of the window share. Columns are converted from their stored form
 * when they are first read: a `DateTime` takes 680 bytes, and most are never read. In an object that was never saved, all columns count as
 * edits.
 */
export class Model<R extends object> {
  declare readonly table: TableShape<R>
  #dbSet?: DbSet<any, any>
  #stored?: StoredRow
  #converted?: Partial<Record<keyof R, unknown>>
  #edits?: Partial<R>
  /** The row's values that were written to the database, or are being written, since the row was last read from there. */
  #written?: Map<string, { value: unknown; save: Save }>
  #attached?: Map<string, unknown>
  #derived?: Map<() => unknown, IComputedValue<unknown>>
  /** Tells MobX observers when the row changes. Created when the row is first observed. */
  #changes?: IAtom

  constructor(source: R | StoredRow, dbSet?: DbSet<any, any>) {
    this.#dbSet = dbSet
    if (Array.isArray(source)) this.#stored = source
    else this.#edits = source as R
    deriveGetters(new.target.prototype)
  }

  /** The `DbSet` (a table with its rows) that this row was read from or saved to. */
  get dbSet(): DbSet<any, any> | undefined {
    return this.#dbSet
  }

  get context() {
    return this.#dbSet?.context
  }

  get isStored(): boolean {
    return this.#stored !== undefined
  }

  /** The row as the database stores it. MobX doesn't observe reading it. */
  get stored(): StoredRow | undefined {
    return this.#stored
  }

  /** Returns a column's value as the database stores it or, for a new object, will store it. MobX doesn't observe reading it. */
  storedIn(column: keyof R): SqlValue {
    const shape = this.table.columns[column]
    return this.#stored ? this.#stored[shape.at]! : toStored(shape, this.#edits?.[column], this.table.tableName)
  }

  /**
   * The row as it's stored in the database, without edits and translations. To copy a row, copy this record and not the object: the
   * object's columns are properties of its class, which aren't copied.
   */
  get row(): R {
    this.#follow()
    if (!this.#stored) return this.#edits as R
    return Object.fromEntries(Object.keys(this.table.columns).map((column) => [column, this.#read(column as keyof R)])) as R
  }

  /** The stored row with its edits. */
  get edited(): R {
    return { ...this.row, ...this.#edits }
  }

  /**
   * Returns the value of a column as screens show it: the unsaved edit if there is one, else the text in the member's language, else the
   * stored value.
   */
  read(column: string): unknown {
    this.#follow()
    if (this.#edits && column in this.#edits) return this.#edits[column as keyof R]
    if (!this.#stored) return undefined
    return this.dbSet?.translated(this, column) ?? this.#read(column as keyof R)
  }

  /** Edits several columns of the row in a single change. A column that is set back to its stored value no longer counts as edited. */
  assign(changes: Partial<R>) {
    this.#edits = this.#unlikeStored({ ...this.#edits, ...changes })
    this.#changes?.reportChanged()
  }

  /**
   * Marks the row's edits as being saved and returns them. Edits that another running save already includes are left out. For a new object,
   * these are all columns.
   */
  beginSave(save: Save, dbSet: DbSet<any, any>): Partial<R> {
    this.#dbSet ??= dbSet
    const edits = Object.entries(this.#edits ?? {}).filter(([column, value]) => {
      const writing = this.#writing(column)
      return !writing || writing.value !== value
    })
    this.#written ??= new Map()
    for (const [column, value] of edits) this.#written.set(column, { value, save })
    return Object.fromEntries(edits) as Partial<R>
  }

  /** The writes to the database whose values haven't been read back into this row yet. */
  get saves(): readonly Save[] {
    return [...(this.#written?.values() ?? [])].map(({ save }) => save).filter((save) => !save.hasFailed)
  }

  /**
   * Updates the row with values that a query has read from the database. Unsaved edits are kept, unless they were written before this query
   * started.
   */
  take(stored: StoredRow, question = Number.POSITIVE_INFINITY) {
    const before = this.#stored
    const edits = this.#edits ?? {}
    const kept = { ...edits } as Record<string, unknown>
    for (const [column, { value, save }] of this.#written ?? []) {
      if (!save.hasFailed && question <= save.question) continue
      if (!save.hasFailed && kept[column] === value) delete kept[column]
      this.#written!.delete(column)
    }
    if (!this.#written?.size) this.#written = undefined
    this.#stored = stored
    this.#edits = this.#unlikeStored(kept as Partial<R>)
    // Keep the converted values of columns that haven't changed, so that their observers needn't run.
    const converted = Object.keys(this.#converted ?? {}) as (keyof R)[]
    for (const column of converted) if (!isSame(before, stored, this.table.columns[column].at)) delete this.#converted![column]
    const hasChanged = stored.some((_, at) => !isSame(before, stored, at)) || countOf(this.#edits) !== countOf(edits)
    if (hasChanged) this.#changes?.reportChanged()
  }

  /** Returns the related row or rows with this name, such as "plan"; null or an empty list until they have been read. */
  related(name: string): unknown {
    return this.dbSet?.held ? relatedTo(this, name) : this.#attached?.get(name)
  }

  /**
   * Loads rows that are related to this one. Call it before code that must know whether there are any. `path` is like "workout.favorite".
   */
  async load(path: string): Promise<void> {
    if (this.dbSet) await loadRelated(this.dbSet, [this], path.split('.'))
  }

  /**
   * Keeps the rows that are related to this one in this object. Needed only where the `DbSet` keeps no rows in memory, among which they
   * could be found.
   */
  attach(name: string, related: unknown) {
    this.#attached ??= new Map()
    this.#attached.set(name, related)
  }

  /**
   * Returns the value of one of the class's getters. MobX observers get a cached value; for other code it's computed at each call, because
   * MobX doesn't keep unobserved values current.
   */
  derive(getter: () => unknown) {
    if (!_isComputingDerivation()) return getter.call(this)
    this.#derived ??= new Map()
    let value = this.#derived.get(getter)
    if (!value) this.#derived.set(getter, (value = computed(() => getter.call(this))))
    return value.get()
  }

  #follow() {
    if (!_isComputingDerivation()) return
    this.#changes ??= createAtom('Model')
    this.#changes.reportObserved()
  }

  #read(column: keyof R): unknown {
    const shape = this.table.columns[column]
    const stored = this.#stored![shape.at]!
    if (!shape.converter) return stored
    this.#converted ??= {}
    if (!(column in this.#converted)) this.#converted[column] = fromStored(shape, stored, this.table.tableName)
    return this.#converted[column]
  }

  /** Removes edits that equal the row's stored value. An edit that is being written stays, even if the member undoes it. */
  #unlikeStored(edits: Partial<R>): Partial<R> | undefined {
    if (!this.#stored) return edits
    const { columns, tableName } = this.table
    const isEdit = ([column, value]: [string, unknown]) => {
      const shape = columns[column as keyof R]
      return this.#writing(column) !== undefined || toStored(shape, value, tableName) !== this.#stored![shape.at]
    }
    const kept = Object.entries(edits).filter(isEdit)
    return kept.length ? (Object.fromEntries(kept) as Partial<R>) : undefined
  }

  #writing(column: string) {
    const written = this.#written?.get(column)
    return written?.save.hasFailed ? undefined : written
  }
}

const countOf = (edits: object | undefined) => Object.keys(edits ?? {}).length
const isSame = (one: StoredRow | undefined, other: StoredRow, at: number) => one?.[at] === other[at]

/** Classes whose getters needn't be turned into MobX computed values: the base classes, and those whose getters already are. */
const settled = new WeakSet<object>([Model.prototype])

function deriveGetters(prototype: object) {
  if (settled.has(prototype)) return
  settled.add(prototype)
  for (const [name, { get, set }] of Object.entries(Object.getOwnPropertyDescriptors(prototype))) {
    if (get) Object.defineProperty(prototype, name, { get: derivedFrom(get), set, configurable: true })
  }
  deriveGetters(Object.getPrototypeOf(prototype))
}

const derivedFrom = (getter: () => unknown) =>
  function (this: Model<object>) {
    return this.derive(getter)
  }
