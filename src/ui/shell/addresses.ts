import { matchPath } from '../kit/window-frame/routes'
import { EmbeddedPage } from './hosted-page/embedded-pages'

export const welcomePath = '/welcome'
export const playerPath = '/workoutplayer/:id'

/** What the panel with a workout's details shows. A location's state names one as `workoutDetailsView`. */
export enum WorkoutDetailsView {
  Details = 0,
  Group = 1,
  MyRides = 2,
  Outside = 3,
  Alternates = 4,
}

/** All that have a screen in the main window, beside the pages of the web application. */
const screens = [welcomePath, playerPath, '/devices', '/admin', '/account-offline', '/join-group-workout/:roomId']

/** Short ones for pages of the web application. */
const shortcuts: Record<string, EmbeddedPage> = {
  '/calendar': EmbeddedPage.Calendar,
  '/workouts': EmbeddedPage.Workouts,
  '/pedalpick': EmbeddedPage.Pedalpick,
  '/career': EmbeddedPage.Career,
  '/plans': EmbeddedPage.TrainingPlans,
  '/getting-started': EmbeddedPage.GettingStarted,
}

/** A link may name anything. */
export const pageNamed = (name = '') => Object.values(EmbeddedPage).find((page) => page === name)

/** Where an address leads instead. Nowhere when it's a screen's own. One that names no screen is lost. */
export function redirectFrom(pathname: string, search = ''): { to: string; isLost: boolean } | undefined {
  const shortcut = Object.keys(shortcuts).find((from) => matchPath(pathname, from))
  if (shortcut) {
    // The stages of the plan builder are pages below that of the plans.
    const rest = shortcut === '/plans' ? pathname.slice(shortcut.length) + search : ''
    return { to: `/webview/${shortcuts[shortcut]}${rest}`, isLost: false }
  }
  const page = matchPath(pathname, '/webview/:page') ?? matchPath(pathname, '/offline-view/:page')
  const isScreen = page ? pageNamed(page.page) : screens.some((screen) => matchPath(pathname, screen))
  return isScreen ? undefined : { to: `/webview/${EmbeddedPage.Career}`, isLost: true }
}
