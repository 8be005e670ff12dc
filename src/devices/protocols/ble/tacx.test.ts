import { expect, test } from 'vitest'
import { TaggedLogger } from '../../../core/logging/tagged-logger'
import { TrainerMode } from '../../../enums/devices'
import { ConnectionState } from '../../states'
import { tacxBehaviorFactory } from './tacx'
import { TestDevice } from './test-device'

const loggers = { makeTaggedLogger: (tag: string) => new TaggedLogger(tag, { log() {} }) }
const services: ConstructorParameters<typeof TestDevice>[1] = {
  TacxNotify: ['TacxNotifyRx', 'TacxNotifyTx'],
  CyclingSpeedAndCadence: ['CscMeasurement'],
}

function connect(name = 'Tacx Flux 1234') {
  const device = new TestDevice(name, services)
  const behavior = tacxBehaviorFactory.create(device.ble, loggers)!
  behavior.init(device)
  /** Lets the application receive a data page from the trainer, with a checksum of 0. */
  const hear = (page: string) => device.send(behavior, 'TacxNotifyRx', `a4 09 4e 05 ${page} 00`)
  /** Lets the trainer send the given number of data pages, and returns the pages that it has received meanwhile. */
  const told = (pages: number) => {
    for (let page = 0; page < pages; page++) hear('19 10 5a 00 00 c8 00 30')
    return device.takeWritten().map((frame) => frame.slice('a4 09 4f 05 '.length, -' 00'.length))
  }
  return { device, behavior, hear, told }
}

const erg = (targetWatts: number) => ({ mode: TrainerMode.Erg, targetWatts })

test('a trainer receives the rider’s weight once, then one command after each of its pages, and of targets only the newest', async () => {
  const { device, behavior, told } = connect()
  const commands = [behavior.setTrainerMode!(erg(250)), behavior.requestCalibration!(), behavior.setTrainerMode!(erg(200))]
  expect(told(4)).toEqual(['37 4c 1d ff 8f 0c 46 00', '31 ff ff ff ff ff 20 03', '01 c0 00 00 00 00 00 00'])
  await Promise.all(commands)
  const resistance = behavior.setTrainerMode!({ mode: TrainerMode.Resistance, scale: 0.55 })
  device.send(behavior, 'TacxNotifyRx', 'a4 09 4e 05 10 19 00 00 10 27 ff 24 00')
  // The bytes of a message are: start byte, length, message id, channel, data page, checksum.
  expect(device.takeWritten()).toEqual(['a4 09 4f 05 30 ff ff ff ff ff ff 6e b9'])
  await resistance
})

test('a command that can’t reach the trainer rejects', async () => {
  const { device, behavior, told } = connect()
  told(1)
  device.writeError = new Error('Out of range')
  const refused = behavior.setTrainerMode!(erg(200))
  told(1)
  await expect(refused).rejects.toThrow('Out of range')

  const unheard = behavior.setTrainerMode!(erg(200))
  device.clock.pass(10_000)
  await expect(unheard).rejects.toThrow('Tacx Flux 1234 says nothing')

  const lost = behavior.setTrainerMode!(erg(200))
  device.ble.setConnectionState(ConnectionState.Disconnected)
  await expect(lost).rejects.toThrow('is lost')
  await expect(behavior.setTrainerMode!(erg(200))).rejects.toThrow("isn't connected")
})

test('truncated pages change no values, but commands are still sent after them', async () => {
  const { device, behavior, hear, told } = connect()
  told(1)
  const commands = [behavior.requestCalibration!(), behavior.setTrainerMode!(erg(200))]
  hear('19 11 5a')
  hear('01')
  await Promise.all(commands)
  expect(device.takeWritten()).toHaveLength(2)
  expect(behavior).toMatchObject({ power: 200, cadence: 90, isCalibrating: true })
})

test('a trainer shows its measurements, with the speed from its wheel sensor while that is recent', () => {
  const speeds = ['Tacx Flux 1234', 'Tacx Flux-2 1234', 'Tacx Neo'].map((name) => {
    const { device, behavior, hear } = connect(name)
    hear('19 10 5a 00 00 c8 00 30')
    expect({ power: behavior.power, cadence: behavior.cadence }).toEqual({ power: 200, cadence: 90 })
    hear('19 11 ff 00 00 ff 0f 30')
    expect({ power: behavior.power, cadence: behavior.cadence }).toEqual({ power: null, cadence: null })
    hear('10 19 00 00 10 27 ff 24')
    const speeds = [behavior.speed]
    device.send(behavior, 'CscMeasurement', '01 00 00 00 00 00 00')
    // Five turns in a second.
    device.send(behavior, 'CscMeasurement', '01 05 00 00 00 00 04')
    speeds.push(behavior.speed)
    device.clock.pass(1200)
    hear('10 19 00 00 10 27 ff 24')
    return [...speeds, behavior.speed].map((speed) => speed && Math.round(speed * 10) / 10)
  })
  expect(speeds).toEqual([
    [36, 37.7, 36],
    [36, 36, 36],
    [null, 37.7, 37.7],
  ])
})

test('a calibration that is cancelled before its request is sent never begins', async () => {
  const { behavior, told } = connect()
  told(1)
  const requests = [behavior.requestCalibration!(), behavior.setTrainerMode!(erg(200))]
  await behavior.cancelCalibration!()
  expect({ isCalibrating: behavior.isCalibrating, told: told(2) }).toEqual({ isCalibrating: false, told: ['31 ff ff ff ff ff 20 03'] })
  await Promise.all(requests)
})

test('a spin-down runs from the trainer’s answer to its result', async () => {
  const { behavior, hear, told } = connect()
  const request = behavior.requestCalibration!()
  told(2)
  await request
  hear('02 c0 00 5c 34 21 d0 07')
  expect({
    isCalibrating: behavior.isCalibrating,
    isCalibrationReady: behavior.isCalibrationReady,
    spindownCalibrationReadySpeed: behavior.spindownCalibrationReadySpeed,
  }).toEqual({ isCalibrating: true, isCalibrationReady: true, spindownCalibrationReadySpeed: 30.6 })
  hear('01 c0 00 64 10 00 d0 07')
  expect(behavior).toMatchObject({
    isCalibrating: false,
    spindownCalibrationResult: { successful: true, data: { offset: 16, temperature: 25, time: 2 } },
  })
})

test.each<[string, TestDevice, isOne: boolean, needsMoreInfo: boolean, testResistance?: number, hasSpindown?: boolean]>([
  ['a Neo 2', new TestDevice('Tacx Neo 2T 1', {}), true, true, 0.6, false],
  ['a Bushido', new TestDevice('TACX BUSHIDO 1', {}), true, true, 0.15, true],
  ['a trainer with its service', new TestDevice('Trainer', services), true, false, 0.6, true],
  ['another device of the maker', new TestDevice('Tacx Antenna', {}), false, true],
  ['a nameless device', new TestDevice('', services), false, false],
])('%s gets the trainer behaviour with the right abilities, or none', (_, device, isOne, needsMoreInfo, testResistance, hasSpindown) => {
  const behavior = tacxBehaviorFactory.create(device.ble, loggers)
  expect([behavior !== undefined, tacxBehaviorFactory.needsMoreInfo(device.ble)]).toEqual([isOne, needsMoreInfo])
  if (!behavior) return
  behavior.init(device)
  expect({ defaultTestMode: behavior.defaultTestMode, supportsSpindownCalibration: behavior.supportsSpindownCalibration }).toEqual({
    defaultTestMode: { Mode: TrainerMode.Resistance, Scale: testResistance },
    supportsSpindownCalibration: hasSpindown,
  })
  behavior.dispose()
})
