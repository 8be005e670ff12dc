import { reaction, when } from 'mobx'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import type { SignedInMember } from '../../../db/context'
import type { DbSet } from '../../../db/sets'
import { findBestDeviceRow, matchOptionsForSensor, resolveMemberDeviceRow } from '../../../domain/devices/identity'
import { runSerializedByKey } from '../../../domain/helpers/timing'
import type { DeviceDiscoveryAction } from '../device-discovery-model'
import type { DeviceViewModel } from '../device-view-model'

/**
 * The rider can choose to use only the cadence or only the heart rate of a device. Each choice has the name of its
 * database column, and the device property that says whether the device offers it.
 */
const choices = { useCadenceOnly: 'supportsUseCadenceOnly', useHeartRateOnly: 'supportsUseHeartRateOnly' } as const

type Choice = keyof typeof choices

/**
 * Stores for each member whether only the cadence, or only the heart rate, of a device is used, so that other devices
 * provide the other values.
 */
export class UseOnlyPersistence implements DeviceDiscoveryAction {
  constructor(
    private readonly choice: Choice,
    private readonly rows: DbSet,
    private readonly members: SignedInMember,
    private readonly log: TaggedLogger,
  ) {}

  /**
   * Returns true for all devices: some bikes count as trainers until they have connected and report that their
   * resistance can't be controlled.
   */
  canExecute() {
    return true
  }

  async execute(device: DeviceViewModel) {
    const { choice } = this
    await new Promise<void>((resolve) => device.registerDisposer(when(() => device[choices[choice]], resolve)))
    const memberId = this.members.current?.id
    if (memberId === undefined) return
    const row = await findBestDeviceRow(this.rows, device.id, { ...matchOptionsForSensor(device), memberId })
    if (row) device[`${choice}Changed`](row[choice])
    const follow = reaction(
      () => device[choice],
      (isWanted) => {
        const saved = runSerializedByKey(`${choice} of ${device.id}`, () => this.#save(device, isWanted))
        saved.catch((error) => this.log.log(`${choice} of ${device.id} isn't remembered:`, error))
      },
    )
    device.registerDisposer(follow)
  }

  async #save(device: DeviceViewModel, isWanted: boolean) {
    const value = { [this.choice]: isWanted }
    const create = (deviceId: string) => this.rows.findOrCreate({ deviceId }, value)
    const row = await resolveMemberDeviceRow(this.rows, device.id, matchOptionsForSensor(device), this.members, create)
    if (row && row[this.choice] !== isWanted) await this.rows.update({ ...value, id: row.id })
  }
}
