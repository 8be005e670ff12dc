import { DateTime } from 'luxon'
import { observable, runInAction } from 'mobx'
import { expect, test, vi } from 'vitest'
import { BusValueProducer } from '../../core/bus/bus-values'
import { MessageBus } from '../../core/bus/message-bus'
import { MessageType } from '../../core/bus/message-type'
import { openTestContext } from '../../domain/test-context'
import { PowerMatchMode, TrainerMode } from '../../enums/devices'
import { DeviceTransport, NetworkType, DeviceConnectionStatus as Status } from '../states'
import type { DeviceViewModel } from './device-view-model'
import { ClientDeviceInfoTracker, ClientSettingsTracking, PowerSourceManufacturer, RidePowerSourceManufacturerTracker } from './telemetry'
import { found, logger } from './test-device'

function listen() {
  const bus = new MessageBus()
  const tracked: unknown[] = []
  bus.subscribe(MessageType.TrackedAction, ({ value }) => void tracked.push([value.action, value.value]))
  const start = (workoutRecordId: string) => bus.publish({ type: MessageType.RideStarted, workoutRecordId })
  const load = (workoutRecordId: string | null) =>
    bus.publish({ type: MessageType.RideIsLoaded, workoutRecordId, workoutId: null, workoutName: null })
  return { bus, tracked, start, load, take: () => tracked.splice(0) }
}

test('the known properties of the computer are logged at the start and with each ride', () => {
  const { bus, load, take } = listen()
  const systemInfo = { osName: 'Windows', systemLocale: '' }
  new ClientDeviceInfoTracker(bus, systemInfo, () => ({ width: 1080, height: 1920 }), logger).init()
  expect(take()).toEqual([])
  new BusValueProducer('SystemInfo', bus).produce('{"manufacturer":"Acme","model":"Tower"}')
  const windows = [
    ['ClientDeviceScreenDimensions', '1920x1080'],
    ['ClientDeviceManufacturer', 'Acme'],
    ['ClientDeviceModel', 'Tower'],
  ]
  expect(take()).toEqual(windows)
  void load('1')
  void load(null)
  expect(take()).toEqual(windows)
})

test('the trainer’s settings are logged when a ride starts', () => {
  const { bus, start, take } = listen()
  const trainer = found('trainer')
  const session = { getUserConfiguration: () => ({ trainerMode: TrainerMode.Erg }) as never }
  new ClientSettingsTracking(bus, session, { lastActiveTrainer: trainer }, logger).init()
  void start('1')
  trainer.powerMatchChanged(PowerMatchMode.AutoV2)
  void start('2')
  trainer.stateChanged(Status.Disconnected)
  void start('3')
  const erg = ['ClientSettingTrainerMode', 'Erg']
  expect(take()).toEqual([erg, erg, ['ClientSettingsPowerMatch', 'AutoV2']])
})

test('each maker of a power source is logged once a ride', async () => {
  const { db } = await openTestContext()
  await db.antManufacturers.save({ id: 9, name: 'Apex', updated: DateTime.utc(2024, 5, 1) })
  const { bus, tracked, start, load, take } = listen()
  const ant = found('ant')
  const ble = found('ble')
  ant.networkTypeChanged(NetworkType.Ant, DeviceTransport.Ant)
  ant.antManufacturerIdChanged(9)
  ble.bluetoothManufacturerNameChanged('Acme')
  const now = observable({ powerDevice: null as DeviceViewModel | null, isConnected: true }, {}, { deep: false })
  const use = (powerDevice: DeviceViewModel | null) => runInAction(() => (now.powerDevice = powerDevice))
  new RidePowerSourceManufacturerTracker(bus, new PowerSourceManufacturer(now, now, db)).init()
  use(ble)
  expect(tracked).toEqual([])
  void start('1')
  runInAction(() => (now.isConnected = false))
  use(ant)
  await vi.waitFor(() => expect(tracked).toHaveLength(2))
  use(ble)
  void start('1')
  use(null)
  const told = (...names: string[]) => names.map((name) => ['RidePowerSourceManufacturer', name])
  expect(take()).toEqual(told('Acme', 'Apex'))
  runInAction(() => (now.isConnected = true))
  expect(take()).toEqual(told('virtual-power'))
  void load(null)
  use(ble)
  expect(take()).toEqual([])
  void start('2')
  expect(take()).toEqual(told('Acme'))
})
