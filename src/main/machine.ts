import { join } from 'node:path'
import { http } from '../api/http/transport'
import { dataDirectoryOverride } from '../core/command-line'
import { dataFiles } from '../core/files/data-directory'
import { getContainer } from '../core/services'
import { openSqlite } from '../db/sqlite'
import { app } from '../platform/app'
import { beats } from '../platform/beat'
import { cipher } from '../platform/cipher'
import { thisComputer } from '../platform/computer'
import { connections } from '../platform/connections'
import { ipc } from '../platform/ipc'
import { useMachine } from '../platform/machine'
import { standaloneMachine } from '../platform/node'
import { openStore } from '../platform/store-file'
import { mainLease, TransactionLockQueue } from './lease/transaction-lock-queue'

/** Sets `machine` for the main process. Documents get the same store and data directory. */
export function giveMachine() {
  const store = openStore(join(app.userData, 'store.json'), ipc)
  const override = dataDirectoryOverride()
  ipc.atStart('get-file-system-root-override', () => override)
  const members = {
    computer: thisComputer,
    files: dataFiles(override),
    cipher,
    http,
    connections,
    beats,
    sqlite: async (path: string) => openSqlite(path, mainLease(getContainer().get(TransactionLockQueue))),
  }
  useMachine(standaloneMachine(members, { atStart: { 'get-locale': app.locale() }, store }))
}
