import { serveDocument } from '../platform/node'
import { nodeMembers } from './node-members'
import { startWindow } from './start-window'

void serveDocument({
  programs: {
    /** Empty, for code given to `Window.evaluate`. */
    blank: async () => {},
    sync: () => startWindow(() => import('./sync')),
    database: () => startWindow(() => import('./database')),
  },
  members: nodeMembers,
})
