import type { EmbeddedPage } from '../ui/shell/hosted-page/embedded-pages'

/** What the main window asks of the host of its web page. */
type Command =
  | { msg: 'init'; url: string; authToken: string }
  | { msg: 'attach' | 'page-change'; page: EmbeddedPage; search?: string }
  | { msg: 'detach' | 'invalidate' | 'dismiss-drawers' }

/** What the host tells the windows. What stands in `info` was written by the page. */
type News =
  | { msg: 'is-attached'; value: boolean }
  | { msg: 'ready-to-display'; ready: boolean }
  | { msg: 'check-online' | 'logout' }
  | { msg: 'open-external-url'; info: { url?: unknown } }
  | { msg: 'load-workout'; info: WorkoutToLoad }
  | { msg: 'page-changed'; page: EmbeddedPage; pathname?: string; search?: string }
  | { msg: 'onboarding-notification-changed'; show: boolean }
  | { msg: 'resync-activity'; info: { activityId?: unknown } }
  | { msg: 'open-item'; info: ItemToOpen }
  | { msg: 'locale-changed'; locale?: unknown }

export type HostedPageMessage = Command | News

/** The request of a page to ride. Fields that don't count for it may be missing. */
export interface WorkoutToLoad {
  workoutId?: number
  plannedActivityId?: string | null
  recommendationReason?: number | null
  activityId?: string
  groupId?: string
  /** For administrators: the ride is simulated. */
  adminComplete?: boolean
  adminCompleteMultiplier?: number
  adminCompletePauseGapSeconds?: number
}

/** The request of a page to show one of these: something on the calendar, a workout, or the week around a day like "2024-03-04". */
export interface ItemToOpen {
  id?: unknown
  workoutId?: unknown
  day?: unknown
}

export type PageAnswer<Result = object> = ({ success: true } & Result) | { success: false; error: string }

/** Of the frame that the main window's page has for it. */
export const hostedFrameName = 'hosted-page'

/** How the main window's own page asks the host directly, and hears from it. */
export const pageRequestChannel = 'calendar-webview-message'
export const fullScreenModalChannel = 'webview-fullscreen-modal-state'
