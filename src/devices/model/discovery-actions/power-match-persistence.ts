import { compareShallow, reaction, when } from 'mobx'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import type { DeviceSettingsStore } from '../../../domain/devices/power-match'
import type { DeviceDiscoveryAction } from '../device-discovery-model'
import type { DeviceViewModel } from '../device-view-model'

/** Loads and stores a trainer's settings for power match, which adjusts the trainer's targets to the readings of a power meter. */
export class PowerMatchPersistence implements DeviceDiscoveryAction {
  constructor(
    private readonly settings: Pick<DeviceSettingsStore, 'isEnabled' | 'get' | 'set'>,
    private readonly log: TaggedLogger,
  ) {}

  canExecute(device: DeviceViewModel) {
    return device.isTrainer
  }

  /**
   * Waits for the trainer's first connection, so that nothing is stored for trainers that are only in range, such as
   * those of a whole studio.
   */
  execute(device: DeviceViewModel) {
    const failed = (error: unknown) => this.log.log(`Power match of ${device.id} isn't remembered:`, error)
    const stop = when(
      () => device.isConnected,
      () => void this.#restore(device, failed).catch(failed),
    )
    device.registerDisposer(stop)
  }

  async #restore(device: DeviceViewModel, failed: (error: unknown) => void) {
    const saved = this.settings.isEnabled ? await this.settings.get(device.id) : null
    if (!saved) return
    device.powerMatchChanged(saved.mode, saved.manualOffset, saved.autoV2Responsiveness)
    const follow = reaction(
      () => [device.powerMatch, device.powerMatchOffset, device.powerMatchAutoV2Responsiveness] as const,
      ([mode, offset, responsiveness]) => {
        if (mode !== null) this.settings.set(device.id, mode, offset, responsiveness).catch(failed)
      },
      { equals: compareShallow },
    )
    device.registerDisposer(follow)
  }
}
