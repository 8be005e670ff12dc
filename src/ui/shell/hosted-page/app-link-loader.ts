import { makeObservable, observable, runInAction } from 'mobx'
import type { WebOnlineService } from '../../../api/web-online'
import type { MessageBus } from '../../../core/bus/message-bus'
import { MessageType } from '../../../core/bus/message-type'
import { type Clock, systemClock } from '../../../core/clock'
import { trackedAction } from '../../../core/tracked-action'
import type { RouteHistory } from '../../kit/window-frame/route-history'

const playerPath = 'workoutPlayer/'

/** Opens links in the application that the member has clicked in other programs, such as a browser. Ignores them during a ride. */
export class AppLinkLoader {
  rideLoaded = false
  /** Address to open after the welcome screen, because a link was clicked while that was open. */
  deferredPath: string | undefined

  constructor(
    private readonly messageBus: MessageBus,
    private readonly webOnline: Pick<WebOnlineService, 'isOnline'>,
    private readonly route: Pick<RouteHistory, 'location' | 'push'>,
    private readonly clock: Clock = systemClock,
  ) {
    makeObservable(this, { rideLoaded: observable })
  }

  init() {
    this.messageBus.subscribe(MessageType.AppLoadFromLink, ({ path }) => this.loadPath(path))
    this.messageBus.subscribe(MessageType.RideIsLoaded, ({ workoutId }) => this.setRideLoaded(workoutId !== null))
  }

  setRideLoaded(rideLoaded: boolean) {
    runInAction(() => (this.rideLoaded = rideLoaded))
  }

  clearDeferredPath() {
    this.deferredPath = undefined
  }

  /** Opens a link that was clicked in another program. `path` has no scheme, for example "workoutPlayer/123?plannedActivityId=9". */
  loadPath(path: string) {
    if (this.rideLoaded) return
    const { pathname } = this.route.location
    const isRide = path.startsWith(playerPath)
    const target = isRide ? playerRoute(path) : `/${path.replace(/^\/+/, '')}`
    if (pathname.includes('welcome')) this.deferredPath = target
    else if (isRide && this.webOnline.isOnline && pathname.startsWith('/webview/')) return this.publishLoadWorkoutMessage(path)
    else if (isRide && !this.webOnline.isOnline) this.route.push(target)
    // Changes the window's location a moment later, because other subscribers of the same message may still read the present one.
    else this.clock.after(0, () => this.route.push(target))
    void this.messageBus.publish(trackedAction('LoadFromWeb', path))
  }

  /** Opens a workout by the same message that the hosted page sends when a member clicks "Load Workout". */
  publishLoadWorkoutMessage(path: string) {
    const [, id, query] = /^workoutPlayer\/(\d+)[^?]*(.*)$/s.exec(path) ?? []
    if (!id) return console.warn('Invalid workout player path format:', path)
    const parameters = new URLSearchParams(query)
    const reason = Number.parseInt(parameters.get('recommendationReason') ?? '', 10)
    const info = {
      workoutId: Number(id),
      plannedActivityId: parameters.get('plannedActivityId') ?? undefined,
      recommendationReason: Number.isNaN(reason) ? undefined : reason,
    }
    void this.messageBus.publish({ type: MessageType.WebViewMessage, data: { msg: 'load-workout', info } })
  }
}

/** Returns the player's address for a link to a workout. Anything between the workout's number and the query is left out. */
function playerRoute(path: string) {
  const [, id, query] = /^workoutPlayer\/(\d+)(\?.*)?/s.exec(path) ?? []
  return `/workoutplayer/${id ? id + (query ?? '') : path.slice(playerPath.length)}`
}
