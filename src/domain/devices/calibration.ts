import type { SignedInMember } from '../../db/context'
import type { DeviceCalibrationRow } from '../../db/tables/devices'
import type { DomainDbContext } from '../context'
import { DeviceStore } from './device-store'
import { type DeviceMatchOptions, findMatchingDeviceRows } from './identity'

/** Stores the results of all calibrations of the member's trainers and power meters. */
export class CalibrationStore extends DeviceStore<DeviceCalibrationRow> {
  constructor(db: Pick<DomainDbContext, 'deviceCalibrations'>, members: SignedInMember) {
    super(db.deviceCalibrations, members)
  }

  async getLastCalibration(deviceId: string, options?: DeviceMatchOptions): Promise<DeviceCalibrationRow | null> {
    const calibrations = await findMatchingDeviceRows(this.rows, deviceId, { ...options, memberId: this.memberId })
    return calibrations.reduce<DeviceCalibrationRow | null>((last, one) => (last && last.created >= one.created ? last : one), null)
  }

  async save(calibration: Omit<DeviceCalibrationRow, 'id' | 'memberId'>): Promise<void> {
    await this.rows.save({ ...calibration, memberId: this.memberId })
  }
}
