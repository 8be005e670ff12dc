import type { RouteHistory, RouteLocation } from '../kit/window-frame/route-history'

/** Knows the way by which a member came to a screen, and leads back on it. */
export class NavigationHistory {
  currentLocation: RouteLocation | null = null
  /** Newest last. */
  readonly lastScreenHistory: RouteLocation[] = []
  hideActionFromHistory = false

  constructor(private readonly history: Pick<RouteHistory, 'location' | 'push' | 'replace' | 'listen'>) {
    // The window may have opened its first screen before anybody asked for this.
    this.screenChanged(history.location)
    history.listen((location) => this.screenChanged(location))
  }

  get lastScreen(): string | null {
    return this.lastScreenHistory.at(-1)?.pathname ?? null
  }

  popLastScreen(): RouteLocation | undefined {
    return this.lastScreenHistory.pop()
  }

  screenChanged(location: RouteLocation) {
    const path = pathOf(location)
    if (path === '/' || (this.currentLocation && path === pathOf(this.currentLocation))) return
    if (this.currentLocation && !this.hideActionFromHistory) this.lastScreenHistory.push(this.currentLocation)
    this.currentLocation = location
    this.hideActionFromHistory = false
  }

  replace(path: string, state?: RouteLocation['state']) {
    this.hideActionFromHistory = true
    this.history.replace(path, state)
  }

  /** To `fallback` from the first screen. Rides and rooms that a link has led away from would begin anew. */
  goBack(fallback: string) {
    this.hideActionFromHistory = true
    let last = this.popLastScreen()
    while (last && /^\/(workoutplayer|join-group-workout)\//.test(last.pathname)) last = this.popLastScreen()
    this.history.push((last && pathOf(last)) || fallback, last?.state)
  }
}

const pathOf = ({ pathname, search, hash }: RouteLocation) => pathname + search + hash
