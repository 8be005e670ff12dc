import type { CredentialStorage } from '../api/credentials'
import { alias, one, token } from '../core/services'
import { changes, memberScope } from '../db/services'
import { StoredCredentials } from './credential-storage'
import { GlobalSettingRepository, UniqueInstanceId } from './global-settings'
import { MemberSettingRepository } from './member-setting-repository'

/** The classes about members that the service container of every process offers. Processes that use the web service add more. */
export const members = [
  one(GlobalSettingRepository, changes),
  one(UniqueInstanceId, [GlobalSettingRepository]),
  one(MemberSettingRepository, [...changes, memberScope]),
  one(StoredCredentials, []),
  alias(token<CredentialStorage>('ICredentialStorage'), StoredCredentials),
]
