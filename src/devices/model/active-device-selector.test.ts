/*
 * Checks how readings of several devices become the values that the player sees. A reading enters
 * through a `DeviceViewModel`, the selector's trackers pick the best device for each metric, and
 * `RideSensorData` and `ActiveDeviceSubject` pass the result on to listeners. `select` builds a
 * fresh selector for each test and creates devices on first use. The order of readings matters,
 * because it settles ties between equal devices and feeds the smoothing of speed.
 */
import { runInAction } from 'mobx'
import { expect, test } from 'vitest'
import { TestClock } from '../../core/clock'
import { SensorType } from '../../enums/devices'
import { DeviceConnectionStatus } from '../states'
import { ActiveDeviceSelector } from './active-device-selector'
import { ActiveDeviceSubject, type DeviceState } from './active-device-subject'
import { DeviceViewModel } from './device-view-model'
import { RideSensorData } from './ride-sensor-data'
import { behavior, logger, testDevice } from './test-device'

/**
 * The names are also used to build member names such as `cadenceChanged` and `cadenceDevice`, so
 * they must match those of the view model and the selector.
 */
type Metric = 'heartRate' | 'cadence' | 'speed' | 'power'

/**
 * The abilities decide the priorities. For cadence, `trainer` gets 1, `meter` 2, `combined` 3 and
 * `cadence` 4, since simpler sensors are preferred. The keys become device IDs, and the prefix
 * `apple-heart-rate:` alone gives a device the lowest priority for heart rate.
 */
const abilities = {
  trainer: { isTrainer: true, supportsPower: true, supportsCadence: true, supportsSpeed: true },
  meter: { supportsPower: true, supportsCadence: true },
  combined: { supportsCadence: true, supportsSpeed: true },
  cadence: { supportsCadence: true },
  strap: { sensorType: SensorType.HeartRate, supportsHeartRate: true },
  strap2: { sensorType: SensorType.HeartRate, supportsHeartRate: true },
  'apple-heart-rate:1': { sensorType: SensorType.HeartRate, supportsHeartRate: true },
} satisfies Record<string, Partial<DeviceViewModel>>
type Id = keyof typeof abilities

function select() {
  const clock = new TestClock(1_000_000)
  const selector = new ActiveDeviceSelector(logger, clock)
  const devices = new Map<Id, DeviceViewModel>()
  // Returns the same device for the same ID, so later readings update it rather than add a rival.
  const find = (id: Id) => {
    const known = devices.get(id)
    if (known) return known
    const device = new DeviceViewModel(testDevice(behavior()).device)
    // Must happen before the first reading, as a tracker works out the priority of a device from
    // these fields whenever a value arrives.
    runInAction(() => Object.assign(device, { id, name: id, ...abilities[id] }))
    // Trackers ignore a value that a device already has, so they have to be attached before
    // anything is measured.
    for (const action of selector.deviceDiscoveryActions) if (action.canExecute(device)) action.execute(device)
    devices.set(id, device)
    return device
  }
  // Null stands for a reading without a value, after which the device no longer counts as a
  // source.
  const measure = (id: Id, metric: Metric, value: number | null) => find(id)[`${metric}Changed`](value)
  return { clock, selector, find, measure }
}

// Each entry of `active` is the device expected after the reading at the same position. In the
// cadence row, 0 from `cadence` lowers its value priority from 2 to 1, so `combined` takes over;
// null removes `combined`, which leaves `meter`; and 80 brings `cadence` back. In the heart rate
// row, `strap2` equals `strap` in everything, so the one that was heard first stays until it reads
// 0.
test.each<[metric: Metric, readings: [Id, number | null][], active: (Id | undefined)[]]>([
  [
    'cadence',
    [
      ['trainer', 90],
      ['meter', 90],
      ['combined', 90],
      ['cadence', 90],
      ['cadence', 0],
      ['combined', null],
      ['cadence', 80],
    ],
    ['trainer', 'meter', 'combined', 'cadence', 'combined', 'meter', 'cadence'],
  ],
  [
    'speed',
    [
      ['meter', 0],
      ['trainer', 30],
      ['combined', 30],
    ],
    ['meter', 'trainer', 'combined'],
  ],
  // When a power meter shows 0 W and a trainer more, the power meter's value is used.
  [
    'power',
    [
      ['trainer', 200],
      ['meter', 0],
      ['meter', -1],
      ['trainer', null],
      ['meter', null],
    ],
    ['trainer', 'meter', 'trainer', 'meter', undefined],
  ],
  [
    'heartRate',
    [
      ['apple-heart-rate:1', 120],
      ['strap', 121],
      ['strap2', 122],
      ['strap', 0],
    ],
    ['apple-heart-rate:1', 'strap', 'strap', 'strap2'],
  ],
])('the value of %s comes from the best source', (metric, readings, active) => {
  const { selector, measure } = select()
  const found = readings.map(([id, value]) => {
    measure(id, metric, value)
    // Gives undefined when no device is left, as at the end of the power row.
    return selector[`${metric}Device`]?.id
  })
  expect(found).toEqual(active)
})

test('each reading of the active device raises the tick, also one with an equal value, until the device is gone', () => {
  const { selector, find, measure } = select()
  measure('meter', 'power', 200)
  measure('meter', 'power', 200)
  measure('trainer', 'power', 190)
  // The two readings of the meter count, even though they are equal. The trainer's reading
  // doesn't, as the trainer isn't the active device.
  expect({ power: selector.power, powerTick: selector.powerTick }).toEqual({ power: 200, powerTick: 2 })
  // Removing the active device raises the tick once more, so that observers of the tick learn of
  // the switch to the trainer.
  find('meter').dispose()
  expect({ power: selector.power, powerTick: selector.powerTick }).toEqual({ power: 190, powerTick: 3 })
  // Disposing has stopped the tracking, so this reading can't bring the meter back.
  measure('meter', 'power', 210)
  expect(selector.power).toBe(190)
})

test('speed spikes are cut off, unless nothing was measured for a while before', () => {
  const { clock, selector, find, measure } = select()
  // Time passes before the reading. Repeats of a capped speed that fall due in between therefore
  // run first and add to the average.
  const smooth = (speed: number | null, after = 1000) => {
    clock.pass(after)
    measure('combined', 'speed', speed)
    return selector.smoothedSpeed
  }
  // The average includes the new speed: (30 + 30 + 30 + 60) / 4 = 37.5. As 60 is more than 1.1
  // times that, the average is shown instead.
  expect([30, 30, 30, 60].map((speed) => smooth(speed))).toEqual([30, 30, 30, 37.5])
  expect(smooth(50, 2500)).toBe(50)
  // The speed before was shown uncapped, so no repeat was pending and 2500 ms have passed since
  // the last value. That is just enough to drop the history, which now holds only 9. Speeds below
  // 10 are never capped.
  expect(smooth(9, 2500)).toBe(9)
  // Only 9 and 50 are in the history, so the average is 29.5, and 50 exceeds its limit of 32.45.
  expect(smooth(50)).toBe(29.5)
  // The speed stays the same, so the sensor sends no further reading.
  clock.pass(10_000)
  // The capped 50 is repeated once a second. After seven repeats the average is 45.4 and the limit
  // 49.94, still just too low. The eighth gives 45.9 and 50.49, so 50 is shown and the repeats
  // end.
  expect(selector.smoothedSpeed).toBe(50)
  expect(smooth(null)).toBe(null)
  expect(smooth(50, 2500)).toBe(50)
  // A device that has lost its connection sends no reading, but `smoothedSpeed` must become null.
  find('combined').stateChanged(DeviceConnectionStatus.Interrupted)
  expect(selector.smoothedSpeed).toBe(null)
})

test('the player receives each reading, with power estimated from speed where no device measures it', () => {
  const { selector, measure } = select()
  // A fixed estimate, so the result doesn't depend on any speed.
  const estimated = { power: 180, hasPower: true, powerSource: 'Acme Flow' }
  const data = new RideSensorData(selector, estimated)
  const subject = new ActiveDeviceSubject(selector, data)
  const heard: DeviceState[] = []
  subject.subscribeToDeviceState((state) => heard.push(state))
  const virtual = { id: 'virtual-power', name: 'Acme Flow', kind: 'virtualPower' }
  // Subscribing delivers the present state at once, before any device exists. Power is available
  // through the estimate alone, and that also makes pedaling available.
  expect(heard).toEqual([
    {
      cadence: null,
      heartRate: null,
      speed: null,
      instantaneousPower: 180,
      smoothedPower: null,
      isPowerAvailable: true,
      isPedalingAvailable: true,
      powerSource: virtual,
    },
  ])
  // The estimate counts as available power, but not as real power.
  expect({ hasRealPower: data.hasRealPower, hasPowerMeterConnected: data.hasPowerMeterConnected }).toEqual({
    hasRealPower: false,
    hasPowerMeterConnected: false,
  })
  measure('meter', 'power', 200)
  // Counted only now, so it doesn't matter how many states the first reading caused. The equal
  // second reading must add exactly one.
  const before = heard.length
  measure('meter', 'power', 200)
  expect(heard.length).toBe(before + 1)
  expect(heard.at(-1)).toMatchObject({ instantaneousPower: 200, powerSource: { id: 'meter', name: 'meter', kind: 'powerMeter' } })
  subject.dispose()
  measure('meter', 'power', 210)
  // After disposal the subject keeps its last state and no longer follows the selector.
  expect(subject.getDeviceState().instantaneousPower).toBe(200)
})

test('When the power meter loses its connection, the trainer takes its place at once, without an estimate in between', () => {
  const { selector, find, measure } = select()
  // Differs from both measured values, so an estimate that slips in would show up among the heard
  // values.
  const estimated = { power: 300, hasPower: true, powerSource: 'Acme Flow' }
  const subject = new ActiveDeviceSubject(selector, new RideSensorData(selector, estimated))
  for (const id of ['trainer', 'meter'] as const) {
    find(id).stateChanged(DeviceConnectionStatus.Connected)
    measure(id, 'cadence', 90)
    measure(id, 'power', id === 'meter' ? 200 : 190)
  }
  const heard: (number | null)[] = []
  subject.subscribeToDeviceState(({ instantaneousPower }) => heard.push(instantaneousPower))
  // The meter is still in the tracker's list until the tracker reacts. `activeDevice` skips
  // devices whose value is already null, so the trainer's 190 is found without a gap.
  find('meter').stateChanged(DeviceConnectionStatus.Interrupted)
  // Compared as sets, because the change may be announced more than once. A 300 or a null in
  // between would fail the test.
  expect(new Set(heard)).toEqual(new Set([200, 190]))
})
