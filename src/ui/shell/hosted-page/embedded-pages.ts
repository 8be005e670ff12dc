import type { RouteLocation } from '../../kit/window-frame/route-history'

/** Pages of the web application that the main window shows as its own, by the names that both sides use. */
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

export const careerHealthSearch = '/health'

/** Paths of the pages in the web application. ":username" stands for any member's name. */
const paths: Record<EmbeddedPage, (search: string) => string> = {
  career: (search) => `/app/career/:username${search}`,
  calendar: (search) => `/app/calendar/:username${search}`,
  plans: (search) => `/app/plans/:username${search}`,
  workouts: (search) => `/app/workouts${search}`,
  'browse-workouts': (search) => `/app/workouts/list${search}`,
  pedalpick: (search) => `/app/cycling/pedalpick${search}`,
  'group-workouts': (search) => `/app/group-workouts${search}`,
  account: (search) => `/app/profile${search || '/rider-information'}`,
  'getting-started': (search) => `/app/getting-started${search}`,
  blank: (search) => `/app/blank${search}`,
  'post-workout': () => '/app/post-workout-survey',
}

/** Compares and normalises addresses of the web application. */
export const AppRoutes = {
  /** Treats the list of all workouts as a separate page. In the web application it's a part of "workouts". */
  normalizePage(page: EmbeddedPage, pathname: string | undefined): EmbeddedPage {
    const isList = page === EmbeddedPage.Workouts && /^\/app\/workouts\/list(\/|$)/.test(pathname ?? '')
    return isList ? EmbeddedPage.BrowseWorkouts : page
  },

  /** Whether `pathname` is the page's path followed by `search`, such as "/health". */
  pathMatchesPage(page: EmbeddedPage, search: string, pathname: string | undefined): boolean {
    if (search && !search.startsWith('/')) return false
    const wanted = piecesOf(paths[page](search))
    const shown = piecesOf(pathname ?? '')
    return wanted.length === shown.length && wanted.every((piece, at) => piece === ':username' || piece === shown[at])
  },
}

/** Whether the window shows a page of the web application, or the screen that replaces it when offline. */
export const isAtPages = (pathname: string): boolean =>
  ['/webview', '/offline-view', '/account-offline'].some((path) => pathname.startsWith(path))

/** Returns the part of a screen's address after the page's name: "/health?week=3" in "/webview/career/health?week=3". */
export function partIn({ pathname, search }: Pick<RouteLocation, 'pathname' | 'search'>): string {
  const below = pathname.split('/').slice(3).join('/')
  return (below && `/${below}`) + search
}

/**
 * Encodes a part of an address for the hosted page. A query stays as it is; a path becomes one parameter, escaped twice because the page's
 * router decodes it again.
 */
export const searchOf = (part: string): string =>
  part.startsWith('/') ? `${new URLSearchParams({ subPage: encodeURIComponent(part.slice(1)) })}` : part

/** Reverses `searchOf`. Paths such as "/settings", which the navigation passes, stay as they are. */
export function partOf(search = ''): string {
  const below = search.startsWith('subPage=') && new URLSearchParams(search).get('subPage')
  return below ? `/${decodeURIComponent(below)}` : search
}

const piecesOf = (path: string) => path.toLowerCase().split('/').filter(Boolean)
