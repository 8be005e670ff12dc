import { serveDocument } from '../platform/node'
import { nodeMembers } from './node-members'

void serveDocument({
  programs: {
    /** Empty, for code given to `Window.evaluate`. */
    blank: async () => {},
  },
  members: nodeMembers,
})
