import { http } from '../api/http/transport'
import { dataFiles } from '../core/files/data-directory'
import { documentLease } from '../core/transactions'
import { openSqlite } from '../db/sqlite'
import type { MachineBase, MachineMembers } from '../platform/calls'
import { cipher } from '../platform/cipher'
import { thisComputer } from '../platform/computer'
import { connections } from '../platform/connections'

/** What documents can do with the computer beyond what the platform layer gives them. */
export function nodeMembers(base: MachineBase, atEnd: (step: () => unknown) => void): MachineMembers {
  const leases = documentLease(base)
  return {
    computer: thisComputer,
    files: dataFiles(base.atStart['get-file-system-root-override']),
    cipher,
    http,
    connections,
    async sqlite(path) {
      const file = openSqlite(path, leases)
      atEnd(() => file.close())
      return file
    },
  }
}
