import { DateTime, IANAZone } from 'luxon'
import { computed, makeObservable, observable, observableRef, reaction, runInAction } from 'mobx'
import type { MemberApi } from '../api/endpoints/members'
import { clockShift, onClockShift } from '../api/http/clock'
import { systemClock } from '../core/clock'
import { describeErrorMessage } from '../core/logging/errors'
import type { SystemInfoProvider } from '../core/system-info'
import type { DeprecatedNonSyncedMemberSettingsBag, MemberRow } from '../db/tables/member'
import type { FtpChangeSource } from '../domain/ftp'
import type { MemberDbContext } from './context'
import { type Credentials, EntityStoreService } from './entity-store'
import { GlobalSettingKey, type GlobalSettingRepository } from './global-settings'
import { changeTimes, type Member, MemberRoles } from './member'
import { isInDocument } from './member-document'
import type { MemberSettingService, MemberSettingWriteOptions } from './member-settings'
import type { MemberSyncService } from './member-sync'
import type { SyncRequests } from './sync-requests'

const minute = 60_000

/** Knows the signed-in member. Each process has one of these, and they follow each other's changes. */
export class MemberService extends EntityStoreService<MemberRow, Member> {
  /** The present time as the web service counts it, to the minute. */
  utcToday: DateTime = DateTime.utc()
  /**
   * The date of `today`, as its midnight in UTC. It isn't derived from that: thousands of planned activities follow it, and each
   * would have to look every minute whether it has changed.
   */
  todaysDate: DateTime | null = null
  #stopClock = () => {}

  constructor(
    readonly db: MemberDbContext,
    private readonly credentials: Credentials,
    private readonly syncService: Pick<SyncRequests, 'syncMember'>,
    private readonly memberSync: Pick<MemberSyncService, 'sync'>,
    private readonly memberApi: Pick<MemberApi, 'getDate' | 'http'>,
    private readonly globalSettings: Pick<GlobalSettingRepository, 'getKey'>,
    private readonly systemInfo: Pick<SystemInfoProvider, 'timezone'>,
    private readonly settings: () => MemberSettingService,
    private readonly clock = systemClock,
  ) {
    super(db.members)
    makeObservable(this, { utcToday: observable, todaysDate: observableRef, roles: computed({ keepAlive: true }) })
    const follow = (id: number | null) => {
      if (id !== null) this.get(id).catch(console.error)
      void this.setMemberToday()
    }
    reaction(() => credentials.memberId, follow, { fireImmediately: true })
    onClockShift.subscribe(() => this.#renewToday())
    this.#renewToday()
    reaction(
      () => this.today?.toISODate(),
      (date) => runInAction(() => (this.todaysDate = date ? DateTime.fromISO(date, { zone: 'utc' }) : null)),
      { fireImmediately: true },
    )
  }

  override get memberId(): number | null {
    return this.credentials.memberId
  }

  /** Null while nobody is signed in, and until the member's row has been read. */
  get current(): Member | null {
    return (this.memberId !== null && this.set.held?.find('id', this.memberId)[0]) || null
  }

  /** For code that runs only while somebody is signed in. */
  get loggedInMember(): Member {
    if (!this.current) throw new Error('<MemberService.loggedInMember> the current user is null')
    return this.current
  }

  get roles(): MemberRoles {
    return new MemberRoles(this.current?.roles ?? [])
  }

  /** The present time where the member lives. Its date is the member's today. */
  get today(): DateTime | null {
    // Made anew: a time keeps the language in which it was made, and the member may have changed theirs.
    return this.current && DateTime.fromMillis(this.utcToday.toMillis(), { zone: this.timezoneId })
  }

  /** The computer's when the member has none, or one that this system doesn't know. */
  get timezoneId(): string {
    const zone = this.current?.tzdbIdentifier
    return zone && IANAZone.create(zone).isValid ? zone : this.systemInfo.timezone
  }

  get memberSettingService(): MemberSettingService {
    return this.settings()
  }

  // The time

  setUtcToday(value: DateTime) {
    runInAction(() => (this.utcToday = value.toUTC()))
  }

  /** Asks the web service for the time, which every answer of it corrects. Without one the computer's own counts. */
  async setMemberToday(): Promise<void> {
    if (this.memberApi.http.authToken) {
      await this.memberApi.getDate().catch((error) => console.warn('Could not fetch server time, using client UTC time:', error))
    } else console.warn('No auth token available yet, using client UTC time for member date')
    this.#renewToday()
  }

  #renewToday() {
    this.#stopClock()
    this.setUtcToday(DateTime.fromMillis(this.clock.now() + clockShift()))
    this.#stopClock = this.clock.after(minute, () => this.#renewToday())
  }

  // Changes of the profile

  /**
   * Writes these fields and no others, then asks for a sync. `timezoneUpdated` tells it that planned activities have other
   * times now.
   */
  async update(changes: Partial<MemberRow>, options: MemberSettingWriteOptions = {}, timezoneUpdated?: boolean): Promise<void> {
    const { current } = this
    if (!current) return
    const { sync = true, timestamp = DateTime.utc() } = options
    // What stays on this computer must not make the profile look newer: where two computers change the same field, the later one counts.
    await this.#write(current, { ...changes, ...(isInDocument(changes) && { updated: timestamp }) })
    if (sync) await this.syncService.syncMember(timezoneUpdated)
  }

  /** For what the web service knows already. The profile must not look newer than its own: the same field may have changed there since. */
  async updateFromWebService(changes: Partial<MemberRow>): Promise<void> {
    if (this.current) await this.#write(this.current, changes)
  }

  async updateAndSyncInBackground(changes: Partial<MemberRow>, options?: MemberSettingWriteOptions): Promise<void> {
    if (!this.current) return
    await this.update(changes, { ...options, sync: false })
    void this.syncService.syncMember()
  }

  /**
   * `source` says how the FTP was found. `stampUpdated` is false for what the web service has told us: our profile must not
   * look newer than its own.
   */
  async updateFtp(ftp: number, source: FtpChangeSource, pushNow = false, stampUpdated = true): Promise<void> {
    const now = DateTime.utc()
    await this.#write(this.loggedInMember, { ftp, ftpSource: source, ...(stampUpdated && { updated: now, ftpUpdated: now }) }, 'Member FTP')
    if (!pushNow) return
    try {
      await this.memberSync.sync()
    } catch (error) {
      console.error('Could not send the new Ftp', error)
    }
  }

  /** Without a value it's forgotten. */
  async deprecatedUpdateNonSyncedMemberSetting<Key extends keyof DeprecatedNonSyncedMemberSettingsBag>(
    key: Key,
    value?: DeprecatedNonSyncedMemberSettingsBag[Key],
  ): Promise<void> {
    const { current } = this
    if (current) await this.update({ memberSettings: { ...current.memberSettings, [key]: value } }, { sync: false })
  }

  async #write({ id }: Member, changes: Partial<MemberRow>, what = 'Member') {
    if (!(await this.set.edit({ ...changes, id }, changeTimes))) throw new Error(`Failed to update ${what}. ID: ${id}`)
  }

  /** Which drawings of rides the web service has. */
  async getImageVersion(kind: 'map' | 'chart'): Promise<string> {
    const { current } = this
    if (!current) return '1.0'
    const key = kind === 'map' ? GlobalSettingKey.ActivityMapVersion : GlobalSettingKey.ActivityChartVersion
    try {
      return (await this.globalSettings.getKey(current.id, key))?.value || '1.0'
    } catch (error) {
      console.warn(`Failed to get ${kind} version from global settings, using default: ${describeErrorMessage(error)}`)
      return '1.0'
    }
  }
}
