import { serveDocument } from '../platform/node/node'
import { loadWindow } from './load-window'
import { nodeMembers } from './node-members'

void serveDocument({
  programs: {
    /** A program that does nothing. The window only runs code that is passed to `Window.evaluate`. */
    blank: async () => {},
    sync: () => loadWindow(() => import('./sync')),
    database: () => loadWindow(() => import('./database')),
  },
  members: nodeMembers,
})
