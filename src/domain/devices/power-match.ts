import type { SignedInMember } from '../../db/context'
import type { DevicePowerMatchRow } from '../../db/tables/devices'
import { PowerMatchMode } from '../../enums/devices'
import type { DomainDbContext } from '../context'
import { DeviceStore } from './device-store'

/** Stores how the power of each trainer is matched to a power meter. */
export class DeviceSettingsStore extends DeviceStore<DevicePowerMatchRow> {
  constructor(db: Pick<DomainDbContext, 'devicePowerMatch'>, members: SignedInMember) {
    super(db.devicePowerMatch, members)
  }

  /**
   * Returns the trainer's settings, and creates them with defaults for a new trainer. Null when another member has signed in
   * meanwhile.
   */
  get(deviceId: string): Promise<DevicePowerMatchRow | null> {
    return this.findOrCreateTrainerRow(deviceId)
  }

  /** Stores only the value of the given mode; that of the other mode stays as it was. */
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
