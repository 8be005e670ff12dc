/*
 * Drives the device service through simulated ANT+, Bluetooth and network transports, with a real
 * registry and device factory behind it. A test passes a peripheral to `find`, as a transport does
 * when it hears a device, and then checks the registry's list or the calls that the transports
 * recorded. A new device is listed only after its name was loaded, which is asynchronous, so the
 * tests poll for it instead of reading the list at once.
 */
import { computed, makeObservable, observable, runInAction } from 'mobx'
import { beforeEach, expect, test, vi } from 'vitest'
import { TestClock } from '../../core/clock'
import { AntDeviceType } from '../../domain/devices/identity'
import { SensorType, TrainerMode } from '../../enums/devices'
import type { AntConnector, AntDevice, BleConnector, BlePeripheral } from '../contracts'
import { hearing } from '../protocols/ant/test-device'
import { GattServiceDefinitions } from '../protocols/gatt/tables'
import { ConnectionState, DeviceConnectionStatus as Status } from '../states'
import { GattPeripheral } from '../transports/gatt-peripheral'
import { CompositeDeviceFactory } from './composite-factories'
import { DeviceDiscoveryModel } from './device-discovery-model'
import { type DeviceCommands, DeviceService, type PeripheralSource } from './device-service'
import { logger } from './test-device'

/**
 * A Bluetooth peripheral without a radio: connecting and disconnecting just set the matching
 * state, so it has changed by the time the call resolves.
 */
class TestPeripheral extends GattPeripheral {
  isLost = false

  constructor(id: string) {
    super(id)
    // The tests change `isLost` and send no other signal, so it must be observable for the service
    // to notice.
    makeObservable(this, { isLost: observable })
  }

  connectAndObserve = vi.fn(async () => this.setConnectionState(ConnectionState.Connected))
  disconnect = vi.fn(async () => this.setConnectionState(ConnectionState.Disconnected))
}

/** A simulated transport that records the calls to it, and reports a device when the test calls `find`. */
class TestConnector<Device> {
  readonly calls: string[] = []
  /**
   * Tests switch the availability here. `isAvailable` is computed from it, so its observers run as
   * soon as the action ends.
   */
  readonly state = observable({ isAvailable: false })
  onRemovedDevice?: (device: Device) => void
  find: (device: Device) => void = () => {}
  /**
   * The transports register their listener under different names, so all three share this
   * function. It keeps only the latest listener; until one is set, `find` does nothing.
   */
  addReceivedAdvertisingDataForDeviceListener = (listener: (device: Device) => void) => (this.find = listener)
  /**
   * Field initialisers run from top to bottom, so this line and the next must stay below the
   * function they copy.
   */
  setDiscoveredANTDeviceListener = this.addReceivedAdvertisingDataForDeviceListener
  setListener = this.addReceivedAdvertisingDataForDeviceListener
  setDoLostDeviceDetection() {}

  constructor(readonly name: 'BLE' | 'ANT' | 'WFTNP') {
    makeObservable(this, { isAvailable: computed })
  }

  get isAvailable() {
    return this.state.isAvailable
  }

  start = this.#call('start')
  suspend = this.#call('suspend')
  resume = this.#call('resume')
  startSearch = this.#call('startSearch')
  stopSearch = this.#call('stopSearch')
  removeDisconnectedLikeDevices = this.#call('removeDisconnectedLikeDevices')

  /**
   * All commands of a transport write to the same `calls` list, so that a test can check their
   * order, while each stays a spy that can be made to fail on its own.
   */
  #call(name: string) {
    return vi.fn(async () => void this.calls.push(name))
  }
}

let ant: TestConnector<AntDevice>
let ble: TestConnector<BlePeripheral>
let network: TestConnector<BlePeripheral>
let registry: DeviceDiscoveryModel
let service: DeviceService
/** Loads the names of found devices. */
const names = { onDeviceDiscovered: async () => {} }
const embedded = { setDeviceTrainerMode: vi.fn(), connectDevice: vi.fn(), setTiltPercentage: vi.fn(), requestCalibration: vi.fn() }

beforeEach(() => {
  // `embedded` is shared by all tests, so calls recorded by an earlier one would otherwise be
  // counted again.
  vi.clearAllMocks()
  ant = new TestConnector('ANT')
  ble = new TestConnector('BLE')
  network = new TestConnector('WFTNP')
  registry = new DeviceDiscoveryModel(logger, names)
  const clock = new TestClock()
  service = new DeviceService(
    ant as AntConnector,
    ble as BleConnector,
    network,
    new TestConnector<BlePeripheral>('BLE') as PeripheralSource,
    new CompositeDeviceFactory({ makeTaggedLogger: () => logger }, clock),
    registry,
    embedded as Partial<DeviceCommands> as DeviceCommands,
    clock,
    logger,
  )
})

/**
 * Covers only devices in range, in the order in which they were found. States are shown by name to
 * make a failed check readable.
 */
const listed = () => registry.discoveredDevices.map(({ id, state }) => [id, Status[state]])

/**
 * Advertises the service that marks a trainer, and returns once the device is in the list, so
 * callers can send commands straight away.
 */
async function findTrainer(id = 'trainer') {
  const trainer = new TestPeripheral(id)
  trainer.onReceivedAdvertisingData('Trainer', [GattServiceDefinitions.FitnessMachine.uuid])
  ble.find(trainer)
  await vi.waitFor(() => expect(registry.isDeviceDiscovered(id)).toBe(true))
  return trainer
}

test('a device is listed once, as soon as its type is known, and comes back with its connection state after it was lost', async () => {
  const strap = new TestPeripheral('strap')
  // The first advertisement names no service, so the type is still unknown. The second one tells
  // it, and the third, without services again, must neither hide the strap nor list it twice.
  for (const services of [[], [GattServiceDefinitions.HeartRate.uuid], []]) {
    strap.onReceivedAdvertisingData('Strap', services)
    ble.find(strap)
  }
  // Nothing calls `connectDevice` for this one, yet it's expected to be connected as soon as it is
  // listed.
  ant.find(hearing(AntDeviceType.BicyclePower_0x0B).device)
  await expect.poll(listed).toEqual([
    ['strap', 'Disconnected'],
    ['12345', 'Connected'],
  ])
  await service.connectDevice('strap')
  const shown = registry.getDevice('strap')!
  // The strap leaves the list but stays known by its id. It was connected on request, so its state
  // becomes "interrupted" and not "disconnected".
  runInAction(() => (strap.isLost = true))
  expect({ listed: listed(), shownState: shown.state }).toEqual({ listed: [['12345', 'Connected']], shownState: Status.Interrupted })
  // The id is still known, so the registry lists the object it kept. The peripheral itself never
  // disconnected, which is why the state is "connected" again.
  runInAction(() => (strap.isLost = false))
  await expect.poll(listed).toContainEqual(['strap', 'Connected'])
  expect(registry.getDevice('strap')).toBe(shown)

  ble.onRemovedDevice!(strap)
  expect({ listed: listed(), discoveredDevicesCount: service.discoveredDevices.length }).toEqual({
    listed: [['12345', 'Connected']],
    discoveredDevicesCount: 1,
  })
})

test('a device that was lost and removed while its name was loading is listed only once it is found again, with its new state', async () => {
  // Only the first lookup hangs, which keeps the strap among the arriving devices. Later ones use
  // the real function again.
  const loading = vi.spyOn(names, 'onDeviceDiscovered').mockReturnValueOnce(new Promise(() => {}))
  const lost = new TestPeripheral('strap')
  lost.onReceivedAdvertisingData('Strap', [GattServiceDefinitions.HeartRate.uuid])
  ble.find(lost)
  expect(loading).toHaveBeenCalled()
  runInAction(() => (lost.isLost = true))
  ble.onRemovedDevice!(lost)
  await Promise.resolve()
  expect(listed()).toEqual([])
  const found = new TestPeripheral('strap')
  found.onReceivedAdvertisingData('Strap', [GattServiceDefinitions.HeartRate.uuid])
  ble.find(found)
  // This runs before the new strap is listed, so the service must be able to reach a device whose
  // name is still loading.
  await service.connectDevice('strap')
  await expect.poll(listed).toEqual([['strap', 'Connected']])
})

test('a suspended service lists no devices; after resuming each is found again as a new one', async () => {
  const trainer = await findTrainer()
  const before = registry.getDevice('trainer')
  // The rejecting function replaces the one that records, so `stopSearch` is absent from the
  // expected Bluetooth calls but present in those of the network. The failure must not keep the
  // service from suspending the transport.
  ble.stopSearch.mockRejectedValue(new Error('no radio'))
  await service.suspend()
  // While suspended, neither a transport that becomes available nor an explicit request may start
  // a search.
  runInAction(() => (ble.state.isAvailable = true))
  await service.startSearch()
  expect({ listed: listed(), bleCalls: ble.calls, networkCalls: network.calls }).toEqual({
    listed: [],
    bleCalls: ['suspend'],
    networkCalls: ['stopSearch', 'suspend'],
  })
  await service.resume()
  // Resuming twice must have the effect of doing it once: a single `resume` and a single
  // `startSearch`.
  await service.resume()
  expect(ble.calls).toEqual(['suspend', 'resume', 'startSearch'])
  ble.find(trainer)
  await expect.poll(listed).toEqual([['trainer', 'Disconnected']])
  // Suspending removed the old object from the registry, so the trainer gets a new one.
  expect(registry.getDevice('trainer')).not.toBe(before)
})

test('in lightweight mode connected devices stay, and the search goes on only while a device is missing', async () => {
  const trainer = await findTrainer()
  const other = await findTrainer('other')
  await service.connectDevice('trainer')
  await service.goLightweight()
  // The repeated call must change nothing, as the single `stopSearch` checked below shows.
  await service.goLightweight()
  expect(listed()).toEqual([['trainer', 'Connected']])
  // Normally this would start a search. In lightweight mode, with no device missing, it must not.
  runInAction(() => (ble.state.isAvailable = true))
  // `splice(0)` also empties the record, so the next check sees only the calls made after this
  // one.
  expect(ble.calls.splice(0)).toEqual(['stopSearch', 'removeDisconnectedLikeDevices'])
  service.setIsDeviceMissing(true)
  service.setIsDeviceMissing(false)
  expect(ble.calls.splice(0)).toEqual(['startSearch', 'stopSearch'])
  await service.resume()
  // The trainer was removed from the application's list of devices, but the transport still knows it.
  for (const device of [trainer, other]) ble.find(device)
  await expect.poll(listed).toEqual([
    ['trainer', 'Connected'],
    ['other', 'Disconnected'],
  ])
})

test('a search starts when a transport becomes available, and screens are told so', () => {
  // Only ANT+ becomes available, so Bluetooth must stay without a search.
  runInAction(() => (ant.state.isAvailable = true))
  expect({
    antCalls: ant.calls,
    bleCalls: ble.calls,
    antAvailable: registry.antAvailable,
    bluetoothAvailable: registry.bluetoothAvailable,
  }).toEqual({ antCalls: ['startSearch'], bleCalls: [], antAvailable: true, bluetoothAvailable: false })
  runInAction(() => (network.state.isAvailable = true))
  // A trainer in the local network says nothing about the computer's Bluetooth.
  expect([registry.othersAvailable, registry.bluetoothAvailable]).toEqual([true, false])
  runInAction(() => (ble.state.isAvailable = true))
  expect(registry.bluetoothAvailable).toBe(true)
})

test('a command rejects when the device refuses it; commands for unknown devices go to the embedded device service', async () => {
  const target = { mode: TrainerMode.Erg, targetWatts: 200 } as const
  await findTrainer()
  const held = service.findDeviceByNativeID('trainer')!
  expect(held.sensorType).toBe(SensorType.Trainer)
  // Replaces the method on the very object that the service holds, so the command below meets the
  // refusal, and its error must reach the caller.
  held.setTrainerMode = vi.fn().mockRejectedValue(new Error('no link'))
  await expect(service.setDeviceTrainerMode('trainer', target)).rejects.toThrow('no link')
  embedded.setDeviceTrainerMode.mockRejectedValue(new Error('refused'))
  await expect(service.setDeviceTrainerMode('other', target)).rejects.toThrow('refused')
  // The tilt is expected at the embedded device service although the trainer is known here, unlike
  // the trainer mode above.
  await service.setTiltPercentage('trainer', 5)
  await service.requestCalibration('other')
  expect({
    setTiltPercentageCalls: embedded.setTiltPercentage.mock.calls,
    requestCalibrationCalls: embedded.requestCalibration.mock.calls,
  }).toEqual({ setTiltPercentageCalls: [['trainer', 5]], requestCalibrationCalls: [['other']] })
})
