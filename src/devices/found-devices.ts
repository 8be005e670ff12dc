import { computed, makeObservable, observable, reaction, runInAction } from 'mobx'
import { describeErrorMessage } from '../core/logging/errors'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import type { AntConnector, AntDevice, BleConnector, BlePeripheral } from './contracts'
import { normalizeBleUuid } from './protocols/gatt/uuid'
import type { ConnectionState } from './states'
import type { DesktopWFTNPConnector } from './transports/network/connector'
import type { DesktopDeviceService, ServiceDevices } from './transports/service/device-service-client'
import type { ServiceDevice, ServiceDeviceRecord } from './transports/service/messages'

export interface FoundDevice {
  readonly id: string
  readonly name: string
  readonly connectionState: ConnectionState
  /** What it's known by on its road, if it can be read and steered there. */
  readonly device?: { readonly ble: BlePeripheral | null; readonly ant: AntDevice | null }
  connect(): Promise<void>
  /**
   * To a characteristic that is named by four digits or its whole UUID. Roads that don't know a device's services need that before
   * it: "1826/2ad9". Only Bluetooth has them.
   */
  write?(characteristic: string, bytes: readonly number[]): Promise<void>
}

/** What the embedded device service has announced, as far as a list shows it. */
export class AnnouncedDevices implements ServiceDevices {
  readonly byId = observable.map<string, ServiceDeviceRecord>(undefined, { deep: false })

  deviceDiscovered(record: ServiceDeviceRecord) {
    this.byId.set(record.Id, record)
  }

  deviceLost(id: string) {
    this.byId.delete(id)
  }

  getDevice(id: string): ServiceDevice | undefined {
    const record = this.byId.get(id)
    const changes = { stateChanged: (State: number) => void this.byId.set(id, { ...record!, State }) }
    return record && (new Proxy(changes, { get: (known, name) => Reflect.get(known, name) ?? (() => {}) }) as ServiceDevice)
  }
}

/** Searches on all roads, and lists who is in range. */
export class FoundDevices {
  readonly #peripherals = observable.set<BlePeripheral>(undefined, { deep: false })
  readonly #antDevices = observable.set<AntDevice>(undefined, { deep: false })

  constructor(
    private readonly ble: BleConnector,
    private readonly ant: AntConnector,
    private readonly network: DesktopWFTNPConnector,
    private readonly service: DesktopDeviceService,
    private readonly announced: AnnouncedDevices,
    private readonly log: TaggedLogger,
  ) {
    makeObservable(this, { list: computed })
    const add = (peripheral: BlePeripheral) => runInAction(() => this.#peripherals.add(peripheral))
    ble.addReceivedAdvertisingDataForDeviceListener(add)
    network.setListener(add)
    ant.setDiscoveredANTDeviceListener((device) => runInAction(() => this.#antDevices.add(device)))
    const remove = (peripheral: BlePeripheral) => runInAction(() => this.#peripherals.delete(peripheral))
    ble.onRemovedDevice = remove
    network.onRemovedDevice = remove
    ant.onRemovedDevice = (device) => runInAction(() => this.#antDevices.delete(device))
  }

  get list(): FoundDevice[] {
    const peripherals = [...this.#peripherals].filter(({ isLost }) => !isLost)
    const antDevices = [...this.#antDevices].filter(({ isLost }) => !isLost)
    return [
      ...peripherals.map((peripheral) => ({
        id: peripheral.deviceIdentifier,
        name: peripheral.advertisingName || peripheral.deviceIdentifier,
        connectionState: peripheral.connectionState,
        device: { ble: peripheral, ant: null },
        connect: () => peripheral.connectAndObserve(),
        write(name: string, bytes: readonly number[]) {
          const [characteristic = '', service = ''] = name.split('/').reverse().map(normalizeBleUuid)
          return peripheral.writeCharacteristicWithResponse(service, characteristic, Uint8Array.from(bytes))
        },
      })),
      ...antDevices.map((device) => ({
        id: device.endpointIdentifier ?? String(device.deviceNumber),
        name: device.endpointIdentifier ? device.displayName : `${device.displayName} ${device.deviceNumber}`,
        connectionState: device.connectionState,
        device: { ble: null, ant: device },
        connect: () => device.connect(),
      })),
      ...[...this.announced.byId.values()].map(({ Id: id, Name: name, State }) => ({
        id,
        name,
        connectionState: State as ConnectionState,
        connect: () => this.service.connectDevice(id),
      })),
    ]
  }

  start() {
    this.service.initialize()
    void this.#run(this.network.name, () => this.network.start())
    for (const connector of [this.ble, this.ant]) {
      reaction(
        () => connector.isAvailable,
        (isAvailable) => void (isAvailable && this.#run(connector.name, () => connector.startSearch())),
        { fireImmediately: true },
      )
      // One road that fails doesn't close the others.
      void this.#run(connector.name, () => connector.start())
    }
  }

  async #run(name: string, work: () => Promise<void>) {
    await work().catch((error) => this.log.log(`${name} failed to start: ${describeErrorMessage(error)}`))
  }
}
