import { expect, test } from 'vitest'
import { SensorType } from '../../enums/devices'
import { compareDevicesForDisplay } from './display-order'

const { Cadence, HeartRate, None, Power, Speed, SpeedCadence, Trainer, Wattloom } = SensorType

test('connected devices come first, and trainers before sensors', () => {
  const inOrder = [
    { state: 0, sensorType: HeartRate },
    { state: 1, sensorType: HeartRate },
    ...[Trainer, Power, SpeedCadence, Speed, Cadence, HeartRate, Wattloom, None].map((sensorType) => ({ state: 4, sensorType })),
  ]
  // Sensor types whose importance isn't defined keep their order in the list.
  const mixed = [5, 9, 1, 7, 3, 8, 0, 2, 6, 4].map((i) => inOrder[i]!)
  expect(mixed.sort(compareDevicesForDisplay).map(({ state, sensorType }) => [state, sensorType])).toEqual(
    [0, 1, 2, 3, 4, 5, 6, 7, 9, 8].map((i) => [inOrder[i]!.state, inOrder[i]!.sensorType]),
  )
})
