import { action, computed, makeObservable, observable } from 'mobx'
import type { Clock } from '../../../core/clock'
import type { BlePeripheral } from '../../contracts'
import { Presence } from '../../presence'
import { ConnectionState } from '../../states'
import type { NativeSnapshot } from './protocol'
import type { NativeSessionModule } from './session-module'
import { SnapshotDevice, type SnapshotSource } from './snapshot-device'

const seenMs = 15_000

/** A Bluetooth device that the native session program controls. The program doesn't report the device's services and characteristics. */
export class NativeBleDevice extends SnapshotDevice<NativeSnapshot> implements BlePeripheral, SnapshotSource {
  advertisingName: string | null = null
  rssi: number | null = null
  advertisingDataCount = 0
  readonly services = new Map()
  readonly supportedServices = []
  readonly characteristicNotification = null
  readonly #seen: Presence
  /**
   * Set while the device should connect: "connect" while the session program tries to, "connect when found" while the
   * program still has to find it.
   */
  #wish?: 'connect' | 'connect when found'

  constructor(
    readonly deviceIdentifier: string,
    readonly module: NativeSessionModule,
    clock: Clock,
  ) {
    super(clock)
    this.#seen = new Presence(seenMs, clock, () => (this.#wish = undefined))
    makeObservable(this, {
      advertisingName: observable,
      rssi: observable,
      advertisingDataCount: observable,
      isLost: computed,
      applyDiscovered: action,
    })
  }

  get isLost(): boolean {
    return this.#seen.isLost
  }

  async connectAndObserve() {
    if (this.connectionState !== ConnectionState.Disconnected) return
    this.#wish = 'connect'
    // Ignore an error of the command to connect, as the device's state changes back to "disconnected".
    await this.attempt(() => this.module.connect(this.deviceIdentifier)).catch(() => {})
  }

  /** Starts disconnecting from the device. `connectionState` changes when the session program reports it. */
  async disconnect() {
    this.#wish = undefined
    await this.module.disconnect(this.deviceIdentifier).catch(() => {})
  }

  getCharacteristic() {
    return undefined
  }

  /**
   * Writes bytes to the device. Resolves when they have been sent to the session program, which doesn't confirm that
   * the device has received them.
   */
  writeCharacteristicWithResponse(serviceUuid: string, characteristicUuid: string, bytes: Uint8Array) {
    return this.module.write(this.deviceIdentifier, serviceUuid, characteristicUuid, bytes, false)
  }

  writeCharacteristicWithoutResponse(serviceUuid: string, characteristicUuid: string, bytes: Uint8Array) {
    return this.module.write(this.deviceIdentifier, serviceUuid, characteristicUuid, bytes, true)
  }

  // Events from the connector

  override applySnapshot(snapshot: NativeSnapshot) {
    super.applySnapshot(snapshot)
    if (this.connectionState === ConnectionState.Connected) this.#wish = undefined
    this.#see(snapshot.name, snapshot.signalStrength)
    return true
  }

  applyDiscovered(name: string | undefined, rssi: number | undefined) {
    this.advertisingDataCount++
    this.#see(name, rssi)
    if (this.#wish === 'connect when found') void this.connectAndObserve()
  }

  override markDisconnected() {
    this.#wish = undefined
    super.markDisconnected()
  }

  /**
   * Called when the session program couldn't connect because it didn't know the device, as after a restart. Connects
   * when the device is found.
   */
  markConnectRefusedAsUnknown() {
    const wasWanted = this.#wish === 'connect'
    this.markDisconnected()
    if (wasWanted) this.#wish = 'connect when found'
  }

  #see(name: string | undefined, rssi: number | undefined) {
    this.advertisingName = name ?? this.advertisingName
    this.rssi = rssi ?? this.rssi
    this.#seen.see()
  }
}
