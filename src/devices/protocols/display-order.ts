import { SensorType } from '../../enums/devices'

const { Cadence, HeartRate, Power, Speed, SpeedCadence, Trainer } = SensorType
const order = [Trainer, Power, SpeedCadence, Speed, Cadence, HeartRate]
const rank = (sensorType: SensorType) => (order.includes(sensorType) ? order.indexOf(sensorType) : order.length)

interface ListedDevice {
  /** State of the connection to the device. Connected and connecting devices have lower numbers than disconnected ones. */
  readonly state: number
  readonly sensorType: SensorType
}

/** Sorts devices for lists on screens: devices in use first, and among those the most important for a ride, such as trainers. */
export const compareDevicesForDisplay = (a: ListedDevice, b: ListedDevice): number =>
  a.state - b.state || rank(a.sensorType) - rank(b.sensorType)
