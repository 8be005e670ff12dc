import { makeObservable, observable, observableRef, runInAction } from 'mobx'
import { SimpleEmitter } from '../../../core/simple-emitter'

/** The place of a window's screen. `search` begins with "?" and `hash` with "#", unless they are empty. */
export interface RouteLocation {
  pathname: string
  search: string
  hash: string
  /** Data that a screen passes on to the next. */
  state?: Record<string, any>
}

/**
 * The history of a window's screens. The browser's own history isn't used: its "back" would lead out of a ride, and its "reload" would ask
 * for a page that doesn't exist.
 */
export class RouteHistory {
  location: RouteLocation
  /** Number of screens that have been opened, including the first. */
  length = 1
  readonly #changed = new SimpleEmitter<RouteLocation>()

  constructor(path = '/') {
    this.location = resolve(path, '/')
    makeObservable(this, { location: observableRef, length: observable })
  }

  /** Opens a path, with its query and fragment. A path that doesn't begin with "/" is relative to the current one. */
  push = (path: string, state?: RouteLocation['state']) => {
    runInAction(() => this.length++)
    this.replace(path, state)
  }

  /** Opens a path like `push`, but in place of the current screen, so `length` stays the same. */
  replace = (path: string, state?: RouteLocation['state']) => {
    runInAction(() => (this.location = { ...resolve(path, this.location.pathname), state }))
    this.#changed.emit(this.location)
  }

  /** Calls the listener at each change of the location. Returns a function that removes the listener. */
  listen = (listener: (location: RouteLocation) => void) => this.#changed.subscribe(listener)
}

function resolve(path: string, from: string): RouteLocation {
  const { pathname, search, hash } = new URL(path, `route://window${from}`)
  return { pathname, search, hash }
}

/** The history of this window. */
export const routeHistory = new RouteHistory()
