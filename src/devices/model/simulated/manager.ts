/*
 * Keeps the simulated devices of the current member in step with the stored settings and offers
 * them to the device service as a source of peripherals. A reaction to member, roles and loaded
 * settings restores or clears the devices, while the editing methods change them and then write
 * the whole list back. Devices that are switched on are reported through the listener, removed
 * ones through `onRemovedDevice`.
 */
import { computed, makeObservable, observable, reaction, runInAction } from 'mobx'
import type { Clock } from '../../../core/clock'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import { SensorType } from '../../../enums/devices'
import { MemberRole } from '../../../enums/member'
import type { MemberService } from '../../../members/member-service'
import type { MemberSettingService } from '../../../members/member-settings'
import { DeviceSettingKey } from '../../../members/setting-keys'
import type { BlePeripheral } from '../../contracts'
import type { PeripheralSource } from '../device-service'
import { newSimulatedDevice, type SimulatedDeviceConfig } from './config'
import { SimulatedBleDevice } from './device'

/** Only members with one of these roles can create simulated devices, to try the application without a trainer. */
export const simulatedDeviceRoles = [MemberRole.Admin, MemberRole.SimulatedDevices]

/** Holds the member's simulated devices and stores them. The application finds those that are switched on like real ones. */
export class SimulatedDeviceManager implements PeripheralSource {
  readonly name = 'Simulated'
  onRemovedDevice?: (device: BlePeripheral) => void
  /**
   * Keyed by the id from the settings. With `deep: false` the map holds the device objects as they
   * are and only its entries are observed.
   */
  readonly #devices = observable.map<string, SimulatedBleDevice>(undefined, { deep: false })
  /**
   * Does nothing until `setListener` is called, as the constructor may restore devices before
   * that.
   */
  #onFound: (device: BlePeripheral) => void = () => {}

  constructor(
    members: Pick<MemberService, 'memberId' | 'roles'>,
    private readonly settings: Pick<MemberSettingService, 'loaded' | 'value' | 'addOrUpdate'>,
    private readonly clock: Clock,
    private readonly log: TaggedLogger,
  ) {
    makeObservable(this, { devices: computed, isAvailable: computed })
    reaction(
      () => [members.memberId, members.roles.any(simulatedDeviceRoles), settings.loaded] as const,
      ([memberId, mayHaveThem, areSettingsLoaded]) => {
        // Clears the devices in memory only. Nothing is saved here, so the member's stored devices
        // are there again at the next login.
        if (memberId === null || !mayHaveThem) this.#retain([])
        else if (areSettingsLoaded) this.#restore(settings.value(DeviceSettingKey.SimulatedDevices))
      },
      { fireImmediately: true },
    )
  }

  /** All simulated devices, in the order in which they were added. */
  get devices(): readonly SimulatedBleDevice[] {
    return [...this.#devices.values()]
  }

  get isAvailable(): boolean {
    return this.devices.some(({ isDiscovered }) => isDiscovered)
  }

  getDevice(id: string): SimulatedBleDevice | undefined {
    return this.#devices.get(id)
  }

  // The methods below edit simulated devices. Each change is stored at once.

  /** Adds a simulated device and returns its id. Without a given type it's a trainer. */
  async addNewDevice(type = SensorType.None, { discovered = false } = {}): Promise<string> {
    const id = crypto.randomUUID()
    const kind = type === SensorType.None ? ' ' : `${SensorType[type]}#`
    // A random number such as "0.k3f9x" in base 36 becomes "0K3F", which gives the name "Sim 0K3F"
    // for a device without a given type.
    const random = Math.random().toString(36).replace('.', '').slice(0, 4).toUpperCase()
    this.#add(newSimulatedDevice(id, `Sim${kind}${random}`, type))
    // Either branch saves exactly once, as `turnOnDevice` saves by itself.
    if (discovered) await this.turnOnDevice(id)
    else await this.save()
    return id
  }

  async turnOnDevice(id: string) {
    const device = this.#devices.get(id)
    // Must come before `#onFound`, so that the listener gets a device that already counts as
    // discovered.
    device?.setIsDiscovered(true)
    if (device) this.#onFound(device)
    await this.save()
  }

  async turnOffDevice(id: string) {
    this.#devices.get(id)?.setIsDiscovered(false)
    await this.save()
  }

  async removeDevice(id: string) {
    this.#remove(id)
    await this.save()
  }

  async removeAllDevices() {
    this.#retain([])
    await this.save()
  }

  async save() {
    await this.settings.addOrUpdate(
      DeviceSettingKey.SimulatedDevices,
      this.devices.map(({ config }) => config),
    )
  }

  // Methods that the device service calls

  setListener(listener: (device: BlePeripheral) => void) {
    this.#onFound = listener
    // Reports the devices that were restored before there was a listener.
    void this.startSearch()
  }

  async startSearch() {
    // Reports all switched-on devices on each call, also those reported before, so the listener
    // must cope with repeats.
    for (const device of this.devices) if (device.isDiscovered) this.#onFound(device)
  }

  async suspend() {
    // Resolves once the disconnects have begun. The devices reach `Disconnected` a second later.
    await Promise.all(this.devices.map((device) => device.disconnect()))
  }

  async start() {}
  async resume() {}
  async stopSearch() {}
  async removeDisconnectedLikeDevices() {}

  #restore(stored: unknown) {
    // The stored value can have any shape: anything but an array counts as empty, and an
    // unreadable entry is logged and skipped without losing the others.
    const configs = (Array.isArray(stored) ? stored : []).filter((config) => {
      const isReadable = isConfig(config)
      if (!isReadable) this.log.log("A stored simulated device can't be read:", config)
      return isReadable
    })
    // Devices that are no longer stored go first, then missing ones are added. A device whose id
    // is already present keeps its object, and with it its connection and current settings.
    this.#retain(configs.map(({ id }) => id))
    for (const config of configs) if (!this.#devices.has(config.id)) this.#add(config)
    void this.startSearch()
  }

  #add(config: SimulatedDeviceConfig) {
    runInAction(() => this.#devices.set(config.id, new SimulatedBleDevice(config, this.clock)))
  }

  #retain(ids: readonly string[]) {
    // `devices` is a copy of the map's values, so removing entries inside the loop doesn't disturb
    // it.
    for (const { deviceIdentifier: id } of this.devices) if (!ids.includes(id)) this.#remove(id)
  }

  #remove(id: string) {
    const device = this.#devices.get(id)
    if (!device) return
    // Switching off first ends the connection and cancels a pending one, so `onRemovedDevice`
    // receives a device that is already disconnected and gone from the map.
    device.setIsDiscovered(false)
    runInAction(() => this.#devices.delete(id))
    this.onRemovedDevice?.(device)
  }
}

/**
 * Checks the id, the name and the list of trainer modes. A null entry fails at the first
 * comparison, because `stored?.id` is then undefined.
 */
const isConfig = (stored: Partial<SimulatedDeviceConfig> | null): stored is SimulatedDeviceConfig =>
  typeof stored?.id === 'string' && typeof stored.name === 'string' && Array.isArray(stored.supportedTrainerModes)
