import type { RouteLocation } from '../../kit/window-frame/route-history'

/** The pages of the web application that the main window shows as its own. Both sides know them by these names. */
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

/** ":username" stands for whatever the member is called. */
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

/** Where the web application has its pages. */
export const AppRoutes = {
  /** The list of all workouts is a page of its own here, which the web application doesn't tell apart. */
  normalizePage(page: EmbeddedPage, pathname: string | undefined): EmbeddedPage {
    const isList = page === EmbeddedPage.Workouts && /^\/app\/workouts\/list(\/|$)/.test(pathname ?? '')
    return isList ? EmbeddedPage.BrowseWorkouts : page
  },

  /** `search` is what follows the page's own path, such as "/health". */
  pathMatchesPage(page: EmbeddedPage, search: string, pathname: string | undefined): boolean {
    if (search && !search.startsWith('/')) return false
    const wanted = piecesOf(paths[page](search))
    const shown = piecesOf(pathname ?? '')
    return wanted.length === shown.length && wanted.every((piece, at) => piece === ':username' || piece === shown[at])
  },
}

/** Whether the window shows a page of the web application, or what stands in for it without a connection. */
export const isAtPages = (pathname: string): boolean =>
  ['/webview', '/offline-view', '/account-offline'].some((path) => pathname.startsWith(path))

/** What follows the page in the address of a screen: "/health?week=3" in "/webview/career/health?week=3". */
export function partIn({ pathname, search }: Pick<RouteLocation, 'pathname' | 'search'>): string {
  const below = pathname.split('/').slice(3).join('/')
  return (below && `/${below}`) + search
}

/** Writes a part as the page is asked for it: a query as it is, a path as one parameter, escaped once more for the page's own router. */
export const searchOf = (part: string): string =>
  part.startsWith('/') ? `${new URLSearchParams({ subPage: encodeURIComponent(part.slice(1)) })}` : part

/** The reverse of `searchOf`. The navigation asks for paths such as "/settings" as they are. */
export function partOf(search = ''): string {
  const below = search.startsWith('subPage=') && new URLSearchParams(search).get('subPage')
  return below ? `/${decodeURIComponent(below)}` : search
}

const piecesOf = (path: string) => path.toLowerCase().split('/').filter(Boolean)
