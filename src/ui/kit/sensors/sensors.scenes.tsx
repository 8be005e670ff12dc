import { Column, Narrow } from '../gallery/layout'
import { LiveSensorValues } from './live-sensor-values'

const trainer = {
  supportsHeartRate: false,
  supportsPower: true,
  supportsCadence: true,
  supportsSpeed: true,
  power: 240,
  cadence: 88,
  speed: 30,
  signalStrengthAsBars: 4,
}

export const LiveValues = () => (
  <Column>
    <LiveSensorValues device={trainer} member={{ isMetric: true }} />
    <LiveSensorValues device={trainer} size="small" />
    <LiveSensorValues device={{ ...trainer, supportsHeartRate: true, power: null, speed: null, signalStrengthAsBars: null }} />
  </Column>
)

export const German = () => (
  <Narrow>
    <LiveSensorValues device={{ ...trainer, supportsHeartRate: true }} member={{ isMetric: true }} />
  </Narrow>
)
