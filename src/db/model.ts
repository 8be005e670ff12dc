import { _isComputingDerivation, computed, createAtom, type IAtom, type IComputedValue } from 'mobx'
import type { SqlValue } from '../platform/machine'
import { fromStored, toStored } from './converters'
import { loadRelated, relatedTo } from './related-rows'
import type { DbSet } from './sets'
import type { TableShape } from './shapes'

/** The stored values of a row, in the order of the table's columns. */
export type StoredRow = readonly SqlValue[]

/** A write operation that saves edits of one or more rows. */
export interface Save {
  /**
   * The number of the latest query that had started when the write finished; Infinity until then. Only later queries return the written
   * values.
   */
  question: number
  hasFailed?: boolean
  /** Resolves to false when a row had been deleted. */
  done?: Promise<boolean>
}

/** The type of a row's object when the table has no class of its own. */
export type PlainModel<R extends object> = Model<R> & R

export type ModelClass<R extends object, E = PlainModel<R>> = new (source: R | StoredRow, dbSet?: DbSet<any, any>) => E

/**
 * Returns the base class for the rows of a table:
 *
 *   class CustomPlanPhase extends modelOf(customPlanPhase) {
 *     declare readonly plan?: Plan | null
 *
 *     get planName() {
 *       return this.plan?.name
 *     }
 *   }
 *
 * Each column becomes a property, and so does each related row that the class declares and the context has a navigation for. Screens
 * observe the rows that they read. All getters of the class become MobX computed values: see README.md.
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

/** Adds the properties for related rows that the class declares. */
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
 * A row together with its unsaved edits, which the whole window shares. Columns are converted when they are first read: a `DateTime` takes
 * 680 bytes, and most are never read. In an object that was never saved, all columns count as edits.
 */
export class Model<R extends object> {
  declare readonly table: TableShape<R>
  #dbSet?: DbSet<any, any>
  #stored?: StoredRow
  #converted?: Partial<Record<keyof R, unknown>>
  #edits?: Partial<R>
  /** Values that were written, or are being written, since the row was last read. */
  #written?: Map<string, { value: unknown; save: Save }>
  #attached?: Map<string, unknown>
  #derived?: Map<() => unknown, IComputedValue<unknown>>
  /** Created when the row is first observed. */
  #changes?: IAtom

  constructor(source: R | StoredRow, dbSet?: DbSet<any, any>) {
    this.#dbSet = dbSet
    if (Array.isArray(source)) this.#stored = source
    else this.#edits = source as R
    deriveGetters(new.target.prototype)
  }

  /** The set that the row was read from or saved to. */
  get dbSet(): DbSet<any, any> | undefined {
    return this.#dbSet
  }

  get context() {
    return this.#dbSet?.context
  }

  get isStored(): boolean {
    return this.#stored !== undefined
  }

  /** The row as it's stored. Reading it isn't observed. */
  get stored(): StoredRow | undefined {
    return this.#stored
  }

  /** Returns the stored value of a column or, for a new object, the value that will be stored. Reading it isn't observed. */
  storedIn(column: keyof R): SqlValue {
    const shape = this.table.columns[column]
    return this.#stored ? this.#stored[shape.at]! : toStored(shape, this.#edits?.[column], this.table.tableName)
  }

  /**
   * The stored row without edits, with texts in their original language. To copy a row, copy this and not the object: its columns are
   * properties of its class.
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
   * Returns the value that the column's property shows: the edit if there is one, else the text in the member's language, else the stored
   * value.
   */
  read(column: string): unknown {
    this.#follow()
    if (this.#edits && column in this.#edits) return this.#edits[column as keyof R]
    if (!this.#stored) return undefined
    return this.dbSet?.translated(this, column) ?? this.#read(column as keyof R)
  }

  /** Edits several columns in a single change. A column that is set back to its stored value no longer counts as edited. */
  assign(changes: Partial<R>) {
    this.#edits = this.#unlikeStored({ ...this.#edits, ...changes })
    this.#changes?.reportChanged()
  }

  /**
   * Marks the edits as being saved and returns them. Edits that another running save already includes are left out. For a new object, these
   * are all columns.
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

  /** Saves whose written values haven't been read back yet. */
  get saves(): readonly Save[] {
    return [...(this.#written?.values() ?? [])].map(({ save }) => save).filter((save) => !save.hasFailed)
  }

  /** Updates the row with newly read values. Edits are kept, unless they were written before this query started. */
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
    // Keep the converted values of unchanged columns, so that their observers needn't run.
    const converted = Object.keys(this.#converted ?? {}) as (keyof R)[]
    for (const column of converted) if (!isSame(before, stored, this.table.columns[column].at)) delete this.#converted![column]
    const hasChanged = stored.some((_, at) => !isSame(before, stored, at)) || countOf(this.#edits) !== countOf(edits)
    if (hasChanged) this.#changes?.reportChanged()
  }

  /** Returns the related row or rows of a navigation; null or an empty list until they have been read. */
  related(name: string): unknown {
    return this.dbSet?.held ? relatedTo(this, name) : this.#attached?.get(name)
  }

  /** Loads related rows. Call it before code that must know whether there are any. `path` is like "workout.favorite". */
  async load(path: string): Promise<void> {
    if (this.dbSet) await loadRelated(this.dbSet, [this], path.split('.'))
  }

  /** Sets related rows, in contexts that hold no rows in memory. */
  attach(name: string, related: unknown) {
    this.#attached ??= new Map()
    this.#attached.set(name, related)
  }

  /**
   * Returns the value of a getter. Observers get a cached computed value; outside of observers it's computed at each call, because MobX
   * doesn't keep unobserved values current.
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

  /** Removes edits that equal the stored value. An edit that is being written stays, even if the member undoes it. */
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

/** Prototypes whose getters needn't be converted: the base classes, and those that are converted already. */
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
