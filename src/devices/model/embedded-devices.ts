import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { ServiceDevices } from '../transports/service/device-service-client'
import type { ServiceDeviceRecord } from '../transports/service/protocol'
import type { DeviceDiscoveryModel } from './device-discovery-model'
import { DeviceViewModel } from './device-view-model'

/** Holds the devices that the embedded device service, a separate program, has found, and adds them to the list of all devices. */
export class EmbeddedDevices implements ServiceDevices {
  /** Devices of the service by id, including those whose names are still being loaded. */
  readonly #devices = new Map<string, DeviceViewModel>()

  constructor(
    private readonly registry: DeviceDiscoveryModel,
    private readonly log: TaggedLogger,
  ) {}

  deviceDiscovered(record: ServiceDeviceRecord) {
    const known = this.#devices.get(record.Id)
    known?.updateDeviceOnRediscovery(record)
    this.registry.deviceDiscovered(known ?? this.#add(record)).catch((error) => this.log.log(`Device ${record.Id} can't be listed:`, error))
  }

  deviceLost(id: string) {
    this.registry.deviceLost(id)
  }

  getDevice(id: string): DeviceViewModel | undefined {
    return this.#devices.get(id)
  }

  #add(record: ServiceDeviceRecord) {
    const device = new DeviceViewModel(record)
    this.#devices.set(record.Id, device)
    device.registerDisposer(() => this.#devices.delete(record.Id))
    return device
  }
}
