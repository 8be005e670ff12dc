import { http } from '../api/http/transport'
import { dataFiles } from '../core/files/data-directory'
import { loadSerialPorts } from '../devices/transports/radio'
import { beats } from '../platform/beat'
import type { MachineBase, ProcessMembers } from '../platform/calls'
import { cipher } from '../platform/cipher'
import { thisComputer } from '../platform/computer'
import { connectionsWith } from '../platform/connections'

/** What documents can do with the computer beyond what the platform layer gives them. */
export const nodeMembers = (base: MachineBase): ProcessMembers => ({
  computer: thisComputer,
  files: dataFiles(base.atStart['get-file-system-root-override']),
  cipher,
  http,
  connections: connectionsWith(loadSerialPorts),
  beats,
})
