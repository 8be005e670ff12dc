import { serveDocument } from '../platform/node'
import { nodeMembers } from './node-members'
import type { WindowProgram } from './start-window'

/** Its services take long to load, and most of these processes only serve a page, which waits for them. */
async function startWindow(load: () => Promise<WindowProgram>) {
  const start = await import('./start-window')
  await start.startWindow(load)
}

void serveDocument({
  programs: {
    /** Empty, for code given to `Window.evaluate`. */
    blank: async () => {},
    sync: () => startWindow(() => import('./sync')),
    database: () => startWindow(() => import('./database')),
  },
  members: nodeMembers,
})
