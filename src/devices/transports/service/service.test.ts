import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type RunningDeviceService, startDeviceService } from '../../../../standins/device-service/server'
import { type RunningSimulation, startSimulation } from '../../../../standins/devices/server'
import { BusValueProducer } from '../../../core/bus/bus-values'
import { MessageBus } from '../../../core/bus/message-bus'
import { TestClock } from '../../../core/clock'
import { TaggedLogger } from '../../../core/logging/tagged-logger'
import { TrainerMode } from '../../../enums/devices'
import { connections } from '../../../platform/node/connections'
import { DesktopDeviceService } from './device-service-client'
import type { ServiceDevice, ServiceDeviceRecord } from './protocol'
import { EmbeddedServiceBleConnector } from './stand-by-connector'

let simulation: RunningSimulation
let service: RunningDeviceService
let clock: TestClock
let client: DesktopDeviceService
let port: BusValueProducer<'WebSocketPort'>
let logged: string[]
const found = new Map<string, ServiceDeviceRecord>()
/** The arguments of the latest call of each `ServiceDevice` method, by device id. */
const told: Record<string, Record<string, unknown[]>> = {}

beforeEach(async () => {
  simulation = await startSimulation()
  service = await startDeviceService(simulation.port)
  found.clear()
  logged = []
  clock = new TestClock()
  const log = new TaggedLogger('', { log: () => {} })
  for (const way of ['log', 'logWithIndexing', 'logWithoutIndexing'] as const) log[way] = (...values) => void logged.push(values.join(' '))
  const devices = {
    deviceDiscovered: (record: ServiceDeviceRecord) => void found.set(record.Id, record),
    deviceLost: (id: string) => void found.delete(id),
    getDevice(id: string) {
      const changes = (told[id] ??= {})
      return found.has(id)
        ? (new Proxy(
            {},
            {
              get:
                (_, change: string) =>
                (...values: unknown[]) =>
                  (changes[change] = values),
            },
          ) as ServiceDevice)
        : undefined
    },
  }
  const bus = new MessageBus()
  port = new BusValueProducer('WebSocketPort', bus)
  client = new DesktopDeviceService(connections, bus, devices, clock, log, { makeTaggedLogger: () => log })
  client.initialize()
})
afterEach(async () => {
  await service.close()
  await simulation.close()
})

const trainerId = () => [...found.values()].find(({ IsTrainerDevice }) => IsTrainerDevice)!.Id

test('devices of the service are found and connected, send their measurements and accept targets', async () => {
  await client.setRiderWeight('trainer', 75)
  port.produce(service.port)
  await expect.poll(() => found.size).toBe(4)
  const ble = new EmbeddedServiceBleConnector(client)
  await expect.poll(() => ble.isAvailable).toBe(true)

  const id = trainerId()
  await client.connectDevice(id)
  await expect.poll(() => told[id]?.stateChanged).toEqual([1])
  await client.setDeviceTrainerMode(id, { mode: TrainerMode.Erg, targetWatts: 222 })
  await expect.poll(() => told[id]?.powerChanged).toEqual([222])
  await expect(client.setDeviceTrainerMode(id, { mode: TrainerMode.Sim })).rejects.toThrow('unsupported trainer mode 4')

  const handler = { messageTypePrefix: 'CalibrationController.', handleMessage: vi.fn() }
  client.addMessageHandler(handler)
  expect(() => client.addMessageHandler({ ...handler, messageTypePrefix: 'Calibration' })).toThrow('second handler')
  await client.requestCalibration(id)
  await expect.poll(() => handler.handleMessage.mock.calls.length).toBeGreaterThan(0)
})

test('when the service ends, its devices are lost, and commands are dropped until it is back', async () => {
  port.produce(service.port)
  await expect.poll(() => found.size).toBe(4)
  await service.close()
  await expect.poll(() => found.size).toBe(0)
  expect({ antAvailable: client.antAvailable, bleAvailable: client.bleAvailable }).toEqual({ antAvailable: false, bleAvailable: false })
  await client.connectDevice('trainer')
  await client.disconnectDevice('trainer')
  expect(logged.filter((line) => line.startsWith('Dropped'))).toEqual([
    'Dropped DeviceService.ConnectDevice, and any further commands until the embedded device service reconnects.',
  ])
  // The device service no longer responds on its old port. It comes back on another one.
  clock.pass(5000)
  service = await startDeviceService(simulation.port)
  port.produce(service.port)
  await expect.poll(() => found.size).toBe(4)
})
