import type { RouteHistory, RouteLocation } from '../kit/window-frame/route-history'

/** Records the screens that the member has visited, and navigates back through them. */
export class NavigationHistory {
  currentLocation: RouteLocation | null = null
  /** Previous locations, the newest last. */
  readonly lastScreenHistory: RouteLocation[] = []
  hideActionFromHistory = false

  constructor(private readonly history: Pick<RouteHistory, 'location' | 'push' | 'replace' | 'listen'>) {
    // The window may have opened its first screen before this service was created.
    this.screenChanged(history.location)
    history.listen((location) => this.screenChanged(location))
  }

  get lastScreen(): string | null {
    return this.lastScreenHistory.at(-1)?.pathname ?? null
  }

  popLastScreen(): RouteLocation | undefined {
    return this.lastScreenHistory.pop()
  }

  /** Removes the query from the previous screen's address. Going back then opens that screen without the ride that the query names. */
  dropLastQuery() {
    const last = this.popLastScreen()
    if (last) this.lastScreenHistory.push({ ...last, search: '' })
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

  /** Opens the previous screen, or `fallback` if there's none. Skips rides and screens that join a group, because they would start anew. */
  goBack(fallback: string) {
    this.hideActionFromHistory = true
    let last = this.popLastScreen()
    while (last && /^\/(workoutplayer|join-group-workout)\//.test(last.pathname)) last = this.popLastScreen()
    this.history.push((last && pathOf(last)) || fallback, last?.state)
  }
}

const pathOf = ({ pathname, search, hash }: RouteLocation) => pathname + search + hash
