import { action, computed, makeObservable, observable, reaction, runInAction } from 'mobx'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import { token } from '../../core/services'
import { PowerMatchMode } from '../../enums/devices'
import { DeviceImplementation, disconnectedLikeStatuses, NetworkType, DeviceConnectionStatus as Status } from '../states'
import type { DeviceViewModel } from './device-view-model'

/** Something to do once for each device that is found. It must pass the functions that stop its observers to `device.registerDisposer`. */
export interface DeviceDiscoveryAction {
  canExecute(device: DeviceViewModel): boolean
  execute(device: DeviceViewModel): void | Promise<void>
}

export interface DeviceDiscoveryActionProvider {
  readonly deviceDiscoveryActions: readonly DeviceDiscoveryAction[]
}

/**
 * Service token under which all actions for found devices are registered. Each device is passed to the actions in the
 * order of their registration.
 */
export const IDeviceDiscoveryAction = token<DeviceDiscoveryAction>('IDeviceDiscoveryAction')
export const IDeviceDiscoveryActionProvider = token<DeviceDiscoveryActionProvider>('IDeviceDiscoveryActionProvider')

type Test = (device: DeviceViewModel) => boolean

/** The list of all trainers and sensors, both those in range and those that were lost. All properties are observable. */
export class DeviceDiscoveryModel {
  antAvailable = false
  bluetoothAvailable = false
  /** True when there are devices that need neither ANT+ nor Bluetooth: trainers in the local network, or simulated ones. */
  othersAvailable = false
  deviceLayer = DeviceImplementation.InApp
  /** Devices in range, in the order in which they were found, or found again. */
  readonly discoveredDevices = observable.array<DeviceViewModel>([], { deep: false })
  /** All devices by id, also those that are out of range now. These stay until they are removed. */
  readonly discoveredAndLostDevices = observable.map<string, DeviceViewModel>([], { deep: false })
  /** Devices that were just found, and whose name is still being loaded from the database. */
  readonly #arriving = new Map<string, DeviceViewModel>()
  #lastActiveTrainer?: DeviceViewModel

  constructor(
    private readonly log: TaggedLogger,
    private readonly names: { onDeviceDiscovered(device: DeviceViewModel): Promise<void> },
  ) {
    makeObservable(this, {
      antAvailable: observable,
      bluetoothAvailable: observable,
      othersAvailable: observable,
      deviceLayer: observable,
      lastActiveTrainer: computed,
      trainerWithPowerMatch: computed,
      numberOfConnectedDevices: computed,
      lowestBatteryLevelOfConnectedDevices: computed,
      setDeviceLayer: action,
      antAvailabilityChanged: action,
      bleAvailabilityChanged: action,
      othersAvailabilityChanged: action,
      deviceLost: action,
      removeDevicesWhere: action,
    })
  }

  // Lookups

  /** Finds a device by its id, also one that is out of range now. */
  getDevice(id: string): DeviceViewModel | undefined {
    return this.discoveredAndLostDevices.get(id)
  }

  /** Looks up whether a device is in range. Uses `computed`, so that observers of one device don't run when others change. */
  isDeviceDiscovered(id: string): boolean {
    return computed(() => this.discoveredDevices.some((device) => device.id === id)).get()
  }

  isDeviceDiscoveredAndConnected(id: string): boolean {
    return this.#isThereIn(Status.Connected, id)
  }

  isDeviceDiscoveredAndDisconnected(id: string): boolean {
    return this.#isThereIn(Status.Disconnected, id)
  }

  /** The trainer that is connected, or else the last one that was. */
  get lastActiveTrainer(): DeviceViewModel | undefined {
    this.#lastActiveTrainer = this.#connected.find(isTrainer) ?? this.#lastActiveTrainer
    return this.#lastActiveTrainer
  }

  get trainerWithPowerMatch(): DeviceViewModel | undefined {
    return this.#connected.find((device) => device.isTrainer && device.powerMatch !== PowerMatchMode.Disable)
  }

  get trainerTimeOffset(): number {
    return this.lastActiveTrainer?.trainerTimeOffset ?? 0
  }

  get trainerUpTimeOffset(): number {
    return this.lastActiveTrainer?.trainerUpTimeOffset ?? 0
  }

  get trainerDownTimeOffset(): number {
    return this.lastActiveTrainer?.trainerDownTimeOffset ?? 0
  }

  get numberOfConnectedDevices(): number {
    return this.#connected.length
  }

  /**
   * Lowest battery level of the connected devices, from 0 to 1. Devices that report no level count as full; without any
   * device it's infinite.
   */
  get lowestBatteryLevelOfConnectedDevices(): number {
    return Math.min(...this.discoveredDevices.map((device) => (device.isConnected && device.batteryLevel) || 1))
  }

  hasConnectedDeviceOfType(isOfType: Test): boolean {
    return this.#connected.some(isOfType)
  }

  get hasTrainerDeviceConnected(): boolean {
    return this.hasConnectedDeviceOfType(isTrainer)
  }

  get hasPowerMeterDeviceConnected(): boolean {
    return this.hasConnectedDeviceOfType((device) => device.supportsPower && !device.isTrainer)
  }

  get hasPowerDeviceConnected(): boolean {
    return this.hasConnectedDeviceOfType((device) => device.supportsPower && !device.useCadenceOnly)
  }

  get hasSpeedDeviceConnected(): boolean {
    return this.hasConnectedDeviceOfType((device) => device.supportsSpeed)
  }

  get hasSpeedCadenceDeviceConnected(): boolean {
    return this.hasConnectedDeviceOfType((device) => device.supportsSpeed && device.supportsCadence)
  }

  get hasCadenceDeviceConnected(): boolean {
    return this.hasConnectedDeviceOfType((device) => device.supportsCadence && !device.useHeartRateOnly)
  }

  get hasHeartRateDeviceConnected(): boolean {
    return this.hasConnectedDeviceOfType((device) => device.supportsHeartRate)
  }

  get atLeastOneDeviceInterrupted(): boolean {
    return this.discoveredDevices.some((device) => device.state === Status.Interrupted)
  }

  /** True when no connected device needs a calibration. Ask again later, as calibrations expire without notifying observers. */
  get allDevicesCalibrated(): boolean {
    return !this.hasConnectedDeviceOfType((device) => device.isCalibrationSupported && (!device.isCalibrated || device.isCalibrationStale))
  }

  // Reports of the transports

  setDeviceLayer(implementation: DeviceImplementation) {
    this.deviceLayer = implementation
  }

  antAvailabilityChanged(isAvailable: boolean) {
    this.antAvailable = isAvailable
  }

  bleAvailabilityChanged(isAvailable: boolean) {
    this.bluetoothAvailable = isAvailable
  }

  othersAvailabilityChanged(isAvailable: boolean) {
    this.othersAvailable = isAvailable
  }

  /**
   * Adds a device, and resolves when its name is loaded and it's in the list. If the id is known, the existing object
   * stays: the new one would lack the device's settings and calibrations.
   */
  async deviceDiscovered(device: DeviceViewModel) {
    const { id } = device
    if (!this.getDevice(id)) {
      if (this.#arriving.has(id)) return
      this.#arriving.set(id, device)
      try {
        await this.names.onDeviceDiscovered(device)
        // Don't add a device that was lost or removed while its name was loaded.
        if (this.#arriving.get(id) !== device) return
      } finally {
        if (this.#arriving.get(id) === device) this.#arriving.delete(id)
      }
    }
    runInAction(() => {
      const kept = this.getDevice(id) ?? device
      this.discoveredAndLostDevices.set(id, kept)
      if (!this.isDeviceDiscovered(id)) this.discoveredDevices.push(kept)
    })
  }

  /**
   * Takes a device that is out of range off the list. Its state becomes "interrupted" if the rider wants it connected,
   * otherwise "disconnected".
   */
  deviceLost(id: string) {
    if (this.#arriving.delete(id)) return
    const device = this.discoveredDevices.find((device) => device.id === id)
    if (!device) return this.log.logWithoutIndexing('deviceLost - Device id not found in devices: ', id)
    const state = statusWithoutLink(device)
    const { name, networkType } = device
    this.log.logWithoutIndexing(`deviceLost: ${id} (${NetworkType[networkType]}), Name: ${name}, State: ${Status[state]}`)
    device.stateChanged(state)
    this.discoveredDevices.remove(device)
  }

  removeDevices(kind: 'all' | 'disconnected-like') {
    const counts = () => {
      const discovered = this.discoveredDevices.length
      return `discovered: ${discovered} lost: ${this.discoveredAndLostDevices.size - discovered}`
    }
    this.log.log(`Purging ${kind} devices. Currently have ${counts()}`)
    this.removeDevicesWhere((device) => kind === 'all' || disconnectedLikeStatuses.includes(device.state))
    this.log.log(`Purged ${kind} devices, now have ${counts()}`)
  }

  removeDevice(id: string) {
    this.removeDevicesWhere((device) => device.id === id)
  }

  /**
   * Removes and disposes all devices for which the given test returns true. To add such a device again, callers must
   * create a new object.
   */
  removeDevicesWhere(isUnwanted: Test) {
    for (const device of this.discoveredDevices.filter(isUnwanted)) {
      device.stateChanged(statusWithoutLink(device))
      this.discoveredDevices.remove(device)
      this.#forget(device)
    }
    for (const device of [...this.discoveredAndLostDevices.values(), ...this.#arriving.values()].filter(isUnwanted)) this.#forget(device)
  }

  /** Runs the given action once for each device, also for those that are found later. */
  register(action: DeviceDiscoveryAction) {
    const given = new WeakSet<DeviceViewModel>()
    // The native session program reports what a device can do only some time after it has found the device. So don't decide at once whether
    // the action is for this device, but wait until it is.
    const isReady: Test = (device) => this.deviceLayer !== DeviceImplementation.Native || action.canExecute(device)
    reaction(
      () => [...this.discoveredAndLostDevices.values()].filter((device) => !given.has(device) && isReady(device)),
      (devices) => {
        for (const device of devices) {
          given.add(device)
          if (action.canExecute(device)) void this.#execute(action, device)
        }
      },
      { fireImmediately: true },
    )
  }

  #isThereIn(state: Status, id: string): boolean {
    return computed(() => this.isDeviceDiscovered(id) && this.getDevice(id)?.state === state).get()
  }

  async #execute(action: DeviceDiscoveryAction, device: DeviceViewModel) {
    try {
      await action.execute(device)
    } catch (error) {
      this.log.log(`${action.constructor.name} failed for device ${device.id}:`, error)
    }
  }

  #forget(device: DeviceViewModel) {
    this.discoveredAndLostDevices.delete(device.id)
    this.#arriving.delete(device.id)
    device.dispose()
  }

  get #connected(): DeviceViewModel[] {
    return this.discoveredDevices.filter((device) => device.isConnected)
  }
}

const isTrainer: Test = (device) => device.isTrainer

const statusWithoutLink = ({ stateShowsUserIntentToConnect }: DeviceViewModel) =>
  stateShowsUserIntentToConnect ? Status.Interrupted : Status.Disconnected
