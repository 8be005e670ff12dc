import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import type Database from 'better-sqlite3'
import { MemberApi } from '../api/endpoints/members'
import { ApiBaseUrlProvider } from '../api/hosts'
import { CancellationTokenSource } from '../api/http/cancellation'
import { HttpClient } from '../api/http/client'
import { HttpExchange } from '../api/http/exchange'
import { http } from '../api/http/transport'
import { MessageBus } from '../core/bus/message-bus'
import { FileSystem } from '../core/files/file-system'
import { WorkoutFileEncryption } from '../core/files/workout-file-encryption'
import { TaggedLoggerFactory } from '../core/logging/tagged-logger'
import { fill, newContainer, one, ready, type Service, type Services, token } from '../core/services'
import { SystemInfoProvider } from '../core/system-info'
import { DesktopDbConnection, IDbConnection, IEmbeddedDbConnection } from '../db/connection'
import { buildDatabase } from '../db/seed/build'
import { database } from '../db/services'
import { OpenSqliteFile, openDatabase } from '../db/sqlite'
import { encryption, start } from '../db/test-start'
import { memoizeAsync } from '../domain/helpers/timing'
import { domain } from '../domain/services'
import { TransactionLockQueue } from '../main/lease/transaction-lock-queue'
import { members } from '../members/services'
import { filesUnder } from '../platform/node/files'
import { type SyncSettings, startRun } from './actions/run'
import { SyncThrottle, ThroughputSetting } from './actions/throughput'

/** For tests: a simulated computer on which the application has been started once. */
export class SyncComputer {
  readonly leases = new TransactionLockQueue()

  static async start(url: string): Promise<SyncComputer> {
    const folder = mkdtempSync(join(tmpdir(), 'glimmerfenn-computer-'))
    for (const [name, content] of await newDirectory()) {
      mkdirSync(dirname(join(folder, name)), { recursive: true })
      writeFileSync(join(folder, name), content)
    }
    return new SyncComputer(folder, url)
  }

  private constructor(
    readonly folder: string,
    readonly url: string,
  ) {}

  /** Starts another process on the simulated computer. `through` can wrap its files, databases and HTTP client. */
  startProcess(through = <T extends object>(service: T): T => service): SyncProcess {
    return new SyncProcess(this.folder, this.url, this.leases, through)
  }

  /** Deletes the data folder of the simulated computer. All of its processes must have ended. */
  remove() {
    rmSync(this.folder, { recursive: true })
  }
}

/** A process on the simulated computer. It has the services of a sync worker. */
export class SyncProcess {
  readonly services: Services
  /** Lines that the process has logged, except those that were logged with `logWithoutIndexing`. */
  readonly lines: string[] = []
  readonly #log = {
    log: (...values: unknown[]) => void this.lines.push(values.join(' ')),
    logWithIndexing: (...values: unknown[]) => void this.lines.push(values.join(' ')),
    logWithoutIndexing: () => {},
  }
  readonly #databases: Database.Database[] = []

  constructor(
    folder: string,
    url: string,
    private readonly leases: TransactionLockQueue,
    through: <T extends object>(service: T) => T,
  ) {
    const lease = {
      acquire: () => leases.aquireTransactionLock(this),
      release: async (held: string) => leases.releaseTransactionLock(this, held),
    }
    const connectionTo = (name: string) =>
      new DesktopDbConnection(async () => {
        const database = openDatabase(join(folder, name))
        this.#databases.push(database)
        return through(new OpenSqliteFile(database, lease))
      })
    const address = new ApiBaseUrlProvider(url, () => undefined)
    this.services = fill(
      newContainer(),
      [
        ready(new MessageBus(), MessageBus),
        ready(new FileSystem(through(filesUnder(folder))), FileSystem),
        ready(encryption, WorkoutFileEncryption),
        ready({ isWindows: false, appVersion: '1.0.0.0' } as SystemInfoProvider, SystemInfoProvider),
        ready(connectionTo('container.sqlite'), IDbConnection),
        ready(connectionTo('embedded_static.sqlite'), IEmbeddedDbConnection),
        ready(new HttpClient(new HttpExchange(through(http)), address, { agentString: 'a test' }), HttpClient),
        ready({ memberId: null }, token<object>('ICredentialService')),
        ready({ makeTaggedLogger: () => this.#log } as unknown as TaggedLoggerFactory, TaggedLoggerFactory),
        one(ThroughputSetting, []),
        one(SyncThrottle, []),
      ],
      database,
      members,
      domain,
    )
  }

  /** Signs a member in, and creates the services for one of their sync jobs. */
  async startRun(username: string, password: string, settings: Partial<SyncSettings> = {}, extra: readonly Service[] = []) {
    const client = this.services.get(HttpClient)
    // Signing out clears the HTTP client's cache. Otherwise a job could get answers that were meant for the job before.
    client.setAuthToken(null)
    client.setAuthToken(btoa(`${username}:${password}`))
    const httpClient = client.withPresentCredential()
    const member = settings.member ?? (await memberOf(httpClient))
    return startRun(this.services, { member, httpClient, ...settings }, extra)
  }

  /** Ends the simulated process abruptly, whatever it's doing, as after a power cut. */
  kill() {
    for (const database of this.#databases.splice(0)) database.close()
    this.leases.retireOwner(this)
  }
}

async function memberOf(httpClient: HttpClient): Promise<SyncSettings['member']> {
  const { data } = await new MemberApi(httpClient).get()
  return { id: data.Id as number, locale: null, roles: data.Roles ?? [] }
}

export const never = new CancellationTokenSource().token

/** Makes a folder with the files that the application has after its first start. */
const newDirectory = memoizeAsync(async () => {
  const folder = mkdtempSync(join(tmpdir(), 'glimmerfenn-new-'))
  const installation = join(folder, 'installation')
  const data = join(folder, 'data')
  try {
    await buildDatabase(installation)
    await start(data, installation)
    const names = readdirSync(data, { recursive: true, encoding: 'utf8' }).filter((name) => statSync(join(data, name)).isFile())
    return names.map((name) => [name, readFileSync(join(data, name))] as const)
  } finally {
    rmSync(folder, { recursive: true })
  }
})
