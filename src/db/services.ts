import { reportError } from '../core/background-errors'
import { MessageBus } from '../core/bus/message-bus'
import { FileSystem } from '../core/files/file-system'
import { alias, derived, given, one, token } from '../core/services'
import { machine } from '../platform/machine'
import { EntityChangeManager } from './changes'
import { DesktopDbConnection, IDbConnection, IEmbeddedDbConnection } from './connection'
import type { MemberId } from './query-builder'
import * as repositories from './repositories'

/** The key under which the service container has the signed-in member's id. */
const ICredentialService = token<{ memberId?: MemberId }>('ICredentialService')

const fileIn = (name: string) => derived(FileSystem, (files) => async () => machine.sqlite(await files.resolve(name)))
/** Passes the signed-in member's id to classes that read and write tables in which several members may have a row with the same id. */
export const memberScope = derived(ICredentialService, (credentials) => () => credentials.memberId)
export const changes = [IDbConnection, EntityChangeManager] as const

/**
 * The database connections of documents, for the service container. The main process registers a `NodeDbConnection` under the same names.
 */
export const connections = [
  one(DesktopDbConnection, [fileIn('container.sqlite')]),
  alias(IDbConnection, DesktopDbConnection),
  one(DesktopDbConnection, [fileIn('embedded_static.sqlite')], IEmbeddedDbConnection),
]

export const database = [
  one(EntityChangeManager, [MessageBus, given(reportError)]),
  one(repositories.MassUpdateRepository, changes),
  one(repositories.MemberRepository, changes),
]
