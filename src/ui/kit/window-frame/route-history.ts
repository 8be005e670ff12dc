import { makeObservable, observable, observableRef, runInAction } from 'mobx'
import { SimpleEmitter } from '../../../core/simple-emitter'

/** The address of the screen that a window shows. `search` begins with "?" and `hash` with "#", unless they are empty. */
export interface RouteLocation {
  pathname: string
  search: string
  hash: string
  /** Data that one screen passes on to the next. */
  state?: Record<string, any>
}

/**
 * The history of a window's screens. The browser's own history isn't used: its "back" would lead out of a ride, and its "reload" would ask
 * for a page that doesn't exist.
 */
export class RouteHistory {
  location: RouteLocation
  /** Number of screens that have been opened in the window, including the first. */
  length = 1
  readonly #changed = new SimpleEmitter<RouteLocation>()

  constructor(path = '/') {
    this.location = resolve(path, '/')
    makeObservable(this, { location: observableRef, length: observable })
  }

  /**
   * Opens the screen at a path, which may have a query and a fragment. A path that doesn't begin with "/" is relative to the current one.
   */
  push = (path: string, state?: RouteLocation['state']) => {
    runInAction(() => this.length++)
    this.replace(path, state)
  }

  /** Opens a screen like `push`, but in place of the current one, so `length` stays the same. */
  replace = (path: string, state?: RouteLocation['state']) => {
    runInAction(() => (this.location = { ...resolve(path, this.location.pathname), state }))
    this.#changed.emit(this.location)
  }

  /** Calls the listener whenever the window goes to another screen or address. Returns a function that removes the listener. */
  listen = (listener: (location: RouteLocation) => void) => this.#changed.subscribe(listener)
}

function resolve(path: string, from: string): RouteLocation {
  const { pathname, search, hash } = new URL(path, `route://window${from}`)
  return { pathname, search, hash }
}

/** The history of this window. */
export const routeHistory = new RouteHistory()
