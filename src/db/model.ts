import { _isComputingDerivation, computed, createAtom, type IComputedValue } from 'mobx'
import type { TableShape } from './shapes'

/**
 * The base of classes that hold a row of a table in memory:
 *
 *   class Member extends modelOf(member) {
 *     get isAdmin() {
 *       return this.roles.includes('Admin')
 *     }
 *   }
 *
 * Each column is a property. Screens follow what they read: the whole row is one observable, and the getters of the
 * class are derived values, made when a screen first reads them. 20,000 activities take 11 MB so; with an observable
 * for each column it was 420 MB.
 */
export function modelOf<R extends object>(shape: TableShape<R>): new (row: R) => Model<R> & R {
  return withColumns(class extends Model<R> {}, shape)
}

export class Model<R extends object> {
  #row: R
  #derived?: Map<() => unknown, IComputedValue<unknown>>
  readonly #changes = createAtom('Model')

  constructor(row: R) {
    this.#row = row
    deriveGetters(new.target.prototype)
  }

  /** Copy this, and not the object itself, whose columns belong to its class. */
  get row(): R {
    this.#changes.reportObserved()
    return this.#row
  }

  /** Several columns in one change. */
  assign(changes: Partial<R>) {
    this.replaceRow({ ...this.#row, ...changes })
  }

  protected replaceRow(row: R) {
    this.#row = row
    this.#changes.reportChanged()
  }

  /** What the property of a column answers. */
  read(column: string): unknown {
    return this.row[column as keyof R]
  }

  /** Nothing keeps the value current for a reader who doesn't follow it, so that one gets it made anew. */
  derive(getter: () => unknown) {
    if (!_isComputingDerivation()) return getter.call(this)
    this.#derived ??= new Map()
    let value = this.#derived.get(getter)
    if (!value) this.#derived.set(getter, (value = computed(() => getter.call(this))))
    return value.get()
  }
}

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

/** Gives a class a property for each column. The getters that it has itself aren't turned into derived values. */
export function withColumns<R extends object, Args extends any[], T extends Model<R>>(
  type: new (...args: Args) => T,
  shape: TableShape<R>,
): new (
  ...args: Args
) => T & R {
  for (const column of Object.keys(shape.columns)) {
    Object.defineProperty(type.prototype, column, {
      get(this: T) {
        return this.read(column)
      },
      set(this: T, value) {
        this.assign({ [column]: value } as Partial<R>)
      },
      configurable: true,
    })
  }
  settled.add(type.prototype)
  return type as new (
    ...args: Args
  ) => T & R
}
