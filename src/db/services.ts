import { reportError } from '../core/background-errors'
import { MessageBus } from '../core/bus/message-bus'
import { FileSystem } from '../core/files/file-system'
import { alias, derived, given, one, token } from '../core/services'
import { machine } from '../platform/machine'
import { EntityChangeManager } from './changes'
import { DesktopDbConnection, IDbConnection, IEmbeddedDbConnection } from './connection'
import type { Member } from './query-builder'
import * as repositories from './repositories'

/** Knows the signed-in member. */
const ICredentialService = token<{ memberId?: Member }>('ICredentialService')

const fileIn = (name: string) => derived(FileSystem, (files) => async () => machine.sqlite(await files.resolve(name)))
/** For repositories of tables in which several members may each have a row of the same id. */
export const memberScope = derived(ICredentialService, (credentials) => () => credentials.memberId)
export const changes = [IDbConnection, EntityChangeManager] as const

/** For documents. The main process has a `NodeDbConnection` under each of these names. */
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
