import { serveDocument } from '../platform/node/node'
import { loadWindow } from './load-window'
import { nodeMembers } from './node-members'

void serveDocument({
  programs: {
    /** An empty program, for code given to `Window.evaluate`. */
    blank: async () => {},
    sync: () => loadWindow(() => import('./sync')),
    database: () => loadWindow(() => import('./database')),
  },
  members: nodeMembers,
})
