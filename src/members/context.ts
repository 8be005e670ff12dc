import type { EntityChangeManager } from '../db/changes'
import type { DbConnection } from '../db/connection'
import { DbContext } from '../db/context'
import type { DbSet } from '../db/sets'
import { type MemberSettingRow, member, memberSetting } from '../db/tables/member'
import type { Credentials } from './entity-store'
import { Member } from './member'
import type { MemberSettingRepository } from './member-setting-repository'
import { MemberSetting } from './member-settings'

/**
 * Reads and writes the profile and the settings of the signed-in member. It takes the member's id from the credentials. The classes for all
 * other tables ask it whose rows to load.
 */
export class MemberDbContext extends DbContext {
  readonly members = this.dataSet(member, { entityClass: Member })
  readonly memberSettings: DbSet<MemberSettingRow, MemberSetting>

  constructor(
    connection: DbConnection,
    entityChangeManager: EntityChangeManager,
    credentials: Credentials,
    settings: MemberSettingRepository,
  ) {
    const signedIn = {
      current: null,
      get memberId() {
        return credentials.memberId
      },
    }
    super(connection, signedIn, entityChangeManager)
    this.memberSettings = this.dataSet(memberSetting, { entityClass: MemberSetting, repository: settings })
    this.setIsManagedByScopedContainer()
  }
}
