import type { CredentialStorage } from '../api/credentials'
import { alias, one, token } from '../core/services'
import { changes, memberScope } from '../db/services'
import { StoredCredentials } from './credential-storage'
import { GlobalSettingRepository, UniqueInstanceId } from './global-settings'
import { MemberSettingRepository } from './member-setting-repository'

/** For every process. Those that work with the web service add the member's own services. */
export const members = [
  one(GlobalSettingRepository, changes),
  one(UniqueInstanceId, [GlobalSettingRepository]),
  one(MemberSettingRepository, [...changes, memberScope]),
  one(StoredCredentials, []),
  alias(token<CredentialStorage>('ICredentialStorage'), StoredCredentials),
]
