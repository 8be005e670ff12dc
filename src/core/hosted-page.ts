/** Pages of the web application that the main window shows as the hosted page. The web application knows them by the same names. */
export const EmbeddedPage = {
  Calendar: 'calendar',
  Career: 'career',
  Workouts: 'workouts',
  BrowseWorkouts: 'browse-workouts',
  Pedalpick: 'pedalpick',
  TrainingPlans: 'plans',
  GroupWorkouts: 'group-workouts',
  Account: 'account',
  Blank: 'blank',
  PostWorkout: 'post-workout',
  GettingStarted: 'getting-started',
} as const

export type EmbeddedPage = (typeof EmbeddedPage)[keyof typeof EmbeddedPage]

/** Messages from the main window to the code in the main process that hosts the embedded web page. */
type Command =
  | { msg: 'init'; url: string; authToken: string }
  | { msg: 'attach' | 'page-change'; page: EmbeddedPage; search?: string }
  | { msg: 'detach' | 'invalidate' | 'dismiss-drawers' }

/**
 * Messages about the embedded web page, from the code that hosts it to the windows. The content of `info` comes from the web page, so it
 * isn't trusted.
 */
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

/** A web page's request to start a ride. Fields that don't apply may be missing. */
export interface WorkoutToLoad {
  workoutId?: number
  plannedActivityId?: string | null
  recommendationReason?: number | null
  activityId?: string
  groupId?: string
  /** For administrators: true to simulate the ride from start to end instead of riding it. */
  adminComplete?: boolean
  adminCompleteMultiplier?: number
  adminCompletePauseGapSeconds?: number
}

/** A web page's request to show an item: an activity of the calendar, a workout, or the week around a day like "2024-03-04". */
export interface ItemToOpen {
  id?: unknown
  workoutId?: unknown
  day?: unknown
}

export type PageAnswer<Result = object> = ({ success: true } & Result) | { success: false; error: string }

/** The name of the frame in the main window that shows the embedded web page. */
export const hostedFrameName = 'hosted-page'

/** The IPC channel on which the main window sends requests to the code that hosts the web page, without the message bus. */
export const pageRequestChannel = 'calendar-webview-message'
export const fullScreenModalChannel = 'webview-fullscreen-modal-state'
