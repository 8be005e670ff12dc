/*
 * Renders two readouts of one observable device, one with a metric member and one with none, then
 * changes the device and checks the text of both.
 */
import { observable, runInAction } from 'mobx'
import { expect, test } from 'vitest'
import { renderScene } from '../gallery/render-scene'
import { LiveSensorValues } from './live-sensor-values'

test("The readings of a device are shown in the member's units, and follow its changes", async () => {
  const device = observable({
    supportsHeartRate: false,
    supportsPower: true,
    supportsCadence: false,
    supportsSpeed: true,
    power: null as number | null,
    speed: 30,
    signalStrengthAsBars: null as number | null,
  })
  const { container } = await renderScene(() => (
    <>
      <LiveSensorValues device={device} member={{ isMetric: true }} />
      <LiveSensorValues device={device} />
    </>
  ))
  // A null reading shows as dashes. Without a member the units are imperial: 30 kph becomes 18.6
  // mph.
  expect(container.textContent).toBe('---Watts30.0 kphSpeed---Watts18.6 mphSpeed')
  runInAction(() => Object.assign(device, { power: 240, speed: null, signalStrengthAsBars: 3 }))
  // Polled, as the new text may appear only after the action has returned.
  await expect.poll(() => container.textContent).toBe('240Watts--- kphSpeedSignal240Watts--- mphSpeedSignal')
})
