import { DateTime } from 'luxon'
import { use, useEffect } from 'react'
import type { HttpTransport } from '../../api/http/transport'
import { type Config, config } from '../../core/config'
import { getContainer } from '../../core/services'
import type { SystemInfoProvider } from '../../core/system-info'
import type { GlobalSettingRepository } from '../../members/global-settings'
import { machine } from '../../platform/machine'
import type { RouteHistory, RouteLocation } from '../kit/window-frame/route-history'
import { ScreenServicesContext } from '../kit/window-frame/screen-services'

/** Sends usage statistics: which screens and buttons are used, but not by whom. Active only in builds of the channel "Production". */
export class AnalyticsService {
  currentScreen: string | undefined
  readonly #endpoint: string | undefined
  #clientId?: Promise<string>

  constructor(
    private readonly settings: Pick<GlobalSettingRepository, 'save' | 'findOrCreate'>,
    systemInfo: Pick<SystemInfoProvider, 'isProduction' | 'isWindows'>,
    history: Pick<RouteHistory, 'location' | 'listen'>,
    { analyticsAddress, googleAnlyticsMeasurementId, googleAnlyticsWindowsApiKey, googleAnlyticsMacApiKey }: Config = config,
    private readonly http: Pick<HttpTransport, 'send'> = machine.http,
  ) {
    this.currentScreen = screenName(history.location)
    history.listen((location) => this.screenChanged(location))
    const query = new URLSearchParams({
      measurement_id: googleAnlyticsMeasurementId,
      api_secret: systemInfo.isWindows ? googleAnlyticsWindowsApiKey : googleAnlyticsMacApiKey,
    })
    if (systemInfo.isProduction && analyticsAddress) this.#endpoint = `${analyticsAddress}/mp/collect?${query}`
  }

  async event(name = 'click', params: Record<string, string> = {}): Promise<void> {
    const url = this.#endpoint
    if (!url) return
    this.#clientId ??= this.#findClientId()
    this.#clientId.catch(() => (this.#clientId = undefined))
    const body = JSON.stringify({ client_id: await this.#clientId, events: [{ name, params }] })
    const headers = { 'Content-Type': 'application/json' }
    await this.http.send(crypto.randomUUID(), { method: 'POST', url, headers, body, timeout: 30_000 })
  }

  pageView(screen: string): Promise<void> {
    this.currentScreen = screen
    return this.event('page_view', { page_title: screen })
  }

  click(element: string): Promise<void> {
    return this.event('click', { element_name: element, page_title: this.currentScreen ?? '' })
  }

  screenChanged(location: RouteLocation) {
    const screen = screenName(location)
    if (screen && screen !== this.currentScreen) void this.pageView(screen)
  }

  /** Random id of this installation for the usage statistics, created on first use. */
  async #findClientId(): Promise<string> {
    const id = 'ANALYTICS_CLIENT_ID'
    const created = { value: crypto.randomUUID(), updated: DateTime.utc() }
    const { value } = await this.settings.findOrCreate({ id }, created)
    if (!value) await this.settings.save({ id, ...created })
    return value || created.value
  }
}

/**
 * The functions below count a click or a page view in the usage statistics, without waiting. A failed request is logged and not repeated.
 */
export const trackClick = (element: string) => void getContainer().get(AnalyticsService).click(element)
export const trackPageView = (screen: string) => void getContainer().get(AnalyticsService).pageView(screen)

/** Counts a page view in the usage statistics each time this part of a screen appears. */
export function usePageView(screen: string, isShown = true) {
  const { trackPageView } = use(ScreenServicesContext)
  useEffect(() => {
    if (isShown) trackPageView(screen)
  }, [screen, isShown, trackPageView])
}

const screenName = ({ pathname }: RouteLocation): string | undefined =>
  pathname.includes('workoutplayer') ? 'workout_player' : screenNames[pathname.replace(/^\//, '')]

const screenNames: Record<string, string> = {
  admin: 'admin',
  account: 'account',
  'account/ride-sync': 'activity_sync',
  career: 'career',
  calendar: 'calendar',
  devices: 'devices',
  login: 'login',
  plans: 'training_plans',
  'plans/plan-builder/plan-name': 'plan_name',
  'plans/plan-builder': 'plan_name',
  'plans/plan-builder/training-load': 'plan_load',
  'plans/plan-builder/volume': 'plan_volume',
  'plans/plan-builder/experience': 'plan_experience',
  'plans/plan-builder/fitness-assessments': 'plan_testing',
  'plans/plan-builder/start-date': 'plan_dates',
  'plans/plan-builder/events': 'plan_events',
  'plans/plan-builder/no-events': 'plan_events',
  'plans/plan-builder/time-off': 'plan_timeoff',
  'plans/plan-builder/schedule': 'plan_days',
  'plans/plan-builder/overview': 'plan_review',
  'plans/plan-phase/12/plan-details/145': 'plan_preview',
  'plans/plan-phase/12': 'base_plans',
  'plans/plan-phase/20': 'build_plans',
  'plans/plan-phase/17': 'specialty_plans',
  'plans/plan-phase/18': 'road_plans',
  'plans/plan-phase/44': 'triathlete_plans',
  'plans/plan-phase/49': 'offroad_plans',
  'plans/plan-phase/23': 'enthusiast_plans',
  pedalpick: 'pedalpick',
  workouts: 'workouts',
  'workouts/custom': 'custom_workouts',
  'workouts/favorites': 'favorite_workouts',
  'workouts/group-workouts': 'group_workouts',
  'workouts/teams': 'team_workouts',
  welcome: 'welcome',
}
