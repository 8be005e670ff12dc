import { mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { when } from 'mobx'
import { ICredentialService } from '../../src/api/credentials'
import { dataDirectory } from '../../src/core/files/data-directory'
import { fill, newContainer, type Service } from '../../src/core/services'
import { documentLease } from '../../src/core/transactions'
import { databaseName } from '../../src/db/archive'
import type { NodeDbConnection } from '../../src/db/node-connection'
import { openSqlite } from '../../src/db/sqlite'
import { stores } from '../../src/domain/window-services'
import type { TransactionLockQueue } from '../../src/main/lease/transaction-lock-queue'
import { MemberService } from '../../src/members/member-service'
import { useMachine } from '../../src/platform/machine'
import { filesUnder } from '../../src/platform/node/files'
import { standaloneMachine } from '../../src/platform/node/node'
import { nodeMembers } from '../../src/windows/node-members'
import { common, member } from '../../src/windows/services'

// Runs the services of the application's main window in a separate process, without showing a window.

/** Moves a database into this folder, to the place where the application expects it. */
export async function moveDatabase(connection: NodeDbConnection, folder: string) {
  const path = join(dataDirectory(folder), databaseName)
  mkdirSync(dirname(path), { recursive: true })
  connection.db.prepare('VACUUM INTO ?').run(path)
  await connection.close()
}

/** Needed only for a main window that also writes data and synchronises them: a folder, a web service and additional services. */
export interface Surroundings {
  /** Folder with the window's database and files, in place of the data directory. */
  folder: string
  /** Address of the web service. */
  url: string
  username: string
  password: string
  leases: TransactionLockQueue
  services: readonly (readonly Service[])[]
}

/**
 * Creates the services of the main window. Completes when the member's profile has been read. The log of the services is silenced, so that
 * only the caller's results are printed.
 */
export async function openMainWindow(folder: string, memberId: number, around?: Surroundings) {
  console.log = console.debug = console.warn = () => {}
  const base = standaloneMachine({} as never, {
    atStart: { 'get-file-system-root-override': folder, 'get-locale': 'en-US', 'get-http-client-endpoint': around?.url },
    send: () => {},
    ...(around && { invoke: async (name: string, ...args: unknown[]) => answerAsMain(around, name, args) }),
  })
  const files = around && { files: filesUnder(around.folder) }
  useMachine({ ...base, ...nodeMembers(base), ...files, sqlite: async (path) => openSqlite(path, documentLease(base)) })
  base.store.set('memberId', `${memberId}`)
  base.store.set('username', around?.username)
  const services = fill(newContainer(), ...common, member, stores, ...(around?.services ?? []))
  await services.get(ICredentialService).init()
  await when(() => services.get(MemberService).current !== null)
  return services
}

function answerAsMain({ leases, password }: Surroundings, name: string, [lease]: unknown[]): unknown {
  if (name === 'get-password') return password
  if (name === 'aquire-transaction-lock') return leases.aquireTransactionLock(leases)
  if (name === 'release-transaction-lock') return leases.releaseTransactionLock(leases, String(lease))
  throw new Error(`Nobody answers "${name}" here`)
}
