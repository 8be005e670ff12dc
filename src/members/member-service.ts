import { DateTime, IANAZone } from 'luxon'
import { computed, makeObservable, observable, observableRef, reaction, runInAction } from 'mobx'
import type { MemberApi } from '../api/endpoints/members'
import { clockShift, onClockShift } from '../api/http/clock'
import { systemClock } from '../core/clock'
import { DefaultLogger } from '../core/logging/default-logger'
import { describeErrorMessage } from '../core/logging/errors'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import type { SystemInfoProvider } from '../core/system-info'
import type { DeprecatedNonSyncedMemberSettingsBag, MemberRow } from '../db/tables/member'
import type { FtpChangeSource } from '../domain/ftp'
import type { MemberDbContext } from './context'
import { type Credentials, EntityStoreService } from './entity-store'
import { GlobalSettingKey, type GlobalSettingRepository } from './global-settings'
import { changeTimes, type Member, MemberRoles } from './member'
import { isInDocument, type SyncedMember } from './member-document'
import type { MemberSettingService, MemberSettingWriteOptions } from './member-settings'
import type { MemberSyncService } from './member-sync'
import type { SyncRequests } from './sync-requests'

const minute = 60_000

/**
 * Provides the signed-in member with the member's profile, and the present time. Each process has its own instance, and all follow each
 * other's changes.
 */
export class MemberService extends EntityStoreService<MemberRow, Member> {
  /** The present time, corrected by the web service's clock and updated every minute. */
  utcToday: DateTime = DateTime.utc()
  /**
   * The present date in the member's time zone, as midnight in UTC. It's a field of its own that changes once a day: thousands of planned
   * activities observe it, and would otherwise be computed anew every minute.
   */
  todaysDate: DateTime | null = null
  #stopClock = () => {}

  constructor(
    readonly db: MemberDbContext,
    private readonly credentials: Credentials,
    private readonly syncService: Pick<SyncRequests, 'syncMember'>,
    private readonly memberSync: Pick<MemberSyncService, 'storeFromWebService' | 'sync'>,
    private readonly memberApi: Pick<MemberApi, 'getDate' | 'http'>,
    private readonly globalSettings: Pick<GlobalSettingRepository, 'getKey'>,
    private readonly systemInfo: Pick<SystemInfoProvider, 'timezone'>,
    private readonly settings: () => MemberSettingService,
    private readonly clock = systemClock,
    private readonly log: TaggedLogger = new DefaultLogger('MemberService'),
  ) {
    super(db.members)
    makeObservable(this, { utcToday: observable, todaysDate: observableRef, roles: computed({ keepAlive: true }) })
    const follow = (id: number | null) => {
      if (id !== null) this.get(id).catch((error) => log.log('The profile could not be read:', error))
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

  /** The signed-in member; null while no member is signed in or the member's row hasn't been read from the database. */
  get current(): Member | null {
    return (this.memberId !== null && this.set.held?.find('id', this.memberId)[0]) || null
  }

  /** The signed-in member, for code that runs only while a member is signed in. Throws when there is none. */
  get loggedInMember(): Member {
    if (!this.current) throw new Error('<MemberService.loggedInMember> the current user is null')
    return this.current
  }

  get roles(): MemberRoles {
    return new MemberRoles(this.current?.roles ?? [])
  }

  /** The present time in the member's time zone, updated every minute. */
  get today(): DateTime | null {
    // Create a new time: a `DateTime` keeps the language that was active when it was created, and the member may have changed it.
    return this.current && DateTime.fromMillis(this.utcToday.toMillis(), { zone: this.timezoneId })
  }

  /** The member's time zone or, when it's missing or unknown to this system, the computer's. */
  get timezoneId(): string {
    const zone = this.current?.tzdbIdentifier
    return zone && IANAZone.create(zone).isValid ? zone : this.systemInfo.timezone
  }

  get memberSettingService(): MemberSettingService {
    return this.settings()
  }

  setUtcToday(value: DateTime) {
    runInAction(() => (this.utcToday = value.toUTC()))
  }

  /**
   * Sends the web service a request, because the time in each response corrects this computer's clock. When the service can't be reached,
   * the computer's time counts.
   */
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

  /**
   * Changes these fields of the member's profile, then asks for a sync. `timezoneUpdated` tells the sync that the times of planned
   * activities have changed, too.
   */
  async update(changes: Partial<MemberRow>, options: MemberSettingWriteOptions = {}, timezoneUpdated?: boolean): Promise<void> {
    const { current } = this
    if (!current) return
    const { sync = true, timestamp = DateTime.utc() } = options
    // Set the time of the last change only if a synchronised field has changed: when two computers change the same field, the profile with
    // the later time wins.
    await this.#write(current, { ...changes, ...(isInDocument(changes) && { updated: timestamp }) })
    if (sync) await this.syncService.syncMember(timezoneUpdated)
  }

  /**
   * Writes changes of the profile that come from the web service. The time of the profile's last change stays: a later one would replace
   * newer changes at the service.
   */
  async updateFromWebService(changes: Partial<SyncedMember>): Promise<void> {
    if (this.current) await this.memberSync.storeFromWebService(this.current.id, changes)
  }

  async updateAndSyncInBackground(changes: Partial<MemberRow>, options?: MemberSettingWriteOptions): Promise<void> {
    if (!this.current) return
    await this.update(changes, { ...options, sync: false })
    void this.syncService.syncMember()
  }

  /**
   * Changes the member's FTP. `source` tells how it was found. Pass `stampUpdated: false` for a value from the web service, so that the
   * profile doesn't look newer than the service's.
   */
  async updateFtp(ftp: number, source: FtpChangeSource, pushNow = false, stampUpdated = true): Promise<void> {
    const now = DateTime.utc()
    await this.#write(this.loggedInMember, { ftp, ftpSource: source, ...(stampUpdated && { updated: now, ftpUpdated: now }) }, 'Member FTP')
    if (!pushNow) return
    try {
      await this.memberSync.sync()
    } catch (error) {
      this.log.log('Could not send the new Ftp', error)
    }
  }

  /** Stores a setting of the member that stays on this computer. Without a value it's removed. */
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

  /** Returns the version of the pictures (maps or charts) that the web service has made of rides, such as "1.0". */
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
