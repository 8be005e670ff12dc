import { http } from '../api/http/transport'
import { dataFiles } from '../core/files/data-directory'
import { loadSerialPorts } from '../devices/transports/radio'
import { beats } from '../platform/node/beat'
import type { MachineBase, ProcessMembers } from '../platform/node/calls'
import { cipher } from '../platform/node/cipher'
import { thisComputer } from '../platform/node/computer'
import { connectionsWith } from '../platform/node/connections'

/** What windows can do with the computer, in addition to what `src/platform` offers to any application. */
export const nodeMembers = (base: MachineBase): ProcessMembers => ({
  computer: thisComputer,
  files: dataFiles(base.atStart['get-file-system-root-override']),
  cipher,
  http,
  connections: connectionsWith(loadSerialPorts),
  beats,
})
