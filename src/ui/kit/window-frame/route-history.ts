import { makeObservable, observable, observableRef, runInAction } from 'mobx'
import { SimpleEmitter } from '../../../core/simple-emitter'

/** Where the window's screens are. `search` and `hash` begin with their mark, unless they are empty. */
export interface RouteLocation {
  pathname: string
  search: string
  hash: string
  /** What a screen passes on to the next. */
  state?: Record<string, any>
}

/**
 * The way through the screens of a window. It's kept here and not in the browser, whose own "back" must lead nobody out of a ride
 * and whose "reload" would ask for a page that doesn't exist.
 */
export class RouteHistory {
  location: RouteLocation
  /** How many screens have been opened, with the first one. */
  length = 1
  readonly #changed = new SimpleEmitter<RouteLocation>()

  constructor(path = '/') {
    this.location = resolve(path, '/')
    makeObservable(this, { location: observableRef, length: observable })
  }

  /** Goes to a path, with its query and fragment. One that doesn't begin with "/" starts from the current path. */
  push = (path: string, state?: RouteLocation['state']) => {
    runInAction(() => this.length++)
    this.replace(path, state)
  }

  /** Like `push`, but the current screen doesn't count as one that was opened. */
  replace = (path: string, state?: RouteLocation['state']) => {
    runInAction(() => (this.location = { ...resolve(path, this.location.pathname), state }))
    this.#changed.emit(this.location)
  }

  /** Answers a function that ends this. */
  listen = (listener: (location: RouteLocation) => void) => this.#changed.subscribe(listener)
}

function resolve(path: string, from: string): RouteLocation {
  const { pathname, search, hash } = new URL(path, `route://window${from}`)
  return { pathname, search, hash }
}

/** The window's own. */
export const routeHistory = new RouteHistory()
