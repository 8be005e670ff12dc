import { DateTime } from 'luxon'
import { computed, type IComputedValue } from 'mobx'
import type { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { trackedAction } from '../core/tracked-action'
import { jsonConverter } from '../db/converters'
import { modelOf } from '../db/model'
import { type MemberSettingRow, memberSetting } from '../db/tables/member'
import type { MemberDbContext } from './context'
import { EntityStoreService } from './entity-store'
import type { CommitGuard, MemberSettingRepository } from './member-setting-repository'
import { DeviceSettingKey, isSyncedSettingKey, memberSettingDefaults } from './setting-keys'
import type { SyncRequests } from './sync-requests'

export interface MemberSettingWriteOptions {
  /** False when the change of the setting needn't be sent to the web service at once. */
  sync?: boolean
  highPriority?: boolean
  /** The time of the setting's change; the present time by default. */
  timestamp?: DateTime
}

type Defaults = typeof memberSettingDefaults

/** The type of a setting's value, which is that of its default. */
export type SettingValue<Key extends string> = Key extends keyof Defaults ? Widened<Defaults[Key]> : any
type Widened<T> = T extends boolean ? boolean : T extends number ? number : T extends string ? string : any

export class MemberSetting extends modelOf(memberSetting) {
  /** The setting's value, parsed from its stored text; null when that fails. */
  get value(): any {
    try {
      return this.read('value')
    } catch {
      return null
    }
  }
}

/** The settings of the signed-in member. Observers that read a setting run again when it changes. */
export class MemberSettingService extends EntityStoreService<MemberSettingRow, MemberSetting> {
  readonly #values = new Map<string, IComputedValue<any>>()
  /**
   * The time of the last change of each setting on this computer. A sync may replace the stored time by an earlier one of the web service.
   * Without this map, switching a setting back and forth could then send the same value with the same time twice, which the service takes
   * for a repeated request.
   */
  readonly #lastTimes = new Map<string, DateTime>()
  #lastWrite: Promise<unknown> = Promise.resolve()

  constructor(
    { memberSettings }: MemberDbContext,
    private readonly repository: MemberSettingRepository,
    private readonly bus: MessageBus,
    private readonly syncService: Pick<SyncRequests, 'syncMemberSetting'>,
  ) {
    super(memberSettings)
    void this.load()
  }

  /** Returns the value of a setting. If it was never set or is null, returns its default. */
  value<Key extends string>(key: Key): SettingValue<Key> {
    const read = () => this.entities.get(key)?.value ?? memberSettingDefaults[key as keyof Defaults] ?? null
    let value = this.#values.get(key)
    if (!value) this.#values.set(key, (value = computed(read, { equals: areEqual })))
    return value.get()
  }

  updated(key: string): DateTime | null {
    return this.entities.get(key)?.updated ?? null
  }

  /** Writes a setting. Calls are processed in order, so a switch that is quickly turned on and off ends off. */
  addOrUpdate(key: string, value: unknown, options?: MemberSettingWriteOptions): Promise<void> {
    const { memberId } = this
    const isOwned = this.captureOwnership()
    const updated = options?.timestamp ?? DateTime.utc()
    const write = this.#lastWrite.then(async () => {
      const setting = await this.get(key)
      if (memberId === null || !isOwned() || areEqual(setting?.value ?? null, value)) return
      const isSynced = isSyncedSettingKey(key)
      const last = isSynced && this.#lastTimes.get(key)
      const time = last ? DateTime.max(updated, last.plus({ seconds: 1 })) : updated
      const changed = { id: key, memberId, value, updated: time, isSynchronized: false }
      // For synchronised settings, each change must have a later time than the one before. The others are never compared with another
      // computer.
      if (!(await this.set.edit(changed, isSynced ? ['updated'] : []))) await this.set.save(changed)
      this.#lastTimes.set(key, DateTime.max(time, this.updated(key) ?? time))
      if (isOwned()) this.#announce(key, value, options)
    })
    this.#lastWrite = write.catch(() => {})
    return write
  }

  /** Writes the setting unless the member already has a value for it. Returns whether it was written. */
  async addOrUpdateIfUnset(key: string, value: unknown, options?: MemberSettingWriteOptions, guard?: CommitGuard): Promise<boolean> {
    const { memberId } = this
    const isOwned = this.captureOwnership()
    const isUnset = () => isOwned() && this.#isUnset(key)
    if (memberId === null || !isUnset()) return false
    const last = isSyncedSettingKey(key) && this.updated(key)
    const timestamp = options?.timestamp ?? DateTime.utc()
    const updated = last ? DateTime.max(timestamp, last.plus({ seconds: 1 })) : timestamp
    const setting = { id: key, memberId, value, updated, isSynchronized: false }
    const ownGuard = guard && { canCommit: () => isUnset() && guard.canCommit(), onCommitted: () => guard.onCommitted() }
    if (!(await this.repository.addOrUpdateIfUnset(setting, ownGuard)) || !isOwned()) return false
    await this.set.upToDate()
    this.#announce(key, value, options)
    return true
  }

  /**
   * After a crash, the application offers to finish the interrupted ride. This removes the offer for this ride. Does nothing when the offer
   * is for another one.
   */
  async clearCrashedRide(rideId: string): Promise<void> {
    const { memberId } = this
    if (memberId === null) return
    const isOwned = this.captureOwnership()
    const cleared = await this.repository.clearCrashedRide(rideId, memberId)
    await this.set.upToDate()
    if (cleared && isOwned() && this.#isUnset(cleared.id)) this.#announce(cleared.id, null)
  }

  /** Tells the main process that the member now sees the offer to finish this ride, which a crash has interrupted. */
  markCrashedRidePresented(rideId: string) {
    const marker = this.entities.get(DeviceSettingKey.CrashedRideId)
    if (this.memberId === null || marker?.memberId !== this.memberId || marker.value !== rideId) return
    const { memberId, updated } = marker
    void this.bus.publish({ type: MessageType.CrashedRidePresented, memberId, rideId, updated })
  }

  #isUnset(key: string): boolean {
    return (this.entities.get(key)?.value ?? null) === null
  }

  #announce(id: string, value: unknown, { sync = true, highPriority = false }: MemberSettingWriteOptions = {}) {
    void this.bus.publish(trackedAction('MemberSettingChanged', { id, value }))
    if (sync && isSyncedSettingKey(id)) void this.syncService.syncMemberSetting(id, highPriority)
  }
}

const areEqual = (one: unknown, other: unknown) => jsonConverter.from(one) === jsonConverter.from(other)
