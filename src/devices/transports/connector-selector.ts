import { computed, makeObservable, observableRef, runInAction } from 'mobx'
import type { AntConnector, AntDevice, BleConnector, BlePeripheral, Connector } from '../contracts'

/**
 * Which connector finds the devices depends on the member's device layer (the programs that control devices). This
 * class stands in for it until the layer is known: calls wait until then and run in their order.
 */
abstract class ConnectorSelector<Device, Chosen extends Connector<Device>> {
  onRemovedDevice?: (device: Device) => void
  connector?: Chosen
  /** Calls that wait until the connector is known, one after the other. */
  #calls: Promise<unknown>

  constructor(choice: Promise<Chosen>) {
    makeObservable(this, { connector: observableRef, isAvailable: computed })
    this.#calls = choice.then((connector) => {
      connector.onRemovedDevice = (device) => this.onRemovedDevice?.(device)
      this.onChosen(connector)
      runInAction(() => (this.connector = connector))
    })
  }

  /** Passes the listeners and settings that were set earlier on to the connector, once it's known. */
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
    // Once the connector is known, it gets each call at once: one that hangs must not block the next.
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
