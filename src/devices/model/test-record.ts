import { SensorType, TrainerMode } from '../../enums/devices'
import { DeviceTransport, NetworkType, DeviceConnectionStatus as Status } from '../states'
import type { ServiceDeviceRecord } from '../transports/service/protocol'
import { DeviceViewModel } from './device-view-model'

// This sample data is in a file of its own because the gallery of screens uses it, too, and can't import the test runner.

/** A trainer in the form in which the embedded device service reports that it was found. */
export const record: ServiceDeviceRecord = {
  Id: 'a',
  Name: 'Trainer',
  NetworkType: NetworkType.Dualband,
  ActualNetworkType: DeviceTransport.Ant,
  SensorType: SensorType.Trainer,
  State: Status.Connected,
  PowerSupported: true,
  SpeedSupported: true,
  CadenceSupported: true,
  HeartRateSupported: false,
  IsTrainerDevice: true,
  ZeroCalibrationSupported: true,
  SpindownCalibrationSupported: true,
  TiltSupported: false,
  OptionalCadenceOnly: false,
  OptionalHeartRateOnly: false,
  IsCalibrationSupported: false,
  SpindownCalibrationReadySpeed: 30,
  DefaultErgPower: 100,
  SupportedModes: [TrainerMode.Erg],
  DefaultTestMode: { Mode: TrainerMode.Resistance, Scale: 0.3 },
  TrainerTimeOffset: 2,
  RequiresRiderWeight: true,
  RequiresWheelCircumference: true,
  AntProductIdentificationTimeoutInSeconds: 10,
}

/** Returns a connected trainer of the embedded device service. `changes` replace some of its properties. */
export const found = (id: string, changes: Partial<ServiceDeviceRecord> = {}) => new DeviceViewModel({ ...record, Id: id, ...changes })
