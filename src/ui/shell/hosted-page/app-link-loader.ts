import { makeObservable, observable, runInAction } from 'mobx'
import type { WebOnlineService } from '../../../api/web-online'
import type { MessageBus } from '../../../core/bus/message-bus'
import { MessageType } from '../../../core/bus/message-type'
import { type Clock, systemClock } from '../../../core/clock'
import { trackedAction } from '../../../core/tracked-action'
import type { RouteHistory } from '../../kit/window-frame/route-history'

const playerPath = 'workoutPlayer/'

/** Follows the links by which other programs open the application. During a ride they do nothing. */
export class AppLinkLoader {
  rideLoaded = false
  /** Where a link leads that came while the welcome screen was there. That goes on to it. */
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

  /** `path` is the link without its scheme, like "workoutPlayer/123?plannedActivityId=9". */
  loadPath(path: string) {
    if (this.rideLoaded) return
    const { pathname } = this.route.location
    const isRide = path.startsWith(playerPath)
    const target = isRide ? playerRoute(path) : `/${path.replace(/^\/+/, '')}`
    if (pathname.includes('welcome')) this.deferredPath = target
    else if (isRide && this.webOnline.isOnline && pathname.startsWith('/webview/')) return this.publishLoadWorkoutMessage(path)
    else if (isRide && !this.webOnline.isOnline) this.route.push(target)
    // Whoever hears of the link with us may still look at where the window is.
    else this.clock.after(0, () => this.route.push(target))
    void this.messageBus.publish(trackedAction('LoadFromWeb', path))
  }

  /** As when the hosted page asks for the ride. */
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

/** What follows a workout's number and isn't a query is left out. */
function playerRoute(path: string) {
  const [, id, query] = /^workoutPlayer\/(\d+)(\?.*)?/s.exec(path) ?? []
  return `/workoutplayer/${id ? id + (query ?? '') : path.slice(playerPath.length)}`
}
