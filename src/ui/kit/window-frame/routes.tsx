import { observer } from 'mobx-react-lite'
import { createContext, type ReactNode, use } from 'react'
import { RenderErrorBoundary } from './render-error-boundary'
import { routeHistory } from './route-history'

export const RouteHistoryContext = createContext(routeHistory)

export type RouteParameters = Record<string, string | undefined>

interface RouteProps {
  /**
   * Pattern for the path of a screen, such as "/workoutplayer/:id". Unless `exact` is set, it also matches longer paths. Without a pattern,
   * the screen is always shown.
   */
  path?: string | readonly string[]
  exact?: boolean
  children?: ReactNode | ((parameters: RouteParameters) => ReactNode)
}

export interface AppRouteProps extends RouteProps {
  /** Name of the screen in the log. Defaults to its path. */
  tag?: string
  withoutIndexing?: boolean
}

/** A screen that is shown while the window is at the screen's path. If the screen fails, the rest of the window goes on. */
export const AppRoute = ({ tag, withoutIndexing, ...route }: AppRouteProps) => (
  <RenderErrorBoundary tag={routeTag(tag, route.path)} withoutIndexing={withoutIndexing}>
    <Route {...route} />
  </RenderErrorBoundary>
)

export function routeTag(tag?: string, path?: RouteProps['path']): string {
  if (Boolean(tag) === Boolean(path)) return 'RouteWithoutPathOrTag'
  return tag ?? (typeof path === 'string' ? path : `[${path?.join()}]`)
}

const Route = observer(({ path = '/', exact, children }: RouteProps) => {
  const { location } = use(RouteHistoryContext)
  const parameters = [path]
    .flat()
    .reduce<RouteParameters | undefined>((found, each) => found ?? matchPath(location.pathname, each, exact), undefined)
  if (!parameters) return null
  return typeof children === 'function' ? children(parameters) : children
})

/** The parameters that a pattern such as "/workoutplayer/:id" finds in a path, or undefined if the pattern doesn't match. */
export function matchPath(pathname: string, pattern: string, exact = false): RouteParameters | undefined {
  const below = exact ? '{/}?' : '{/*}?'
  const match = new URLPattern({ pathname: pattern.replace(/\/$/, '') + below }, { ignoreCase: true }).exec({ pathname })
  return match
    ? Object.fromEntries(Object.entries(match.pathname.groups).map(([name, value]) => [name, value && decoded(value)]))
    : undefined
}

/** Decodes a parameter of a screen's path. In links from outside it may contain a lone "%", which can't be decoded. */
function decoded(value: string) {
  try {
    return decodeURIComponent(value)
  } catch {
    return value
  }
}
