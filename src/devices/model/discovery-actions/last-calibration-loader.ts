import type { CalibrationStore } from '../../../domain/devices/calibration'
import { typedMatchOptionsForSensor } from '../../../domain/devices/identity'
import type { DeviceDiscoveryAction } from '../device-discovery-model'
import type { DeviceViewModel } from '../device-view-model'

/** Loads the result of a device's last calibration: power meters need its offset, and screens show its age. */
export class LastCalibrationLoader implements DeviceDiscoveryAction {
  constructor(private readonly calibrations: Pick<CalibrationStore, 'getLastCalibration'>) {}

  canExecute(device: DeviceViewModel) {
    return device.supportsZeroCalibration
  }

  async execute(device: DeviceViewModel) {
    const last = await this.calibrations.getLastCalibration(device.id, typedMatchOptionsForSensor(device))
    // If a calibration has ended while the last one was loaded from the database, keep the newer one.
    if (last && !device.isCalibrated) device.updateLastCalibration(last.offset, last.created)
  }
}
