import { makeObservable, observable } from 'mobx'

/** The items of a list that renders only its visible part, and which of them are visible. */
export abstract class VirtualListDataSource<Item> {
  /** Index of the first visible item, or -1 while the list isn't on the screen. */
  firstVisibleIndex = -1
  lastVisibleIndex = -1

  constructor() {
    makeObservable(this, { firstVisibleIndex: observable, lastVisibleIndex: observable })
  }

  /** The items, as an observable array. */
  abstract get items(): readonly Item[]
  abstract getId(item: Item): string | number
}
