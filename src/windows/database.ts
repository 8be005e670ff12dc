// A window that only has the database: for its console, and for code given to `Window.evaluate`.
import { DateTime, Duration } from 'luxon'
import { observable, runInAction } from 'mobx'
import { DocumentMessageBus } from '../core/bus/document-message-bus'
import { MessageBus } from '../core/bus/message-bus'
import { core } from '../core/core-services'
import { fill, getContainer, ready } from '../core/services'
import { SystemInfoProvider } from '../core/system-info'
import { EntityChangeManager } from '../db/changes'
import { IDbConnection } from '../db/connection'
import { AppDbContext, type SignedInMember } from '../db/context'
import { connections, database } from '../db/services'
import { Locale } from '../members/enums/member'
import { machine } from '../platform/machine'

const services = fill(getContainer(), core, connections, database, [ready(new DocumentMessageBus(machine), MessageBus)])
const members = observable<{ current: SignedInMember['current'] }>({ current: null })
const db = new AppDbContext(services.get(IDbConnection), members, services.get(EntityChangeManager), services.get(SystemInfoProvider), {
  selectedLanguage: Locale.English,
})
db.setIsManagedByScopedContainer()
const signIn = (id: number, locale: Locale | null = null) => runInAction(() => (members.current = { id, locale }))

Object.assign(globalThis, { db, signIn, DateTime, Duration })
