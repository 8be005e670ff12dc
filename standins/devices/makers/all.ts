import type { AntDevice } from '../ant-device'
import type { BluetoothDevice } from '../bluetooth-device'
import type { World } from '../device'
import { AntSpeedCadenceSensor, AntStrap, CadenceSensor, SpeedSensor } from './ant-sensors'
import { KnownAntTrainer, UnknownAntTrainer } from './ant-trainers'
import { BluetoothPowerMeter } from './bluetooth-power-meter'
import { Hammer, Magnus, PowerBeam } from './cycleops'
import { EliteKura, EliteTrainer } from './elite'
import { CadenceStrap, HeartRateStrap } from './heart-rate-strap'
import { InRide } from './in-ride'
import { CrankTorqueMeter, PowerMeter, TorqueFrequencyMeter, WheelTorqueMeter } from './power-meters'
import { SharedKickr } from './shared-kickr'
import { SmartControl } from './smart-control'
import { SpeedCadenceSensor } from './speed-cadence-sensor'
import { StandardTrainer } from './standard-trainer'
import { Tacx } from './tacx'
import { Emotion, Kickr, KickrBike, OneUpUsa } from './wahoo-trainers'
import { Wattbike } from './wattbike'

type Makers = (new (world: World) => BluetoothDevice | AntDevice)[]

/** Simulated devices that are switched on from the start. */
export const makers: Makers = [StandardTrainer, HeartRateStrap, PowerMeter, CadenceSensor]

/** Simulated devices that are switched off until a developer switches them on. */
export const laterMakers: Makers = [
  BluetoothPowerMeter,
  CadenceStrap,
  SpeedCadenceSensor,
  Kickr,
  KickrBike,
  SharedKickr,
  Tacx,
  KnownAntTrainer,
  UnknownAntTrainer,
  WheelTorqueMeter,
  CrankTorqueMeter,
  TorqueFrequencyMeter,
  AntStrap,
  SpeedSensor,
  AntSpeedCadenceSensor,
  Emotion,
  OneUpUsa,
  PowerBeam,
  Magnus,
  Hammer,
  EliteTrainer,
  EliteKura,
  Wattbike,
  InRide,
  SmartControl,
]
