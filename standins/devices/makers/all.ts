import type { AntDevice } from '../ant-device'
import type { BluetoothDevice } from '../bluetooth-device'
import type { World } from '../device'
import { CadenceSensor } from './cadence-sensor'
import { HeartRateStrap } from './heart-rate-strap'
import { PowerMeter } from './power-meter'
import { StandardTrainer } from './standard-trainer'

/** All devices there are. */
export const makers: (new (world: World) => BluetoothDevice | AntDevice)[] = [StandardTrainer, HeartRateStrap, PowerMeter, CadenceSensor]
