import { SensorType } from '../../enums/devices'

const { Cadence, HeartRate, Power, Speed, SpeedCadence, Trainer } = SensorType
const order = [Trainer, Power, SpeedCadence, Speed, Cadence, HeartRate]
const rank = (sensorType: SensorType) => (order.includes(sensorType) ? order.indexOf(sensorType) : order.length)

interface ListedDevice {
  /** Connection state. Lower numbers are closer to a connection. */
  readonly state: number
  readonly sensorType: SensorType
}

/** Sorts devices for lists: devices in use first, and among those the most important for a ride, such as trainers. */
export const compareDevicesForDisplay = (a: ListedDevice, b: ListedDevice): number =>
  a.state - b.state || rank(a.sensorType) - rank(b.sensorType)
