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

/** Takes the place of a member's id in settings that belong to the whole installation. */
const nobody = -1

/** Returns the id of the database row that stores this setting of the member. */
export const globalSettingId = (memberId: number, key: GlobalSettingKey) => `${key}-${memberId}`

/** Reads and writes settings that stay on this computer, even after a sign-out. Each belongs to one member or to the whole installation. */
export class GlobalSettingRepository extends repositoryOf(globalSetting) {
  generateKey(memberId: number, key: GlobalSettingKey): string {
    return globalSettingId(memberId, key)
  }

  getKey(memberId: number, key: GlobalSettingKey): Promise<GlobalSettingRow | null> {
    return this.find(this.generateKey(memberId, key))
  }

  /** Stores a setting. One without a value counts as on as long as its row exists. */
  setKey(memberId: number, key: GlobalSettingKey, value?: string | null): Promise<boolean> {
    return this.save({ id: this.generateKey(memberId, key), value: value || 'X', updated: DateTime.utc() })
  }

  removeKey(memberId: number, key: GlobalSettingKey): Promise<boolean> {
    return this.deleteById(this.generateKey(memberId, key))
  }
}

/** The random id of this installation. */
export class UniqueInstanceId {
  #id?: string

  constructor(private readonly settings: GlobalSettingRepository) {}

  /**
   * Reads the id of this installation, or creates it. When several processes start together, they all get the id that the first one has
   * created.
   */
  async init(): Promise<void> {
    if (this.#id) return
    const id = this.settings.generateKey(nobody, GlobalSettingKey.UniqueInstanceId)
    this.#id = (await this.settings.findOrCreate({ id }, { value: crypto.randomUUID(), updated: DateTime.utc() })).value
  }

  /** The random id of this installation of the application. Until `init` is done, each call returns another one. */
  get id(): string {
    return this.#id ?? crypto.randomUUID()
  }
}
