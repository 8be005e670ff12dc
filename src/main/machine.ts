import { join } from 'node:path'
import { http } from '../api/http/transport'
import { dataDirectoryOverride } from '../core/command-line'
import { dataFiles } from '../core/files/data-directory'
import { getContainer } from '../core/services'
import { openSqlite } from '../db/sqlite'
import { useMachine } from '../platform/machine'
import { app } from '../platform/main/app'
import { ipc } from '../platform/main/ipc'
import { openStore } from '../platform/main/store-file'
import { beats } from '../platform/node/beat'
import { cipher } from '../platform/node/cipher'
import { thisComputer } from '../platform/node/computer'
import { connections } from '../platform/node/connections'
import { standaloneMachine } from '../platform/node/node'
import { mainLease, TransactionLockQueue } from './lease/transaction-lock-queue'

/**
 * Sets the global `machine` for the main process. It has the same data directory and the same shared texts, such as the chosen theme, as
 * the `machine` of each document.
 */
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
