import type { SignedInMember } from '../../db/context'
import type { DevicePowerMatchRow } from '../../db/tables/devices'
import { PowerMatchMode } from '../../enums/devices'
import type { DomainDbContext } from '../context'
import { DeviceStore } from './device-store'

/** Stores for each trainer how its power is adjusted to the readings of a separate power meter. */
export class DeviceSettingsStore extends DeviceStore<DevicePowerMatchRow> {
  constructor(db: Pick<DomainDbContext, 'devicePowerMatch'>, members: SignedInMember) {
    super(db.devicePowerMatch, members)
  }

  /**
   * Returns the settings for adjusting this trainer to a power meter. A new trainer gets defaults. Null when another member has signed in
   * meanwhile.
   */
  get(deviceId: string): Promise<DevicePowerMatchRow | null> {
    return this.findOrCreateTrainerRow(deviceId)
  }

  /**
   * Stores how the trainer is adjusted to a power meter, by hand or automatically. The value of the mode that isn't chosen stays as it was.
   */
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
