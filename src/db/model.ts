import { _isComputingDerivation, computed, createAtom, type IAtom, type IComputedValue } from 'mobx'
import type { SqlValue } from '../platform/machine'
import { fromStored, toStored } from './converters'
import { loadRelated, relatedTo } from './related-rows'
import type { DbSet } from './sets'
import type { TableShape } from './shapes'

/** The values of a row as SQLite gave them, in the order of the table's columns. */
export type StoredRow = readonly SqlValue[]

/** A write of edits. */
export interface Save {
  /** Infinity until it's done. Answers to later questions than this know what it wrote. */
  question: number
  hasFailed?: boolean
  /** False when a row had been deleted. */
  done?: Promise<boolean>
}

/** The object of a row whose class has nothing of its own. */
export type PlainModel<R extends object> = Model<R> & R

export type ModelClass<R extends object, E = PlainModel<R>> = new (source: R | StoredRow, dbSet?: DbSet<any, any>) => E

/**
 * The base of the classes for the rows of a table:
 *
 *   class CustomPlanPhase extends modelOf(customPlanPhase) {
 *     declare readonly plan?: Plan | null
 *
 *     get planName() {
 *       return this.plan?.name
 *     }
 *   }
 *
 * Each column is a property, and so are the related rows that the class declares and the context has a navigation for.
 * Screens follow what they read: the whole row is one observable, and the getters of the class are derived values, made
 * when a screen first reads them.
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

/** Gives a class the properties that it declares for related rows. */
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
 * A row with the edits that aren't saved yet, which the whole window sees. A column is converted when it's first read: a time
 * takes 680 bytes, and most are never looked at. Of an object that was never stored, everything is an edit.
 */
export class Model<R extends object> {
  declare readonly table: TableShape<R>
  #dbSet?: DbSet<any, any>
  #stored?: StoredRow
  #converted?: Partial<Record<keyof R, unknown>>
  #edits?: Partial<R>
  /** What was written, or is being written, since the row was read. */
  #written?: Map<string, { value: unknown; save: Save }>
  #attached?: Map<string, unknown>
  #derived?: Map<() => unknown, IComputedValue<unknown>>
  /** Made for the first who follows the row. */
  #changes?: IAtom

  constructor(source: R | StoredRow, dbSet?: DbSet<any, any>) {
    this.#dbSet = dbSet
    if (Array.isArray(source)) this.#stored = source
    else this.#edits = source as R
    deriveGetters(new.target.prototype)
  }

  /** Where it comes from, or where it was saved. */
  get dbSet(): DbSet<any, any> | undefined {
    return this.#dbSet
  }

  get context() {
    return this.#dbSet?.context
  }

  get isStored(): boolean {
    return this.#stored !== undefined
  }

  /** Not followed. */
  get stored(): StoredRow | undefined {
    return this.#stored
  }

  /** The value that a column had when the row was stored, or is going to have. Not followed. */
  storedIn(column: keyof R): SqlValue {
    const shape = this.table.columns[column]
    return this.#stored ? this.#stored[shape.at]! : toStored(shape, this.#edits?.[column], this.table.tableName)
  }

  /** As it's stored, in its own language. Copy this, and not the object itself, whose columns belong to its class. */
  get row(): R {
    this.#follow()
    if (!this.#stored) return this.#edits as R
    return Object.fromEntries(Object.keys(this.table.columns).map((column) => [column, this.#read(column as keyof R)])) as R
  }

  /** The same with the edits. */
  get edited(): R {
    return { ...this.row, ...this.#edits }
  }

  /** What the property of a column answers: its edit, else the text in the member's language, else what is stored. */
  read(column: string): unknown {
    this.#follow()
    if (this.#edits && column in this.#edits) return this.#edits[column as keyof R]
    if (!this.#stored) return undefined
    return this.dbSet?.translated(this, column) ?? this.#read(column as keyof R)
  }

  /** Edits the columns, in one change. One that gets back its stored value isn't edited any more. */
  assign(changes: Partial<R>) {
    this.#edits = this.#unlikeStored({ ...this.#edits, ...changes })
    this.#changes?.reportChanged()
  }

  /** Answers the edits that no other save has taken along: all columns of a new object. */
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

  /** Those whose values haven't been read since. */
  get saves(): readonly Save[] {
    return [...(this.#written?.values() ?? [])].map(({ save }) => save).filter((save) => !save.hasFailed)
  }

  /** The row was read again. Edits stay, unless they had been written when the question was asked. */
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
    // What stays the same stays the same object, so that nobody who follows it has to look again.
    const converted = Object.keys(this.#converted ?? {}) as (keyof R)[]
    for (const column of converted) if (!isSame(before, stored, this.table.columns[column].at)) delete this.#converted![column]
    const hasChanged = stored.some((_, at) => !isSame(before, stored, at)) || countOf(this.#edits) !== countOf(edits)
    if (hasChanged) this.#changes?.reportChanged()
  }

  /** The row or rows of a navigation: null or none until they have been read. */
  related(name: string): unknown {
    return this.dbSet?.held ? relatedTo(this, name) : this.#attached?.get(name)
  }

  /** Reads them, for those who need to know now whether there are any: "workout.favorite". */
  async load(path: string): Promise<void> {
    if (this.dbSet) await loadRelated(this.dbSet, [this], path.split('.'))
  }

  /** For contexts that hold nothing. */
  attach(name: string, related: unknown) {
    this.#attached ??= new Map()
    this.#attached.set(name, related)
  }

  /** Nothing keeps the value current for a reader who doesn't follow it, so that one gets it made anew. */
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

  /** An edit that is being written stays one, even when the member takes it back. */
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

/** Prototypes whose getters stay as they are: those of this file, and those that are derived values already. */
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
