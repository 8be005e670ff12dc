import { serveDocument } from '../platform/node/node'
import { startWindow } from './load-window'
import { nodeMembers } from './node-members'

void serveDocument({
  programs: {
    /** An empty program, for code given to `Window.evaluate`. */
    blank: async () => {},
    sync: () => startWindow(() => import('./sync')),
    database: () => startWindow(() => import('./database')),
  },
  members: nodeMembers,
})
