import { makeObservable, observable, reaction, runInAction } from 'mobx'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { DeviceDiscoveryAction, DeviceDiscoveryModel } from './device-discovery-model'
import type { DeviceCommands } from './device-service'
import type { DeviceViewModel } from './device-view-model'

/** Sends the current slope of the road to all trainers that can tilt the bike, also to those that connect later. */
export class TiltAction implements DeviceDiscoveryAction {
  /** The current slope in percent. */
  tiltPercentage = 0

  constructor(
    private readonly registry: Pick<DeviceDiscoveryModel, 'isDeviceDiscoveredAndConnected'>,
    private readonly devices: Pick<DeviceCommands, 'setTiltPercentage'>,
    private readonly log: TaggedLogger,
  ) {
    makeObservable(this, { tiltPercentage: observable })
  }

  setTiltPercentage(percent: number) {
    runInAction(() => (this.tiltPercentage = percent))
  }

  canExecute(device: DeviceViewModel) {
    return device.supportsTilt
  }

  execute(device: DeviceViewModel) {
    const { id } = device
    const wanted = () => (this.registry.isDeviceDiscoveredAndConnected(id) ? this.tiltPercentage : null)
    const tilt = async (percent: number | null) => {
      if (percent !== null) await this.devices.setTiltPercentage(id, percent)
    }
    const failed = (error: unknown) => this.log.log(`Trainer ${id} has not taken its tilt:`, error)
    device.registerDisposer(reaction(wanted, (percent) => void tilt(percent).catch(failed), { fireImmediately: true }))
  }
}
