import { computed, makeObservable, observable, reaction, runInAction } from 'mobx'
import { describeErrorMessage } from '../core/logging/errors'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import type { AntConnector, AntDevice, BleConnector, BlePeripheral } from './contracts'
import type { ConnectionState } from './states'
import type { DesktopWFTNPConnector } from './transports/network/connector'

export interface FoundDevice {
  readonly id: string
  readonly name: string
  readonly connectionState: ConnectionState
  connect(): Promise<void>
}

/** Searches on all roads, and lists who is in range. */
export class FoundDevices {
  readonly #peripherals = observable.set<BlePeripheral>(undefined, { deep: false })
  readonly #antDevices = observable.set<AntDevice>(undefined, { deep: false })

  constructor(
    private readonly ble: BleConnector,
    private readonly ant: AntConnector,
    private readonly network: DesktopWFTNPConnector,
    private readonly log: TaggedLogger,
  ) {
    makeObservable(this, { list: computed })
    const add = (peripheral: BlePeripheral) => runInAction(() => this.#peripherals.add(peripheral))
    ble.addReceivedAdvertisingDataForDeviceListener(add)
    network.setListener(add)
    ant.setDiscoveredANTDeviceListener((device) => runInAction(() => this.#antDevices.add(device)))
    ble.onRemovedDevice = (peripheral) => runInAction(() => this.#peripherals.delete(peripheral))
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
        connect: () => peripheral.connectAndObserve(),
      })),
      ...antDevices.map((device) => ({
        id: device.endpointIdentifier ?? String(device.deviceNumber),
        name: `${device.displayName} ${device.deviceNumber}`,
        connectionState: device.connectionState,
        connect: () => device.connect(),
      })),
    ]
  }

  async start() {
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
