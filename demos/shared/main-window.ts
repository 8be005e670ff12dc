import { mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { when } from 'mobx'
import { ICredentialService } from '../../src/api/credentials'
import { dataDirectory } from '../../src/core/files/data-directory'
import { fill, newContainer } from '../../src/core/services'
import { documentLease } from '../../src/core/transactions'
import { databaseName } from '../../src/db/archive'
import type { NodeDbConnection } from '../../src/db/node-connection'
import { openSqlite } from '../../src/db/sqlite'
import { stores } from '../../src/domain/window-services'
import { MemberService } from '../../src/members/member-service'
import { useMachine } from '../../src/platform/machine'
import { standaloneMachine } from '../../src/platform/node'
import { nodeMembers } from '../../src/windows/node-members'
import { common, member } from '../../src/windows/services'

// The services of the main window in a process of their own, without a screen, for benchmarks.

/** Makes it the database of a data directory. */
export async function moveDatabase(connection: NodeDbConnection, folder: string) {
  const path = join(dataDirectory(folder), databaseName)
  mkdirSync(dirname(path), { recursive: true })
  connection.db.prepare('VACUUM INTO ?').run(path)
  await connection.close()
}

/** Completes when the member's profile has been read. Only the caller's results are printed. */
export async function openMainWindow(folder: string, memberId: number) {
  console.log = console.debug = console.warn = () => {}
  const base = standaloneMachine({} as never, {
    atStart: { 'get-file-system-root-override': folder, 'get-locale': 'en-US' },
    send: () => {},
  })
  useMachine({ ...base, ...nodeMembers(base), sqlite: async (path) => openSqlite(path, documentLease(base)) })
  base.store.set('memberId', `${memberId}`)
  const services = fill(newContainer(), ...common, member, stores)
  await services.get(ICredentialService).init()
  await when(() => services.get(MemberService).current !== null)
  return services
}
