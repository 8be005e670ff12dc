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

const piecesOf = (path: string) => path.toLowerCase().split('/').filter(Boolean)
