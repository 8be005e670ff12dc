import { SensorType } from '../../enums/devices'

const { Cadence, HeartRate, Power, Speed, SpeedCadence, Trainer } = SensorType
const order = [Trainer, Power, SpeedCadence, Speed, Cadence, HeartRate]
const rank = (sensorType: SensorType) => (order.includes(sensorType) ? order.indexOf(sensorType) : order.length)

interface ListedDevice {
  /** The closer to a connection, the lower. */
  readonly state: number
  readonly sensorType: SensorType
}

/** For lists: devices in use first, and what matters most for a ride before the rest. */
export const compareDevicesForDisplay = (a: ListedDevice, b: ListedDevice): number =>
  a.state - b.state || rank(a.sensorType) - rank(b.sensorType)
