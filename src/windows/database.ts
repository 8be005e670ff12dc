// A window that only gives access to the database, from its console or from code that is passed to `Window.evaluate`.
import { DateTime, Duration } from 'luxon'
import { observable, runInAction } from 'mobx'
import { getContainer } from '../core/services'
import { SystemInfoProvider } from '../core/system-info'
import { EntityChangeManager } from '../db/changes'
import { IDbConnection } from '../db/connection'
import type { SignedInMember } from '../db/context'
import { Locale } from '../enums/member'
import { AppDbContext } from '../planning/context'

export async function start() {
  const services = getContainer()
  const members = observable<{ current: SignedInMember['current'] }>({ current: null })
  const signIn = (id: number, locale: Locale | null = null) => runInAction(() => (members.current = { id, locale }))
  const db = new AppDbContext(services.get(IDbConnection), members, services.get(EntityChangeManager), services.get(SystemInfoProvider), {
    selectedLanguage: Locale.English,
  })
  db.setIsManagedByScopedContainer()
  Object.assign(globalThis, { db, signIn, DateTime, Duration })
}
