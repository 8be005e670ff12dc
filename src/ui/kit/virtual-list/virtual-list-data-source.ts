import { makeObservable, observable } from 'mobx'

/** What a virtual list shows, and where its reader is. */
export abstract class VirtualListDataSource<Item> {
  /** -1 while the list isn't on the screen. */
  firstVisibleIndex = -1
  lastVisibleIndex = -1

  constructor() {
    makeObservable(this, { firstVisibleIndex: observable, lastVisibleIndex: observable })
  }

  /** An observable array. */
  abstract get items(): readonly Item[]
  abstract getId(item: Item): string | number
}
