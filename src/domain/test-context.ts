import type { DateTime } from 'luxon'
import { observable, runInAction } from 'mobx'
import { MessageBus } from '../core/bus/message-bus'
import { EntityChangeManager } from '../db/changes'
import type { SignedInMember } from '../db/context'
import { createTestDatabase } from '../db/test-database'
import { Locale } from '../enums/member'
import { AppDbContext } from '../planning/context'

/** For tests: an empty database, as a window has it in which the member with id 7 is signed in. */
export async function openTestContext() {
  const connection = await createTestDatabase()
  const bus = new MessageBus()
  const changes = new EntityChangeManager(bus, console.error)
  const members = observable({
    current: { id: 7, locale: null } as SignedInMember['current'],
    timezoneId: 'UTC',
    todaysDate: null as DateTime | null,
  })
  const credentials = observable({ memberId: 7 as number | null, isInitialized: true })
  const signIn = (id: number | null) =>
    runInAction(() => {
      members.current = id === null ? null : { id, locale: null }
      credentials.memberId = id
    })
  const db = new AppDbContext(connection, members, changes, { timezone: 'UTC' } as any, { selectedLanguage: Locale.English })
  db.setIsManagedByScopedContainer()
  return { connection, db, bus, changes, members, credentials, signIn }
}
