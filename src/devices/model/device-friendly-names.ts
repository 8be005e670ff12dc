import { when } from 'mobx'
import { describeErrorMessage } from '../../core/logging/errors'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { DomainDbContext } from '../../domain/context'
import type { DeviceDetailService } from '../../domain/devices/details'
import { matchOptionsForSensor } from '../../domain/devices/identity'
import type { DeviceNameService } from '../../domain/devices/names'
import { DeviceNamePriority } from '../../enums/devices'
import type { DeviceViewModel } from './device-view-model'

/** Chooses the name that screens show for each device: the rider's own, else maker and model, else the name that the device sends. */
export class DeviceFriendlyNames {
  constructor(
    private readonly db: Pick<DomainDbContext, 'antManufacturers'>,
    private readonly details: Pick<DeviceDetailService, 'getAntDeviceDetail'>,
    private readonly names: Pick<DeviceNameService, 'isEnabled' | 'get' | 'setUserSpecifiedName'>,
    private readonly log: TaggedLogger,
  ) {}

  /**
   * Sets the name of a device that was just found. If the database fails, the device keeps the name that it sends, so
   * that it can still be used.
   */
  async onDeviceDiscovered(device: DeviceViewModel) {
    if (!this.names.isEnabled) return
    const { id, name } = device
    const apply = (name: string) =>
      this.applyOriginalName(device, name).catch((error) => this.log.log(`No better name for ${id}: ${describeErrorMessage(error)}`))
    await apply(name)
    if (name !== id) return
    // Show the device's id as its name until the device has sent a name.
    device.registerDisposer(
      when(
        () => device.originalName !== id,
        () => void apply(device.originalName),
      ),
    )
  }

  async applyOriginalName(device: DeviceViewModel, name: string) {
    await this.#showReported(device, name, DeviceNamePriority.Original)
  }

  /** Renames an ANT+ device when it reports its maker and model, some seconds after it was found. */
  async antIdentityUpdated(device: DeviceViewModel) {
    if (!this.names.isEnabled) return
    const { name, priority } = await this.getNameInfo(device)
    if (name !== null) await this.#showReported(device, name, priority)
  }

  /** Stores the name that the rider has given to the device. A blank one restores the device's own name. */
  async setUserSpecifiedDeviceName(device: DeviceViewModel, name: string) {
    if (!this.names.isEnabled) return
    const row = await this.names.setUserSpecifiedName(device.id, name, device.originalName, matchOptionsForSensor(device))
    device.updateDeviceName(row.name)
  }

  /** Returns a device name made from the maker and model, or null when they are unknown. */
  async getNameInfo({ antManufacturerId: makerId, antModelId: modelId, originalName }: DeviceViewModel): Promise<NameInfo> {
    const nothing = { name: null, priority: null }
    if (makerId === null) return nothing
    const model = modelId === null ? null : await this.details.getAntDeviceDetail(makerId, modelId)
    if (model?.name) return { name: model.name, priority: DeviceNamePriority.ModelAndManufacturerBased }
    const maker = await this.db.antManufacturers.get(makerId)
    return maker ? { name: `${maker.name} ${originalName}`, priority: DeviceNamePriority.ManufacturerBased } : nothing
  }

  async #showReported(device: DeviceViewModel, name: string, priority: DeviceNamePriority) {
    const row = await this.names.get(device.id, name, priority, matchOptionsForSensor(device))
    device.updateDeviceName(row.name)
  }
}

type NameInfo = { name: string; priority: DeviceNamePriority } | { name: null; priority: null }
