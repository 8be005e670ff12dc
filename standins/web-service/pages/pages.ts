import type { Accounts } from '../members'
import { Answer, Refusal, type Resources } from '../resource'
import style from './hosted.css?raw'
import page from './hosted.html?raw'
import program from './hosted.js?raw'

/** What applications load into their windows: the sign-in that leads to a page, and the one page that stands for all. */
export function pageResources(accounts: Accounts): Resources {
  return {
    'GET app/embedded/ping': () => new Answer(),
    'GET app/embedded/app/{page…}': () => text('text/html', page),
    'GET app/embedded/hosted.css': () => text('text/css', style),
    'GET app/embedded/hosted.js': () => text('text/javascript', program),
    'GET auth/basic-or-redirect': ({ member, query }) => {
      if (!member)
        return text('text/plain', 'Sign in with your user name and password.', 401, { 'www-authenticate': 'Basic realm="GlimmerFenn"' })
      const location = ownPath(query.path ?? '/')
      const cookie = `session=${accounts.openSession(member)}; Path=/; HttpOnly; SameSite=Lax`
      return new Answer(undefined, { status: 302, headers: { location, 'set-cookie': cookie } })
    },
  }
}

const text = (type: string, body: string, status = 200, headers = {}) =>
  new Answer(body, { status, headers: { 'content-type': `${type}; charset=utf-8`, ...headers } })

/** Else a link to this address could lead on to anybody's page. */
function ownPath(path: string): string {
  const here = 'http://here'
  const target = URL.canParse(path, here) ? new URL(path, here) : undefined
  if (target?.origin !== here) throw new Refusal(400, `After signing in only pages of this service can follow, not ${path}`)
  return target.pathname + target.search
}
