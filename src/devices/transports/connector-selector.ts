import { computed, makeObservable, observableRef, runInAction } from 'mobx'
import type { AntConnector, AntDevice, BleConnector, BlePeripheral, Connector } from '../contracts'

/** Stands in for the connector of the member's device layer until that layer is known. Calls wait until then and run in their order. */
abstract class ConnectorSelector<Device, Chosen extends Connector<Device>> {
  onRemovedDevice?: (device: Device) => void
  connector?: Chosen
  /** Queue of calls. The first entry waits for the choice. */
  #calls: Promise<unknown>

  constructor(choice: Promise<Chosen>) {
    makeObservable(this, { connector: observableRef, isAvailable: computed })
    this.#calls = choice.then((connector) => {
      connector.onRemovedDevice = (device) => this.onRemovedDevice?.(device)
      this.onChosen(connector)
      runInAction(() => (this.connector = connector))
    })
  }

  /** Passes on the listeners and settings that were set before the choice. */
  protected abstract onChosen(connector: Chosen): void

  get isAvailable(): boolean {
    return this.connector?.isAvailable ?? false
  }

  start = () => this.#call('start')
  suspend = () => this.#call('suspend')
  resume = () => this.#call('resume')
  startSearch = () => this.#call('startSearch')
  stopSearch = () => this.#call('stopSearch')
  removeDisconnectedLikeDevices = () => this.#call('removeDisconnectedLikeDevices')

  async #call(name: 'start' | 'suspend' | 'resume' | 'startSearch' | 'stopSearch' | 'removeDisconnectedLikeDevices') {
    // Once chosen, a connector gets each call at once: one that hangs must not block the next.
    if (!this.connector) {
      const call = this.#calls.then(() => this.connector![name]())
      this.#calls = call.catch(() => {})
      return call
    }
    return this.connector[name]()
  }
}

export class BleConnectorSelector extends ConnectorSelector<BlePeripheral, BleConnector> implements BleConnector {
  readonly name = 'BLE'
  readonly #listeners: ((peripheral: BlePeripheral) => void)[] = []

  addReceivedAdvertisingDataForDeviceListener(listener: (peripheral: BlePeripheral) => void) {
    this.#listeners.push(listener)
    this.connector?.addReceivedAdvertisingDataForDeviceListener(listener)
  }

  protected onChosen(connector: BleConnector) {
    for (const listener of this.#listeners) connector.addReceivedAdvertisingDataForDeviceListener(listener)
  }
}

export class AntConnectorSelector extends ConnectorSelector<AntDevice, AntConnector> implements AntConnector {
  readonly name = 'ANT'
  #onDiscovered: (device: AntDevice) => void = () => {}
  #doesDetectLost?: boolean

  setDiscoveredANTDeviceListener(listener: (device: AntDevice) => void) {
    this.#onDiscovered = listener
  }

  setDoLostDeviceDetection(isWanted: boolean) {
    this.#doesDetectLost = isWanted
    this.connector?.setDoLostDeviceDetection(isWanted)
  }

  protected onChosen(connector: AntConnector) {
    connector.setDiscoveredANTDeviceListener((device) => this.#onDiscovered(device))
    if (this.#doesDetectLost !== undefined) connector.setDoLostDeviceDetection(this.#doesDetectLost)
  }
}
