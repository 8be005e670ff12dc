import { matchPath } from '../kit/window-frame/routes'
import { EmbeddedPage } from './hosted-page/embedded-pages'

export const welcomePath = '/welcome'
export const playerPath = '/workoutplayer/:id'

/** Views of the panel with a workout's details. A location's state selects one as `workoutDetailsView`. */
export enum WorkoutDetailsView {
  Details = 0,
  Group = 1,
  MyRides = 2,
  Outside = 3,
  Alternates = 4,
}

/** Paths of all screens in the main window, apart from the pages of the web application. */
const screens = [welcomePath, playerPath, '/devices', '/admin', '/account-offline', '/join-group-workout/:roomId']

/** Short paths for pages of the web application. */
const shortcuts: Record<string, EmbeddedPage> = {
  '/calendar': EmbeddedPage.Calendar,
  '/workouts': EmbeddedPage.Workouts,
  '/pedalpick': EmbeddedPage.Pedalpick,
  '/career': EmbeddedPage.Career,
  '/plans': EmbeddedPage.TrainingPlans,
  '/getting-started': EmbeddedPage.GettingStarted,
}

/** Returns the page with this name, or undefined: links may contain any name. */
export const pageNamed = (name = '') => Object.values(EmbeddedPage).find((page) => page === name)

/**
 * Returns the address that this one redirects to, or undefined if it has a screen of its own. `isLost` marks an address without any
 * screen.
 */
export function redirectFrom(pathname: string, search = ''): { to: string; isLost: boolean } | undefined {
  const shortcut = Object.keys(shortcuts).find((from) => matchPath(pathname, from))
  if (shortcut) {
    // Paths below "/plans" are kept, because the stages of the plan builder are pages there.
    const rest = shortcut === '/plans' ? pathname.slice(shortcut.length) + search : ''
    return { to: `/webview/${shortcuts[shortcut]}${rest}`, isLost: false }
  }
  const page = matchPath(pathname, '/webview/:page') ?? matchPath(pathname, '/offline-view/:page')
  const isScreen = page ? pageNamed(page.page) : screens.some((screen) => matchPath(pathname, screen))
  return isScreen ? undefined : { to: `/webview/${EmbeddedPage.Career}`, isLost: true }
}
