import { join } from 'node:path'
import { http } from '../api/http/transport'
import { dataDirectoryOverride } from '../core/command-line'
import { dataDirectory, dataFiles } from '../core/files/data-directory'
import { DefaultLogger } from '../core/logging/default-logger'
import { getContainer } from '../core/services'
import { openSqlite } from '../db/sqlite'
import { app } from '../platform/app'
import { cipher } from '../platform/cipher'
import { thisComputer } from '../platform/computer'
import { ipc } from '../platform/ipc'
import { useMachine } from '../platform/machine'
import { standaloneMachine } from '../platform/node'
import { outliveReaders } from '../platform/output'
import { openStore } from '../platform/store-file'
import { mainLease, TransactionLockQueue } from './lease/transaction-lock-queue'
import { start } from './start'

outliveReaders()
const override = dataDirectoryOverride()
const folder = dataDirectory(override)
const log = new DefaultLogger('Bootstrapper')

log.log('Acquiring single instance app lock')
const isFirst = await app.takeLock(folder)
log.log(`Lock check complete ${isFirst}`)
// An earlier start works on this data, and has our arguments now.
if (isFirst) await startHere()
else app.exit(0)

async function startHere() {
  // Beside the data, because a reset of the data leaves it alone.
  app.userData = `${folder}-user`
  const store = openStore(join(app.userData, 'store.json'), ipc)
  ipc.atStart('get-file-system-root-override', () => override)
  const members = {
    computer: thisComputer,
    files: dataFiles(override),
    cipher,
    http,
    sqlite: async (path: string) => openSqlite(path, mainLease(getContainer().get(TransactionLockQueue))),
  }
  useMachine(standaloneMachine(members, { atStart: { 'get-locale': app.locale() }, store }))
  await start()
}
