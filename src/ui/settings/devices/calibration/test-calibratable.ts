/*
 * Both exported builders hand their own record fields to one shared function, which creates the
 * device, switches calibration on and runs the caller's change last.
 */
import type { SpindownCalibrationState } from '../../../../devices/model/calibration-state'
import type { DeviceViewModel } from '../../../../devices/model/device-view-model'
import { found } from '../../../../devices/model/test-record'
import type { ServiceDeviceRecord } from '../../../../devices/transports/service/protocol'
import { SensorType } from '../../../../enums/devices'

// Simulated devices that can be calibrated, for tests and sample screens. All are connected.

export type Change = (device: DeviceViewModel, state: SpindownCalibrationState) => void

function calibratable(name: string, record: Partial<ServiceDeviceRecord>, change: Change = () => {}) {
  // `record` is spread last, so its fields win over these two defaults. `trainer` in turn spreads
  // the caller's record over its own field.
  const device = found(name, { Name: name, IsCalibrationSupported: true, ...record })
  device.calibration?.calibrationEnabledChanged(true)
  // Runs after calibration was enabled, so a change starts from that state and can still override
  // it.
  change(device, device.calibration as SpindownCalibrationState)
  return device
}

export const powerMeter = (name: string, change?: Change) =>
  calibratable(name, { SensorType: SensorType.Power, IsTrainerDevice: false, SpindownCalibrationSupported: false }, change)

export const trainer = (name: string, change?: Change, record: Partial<ServiceDeviceRecord> = {}) =>
  calibratable(name, { ZeroCalibrationSupported: false, ...record }, change)
