/*
 * Writes the device layer and the identity lines of the connected devices to the log when the bus
 * announces a ride. `init` starts this, and the function it returns ends it.
 */
import type { MessageBus } from '../../core/bus/message-bus'
import { MessageType } from '../../core/bus/message-type'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { DeviceLayer } from '../transports/layer'
import type { DeviceDiscoveryModel } from './device-discovery-model'

/** Logs the connected devices at the start of each ride, to help find the cause of problems. */
export class DeviceIdentityRideLog {
  #layer?: DeviceLayer

  constructor(
    private readonly bus: MessageBus,
    private readonly devices: Pick<DeviceDiscoveryModel, 'discoveredDevices'>,
    private readonly log: TaggedLogger,
  ) {}

  setDeviceLayer(layer: DeviceLayer) {
    this.#layer = layer
  }

  init(): () => void {
    return this.bus.subscribe(MessageType.RideStarted, () => this.logConnectedDeviceIdentities())
  }

  logConnectedDeviceIdentities() {
    // Without a layer set, its line is left out. The devices are read anew at each ride, so those
    // connected after `init` count too.
    if (this.#layer) this.log.log(`device layer selection: ${this.#layer}`)
    for (const device of this.devices.discoveredDevices) {
      if (device.isConnected) for (const line of device.identityLogLines) this.log.log(line)
    }
  }
}
