import type { Accounts } from '../members'
import { Answer, Refusal, type Resources } from '../resource'

/** Answers requests that lead to the hosted pages: the sign-in, and the question whether the service is there. */
export function signInResources(accounts: Accounts): Resources {
  return {
    // Leads from the service's bare address to the first page. The terminal prints that address, and a developer may open it in a browser.
    'GET ': () =>
      new Answer(undefined, { status: 302, headers: { location: '/auth/basic-or-redirect?path=/app/embedded/app/getting-started' } }),
    'GET app/embedded/ping': () => new Answer(),
    'GET auth/basic-or-redirect': ({ member, query }) => {
      if (!member) {
        const headers = { 'content-type': 'text/plain; charset=utf-8', 'www-authenticate': 'Basic realm="GlimmerFenn"' }
        return new Answer('Sign in with your user name and password.', { status: 401, headers })
      }
      const location = ownPath(query.path ?? '/')
      const cookie = `session=${accounts.openSession(member)}; Path=/; HttpOnly; SameSite=Lax`
      return new Answer(undefined, { status: 302, headers: { location, 'set-cookie': cookie } })
    },
  }
}

/**
 * Returns the page to open after the sign-in. Refuses addresses of other sites: otherwise a link to the sign-in could lead on to any page.
 */
function ownPath(path: string): string {
  const here = 'http://here'
  const target = URL.canParse(path, here) ? new URL(path, here) : undefined
  if (target?.origin !== here) throw new Refusal(400, `After signing in only pages of this service can follow, not ${path}`)
  return target.pathname + target.search
}
