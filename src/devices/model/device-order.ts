import { SensorType } from '../../enums/devices'
import type { DeviceViewModel } from './device-view-model'

const { Trainer, Power, SpeedCadence, Speed, Cadence, HeartRate } = SensorType
const byImportance = [Trainer, Power, SpeedCadence, Speed, Cadence, HeartRate]

const rankOf = ({ sensorType }: Pick<DeviceViewModel, 'sensorType'>) =>
  byImportance.includes(sensorType) ? byImportance.indexOf(sensorType) : byImportance.length

type Listed = Pick<DeviceViewModel, 'state' | 'sensorType'>

/** For lists: what is in use comes first, and of that what a ride needs most. */
export const compareDevices = (one: Listed, other: Listed): number => one.state - other.state || rankOf(one) - rankOf(other)
