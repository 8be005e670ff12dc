import { DateTime } from 'luxon'
import { repositoryOf } from '../db/repositories'
import { type GlobalSettingRow, globalSetting } from '../db/tables/system'

export enum GlobalSettingKey {
  PreviouslyShownOnboarding = 'previously-shown-onboarding',
  DisableBluetooth = 'disable-bluetooth',
  LastUsedLocale = 'last-used-locale',
  EverPromptedForAndroidLocationPermission = 'ever-prompted-for-location',
  EverPromptedForAndroidLocationPermissionNew = 'ever-prompted-for-location-fine',
  EverPromptedForAndroidBluetoothPermission = 'ever-prompted-for-bluetooth-fine',
  UniqueInstanceId = 'unique-instance-id',
  LastClickedToday = 'last-clicked-today',
  PendingNotificationOpens = 'pending-notification-opens',
  ActivityChartVersion = 'activity-chart-version',
  ActivityMapVersion = 'activity-map-version',
  DeviceLayer = 'device-layer',
  NativeWorkouts = 'native-workouts',
  NativePedalpick = 'native-pedalpick',
  HeartRateSourcePreference = 'heart-rate-source-preference',
  LastProfileSync = 'last-profile-sync',
}

/** The member id of settings that belong to the installation. */
const nobody = -1

/** Under which the setting of a member is stored. */
export const globalSettingId = (memberId: number, key: GlobalSettingKey) => `${key}-${memberId}`

/** Texts that stay on this computer and outlast a sign-out, for each member or for all. */
export class GlobalSettingRepository extends repositoryOf(globalSetting) {
  generateKey(memberId: number, key: GlobalSettingKey): string {
    return globalSettingId(memberId, key)
  }

  getKey(memberId: number, key: GlobalSettingKey): Promise<GlobalSettingRow | null> {
    return this.find(this.generateKey(memberId, key))
  }

  /** Without a value the setting is on by being there. */
  setKey(memberId: number, key: GlobalSettingKey, value?: string | null): Promise<boolean> {
    return this.save({ id: this.generateKey(memberId, key), value: value || 'X', updated: DateTime.utc() })
  }

  removeKey(memberId: number, key: GlobalSettingKey): Promise<boolean> {
    return this.deleteById(this.generateKey(memberId, key))
  }
}

/** Tells this installation from all others. */
export class UniqueInstanceId {
  #id?: string

  constructor(private readonly settings: GlobalSettingRepository) {}

  /** Whichever process comes first gives the id. */
  async init(): Promise<void> {
    if (this.#id) return
    const id = this.settings.generateKey(nobody, GlobalSettingKey.UniqueInstanceId)
    this.#id = (await this.settings.findOrCreate({ id }, { value: crypto.randomUUID(), updated: DateTime.utc() })).value
  }

  /** Another one each time until `init` is done. */
  get id(): string {
    return this.#id ?? crypto.randomUUID()
  }
}
