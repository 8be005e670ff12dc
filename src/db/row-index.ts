import { _isComputingDerivation, createAtom, type IAtom } from 'mobx'
import type { SqlValue } from '../platform/machine'

/**
 * Finds objects by a value, such as rows by a column. Observers of a value run only when its own objects change. That matters for long
 * lists: a change of one row doesn't affect the observers of thousands of others.
 */
export class RowIndex<T extends object> {
  /** The objects of each value. Most values have a single object, which is stored without a `Set` to save memory. */
  readonly #found = new Map<SqlValue, T | Set<T>>()
  readonly #followers = new Map<SqlValue, IAtom>()

  /** Returns the objects with this value, in the order in which they were added. */
  get(value: SqlValue): T[] {
    this.#follow(value)
    const found = this.#found.get(value)
    if (found === undefined) return []
    return found instanceof Set ? [...found] : [found]
  }

  has(value: SqlValue): boolean {
    return this.#found.has(value)
  }

  *[Symbol.iterator](): Generator<T> {
    for (const found of this.#found.values()) {
      if (found instanceof Set) yield* found
      else yield found
    }
  }

  add(value: SqlValue, item: T) {
    const found = this.#found.get(value)
    if (found instanceof Set) found.add(item)
    else this.#found.set(value, found === undefined ? item : new Set([found, item]))
    this.#followers.get(value)?.reportChanged()
  }

  delete(value: SqlValue, item: T) {
    const found = this.#found.get(value)
    if (found instanceof Set && found.size > 1) found.delete(item)
    else this.#found.delete(value)
    this.#followers.get(value)?.reportChanged()
  }

  #follow(value: SqlValue) {
    if (!_isComputingDerivation()) return
    let atom = this.#followers.get(value)
    if (!atom) this.#followers.set(value, (atom = createAtom('RowIndex')))
    atom.reportObserved()
  }
}
