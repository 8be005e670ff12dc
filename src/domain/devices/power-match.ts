import type { SignedInMember } from '../../db/context'
import type { DevicePowerMatchRow } from '../../db/tables/devices'
import { PowerMatchMode } from '../../enums/devices'
import type { DomainDbContext } from '../context'
import { DeviceStore } from './device-store'

/** Remembers how the power of each trainer is matched to a power meter. */
export class DeviceSettingsStore extends DeviceStore<DevicePowerMatchRow> {
  constructor(db: Pick<DomainDbContext, 'devicePowerMatch'>, members: SignedInMember) {
    super(db.devicePowerMatch, members)
  }

  /** A trainer that is new to the member gets the defaults. Null when somebody else has signed in meanwhile. */
  get(deviceId: string): Promise<DevicePowerMatchRow | null> {
    return this.findOrCreateTrainerRow(deviceId)
  }

  /** Of the two values only the mode's own is taken; the other mode finds its own again. */
  async set(deviceId: string, mode: PowerMatchMode, manualOffset: number | null, autoV2Responsiveness: number): Promise<void> {
    const row = this.isEnabled && (await this.get(deviceId))
    if (!row) return
    await this.rows.update({
      id: row.id,
      mode,
      ...(mode === PowerMatchMode.Manual && { manualOffset }),
      ...(mode === PowerMatchMode.AutoV2 && { autoV2Responsiveness }),
    })
  }
}
