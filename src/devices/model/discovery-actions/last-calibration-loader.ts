import type { CalibrationStore } from '../../../domain/devices/calibration'
import { typedMatchOptionsForSensor } from '../../../domain/devices/identity'
import type { DeviceDiscoveryAction } from '../device-discovery-model'
import type { DeviceViewModel } from '../device-view-model'

/** A power meter knows its offset from the last calibration, and people see how old that is. */
export class LastCalibrationLoader implements DeviceDiscoveryAction {
  constructor(private readonly calibrations: Pick<CalibrationStore, 'getLastCalibration'>) {}

  canExecute(device: DeviceViewModel) {
    return device.supportsZeroCalibration
  }

  async execute(device: DeviceViewModel) {
    const last = await this.calibrations.getLastCalibration(device.id, typedMatchOptionsForSensor(device))
    // A calibration may have ended meanwhile.
    if (last && !device.isCalibrated) device.updateLastCalibration(last.offset, last.created)
  }
}
