import { once } from 'node:events'
import { afterEach, beforeEach, expect, test } from 'vitest'
import WebSocket from 'ws'
import { Rider } from '../devices/rider'
import { type RunningSimulation, startSimulation } from '../devices/server'
import { Simulation } from '../devices/simulation'
import { type RunningDeviceService, startDeviceService } from './server'

let simulation: RunningSimulation
let service: RunningDeviceService
beforeEach(async () => {
  // Time passes five times as fast for the simulated rider, so that the test is shorter.
  simulation = await startSimulation(0, new Simulation(undefined, new Rider(() => performance.now() * 5)))
  service = await startDeviceService(simulation.port)
})
afterEach(async () => {
  await service.close()
  await simulation.close()
})

async function connect() {
  const socket = new WebSocket(`ws://localhost:${service.port}`)
  const heard: any[] = []
  socket.on('message', (data) => heard.push(JSON.parse(String(data))))
  await once(socket, 'open')
  const say = (commandType: string, fields = {}) => socket.send(JSON.stringify({ commandType, ...fields }))
  const last = (type: string, id?: string) => heard.findLast(({ Type, Id }) => Type === type && (!id || Id === id))
  const found = () => heard.filter(({ Type }) => Type === 'Device_Discovered').map(({ Device }) => Device)
  say('Session.ActivateDeviceSessionCommand')
  await expect.poll(() => new Set(found().map(({ Id }) => Id)).size).toBe(4)
  return { heard, say, last, found }
}

const trainer = 'c0:00:00:00:47:11'
const powerMeter = 'ant:11:12345'

test('four devices are announced, and send their values once they are connected', async () => {
  const { heard, say, last, found } = await connect()
  expect(last('Device_NetworkAvailability')).toMatchObject({ AntAvailable: true, BluetoothAvailable: true })
  const summary = found().map(({ Id, Name, NetworkType, ActualNetworkType, SensorType, State }) => [
    Id,
    Name,
    NetworkType,
    ActualNetworkType,
    SensorType,
    State,
  ])
  expect(summary.sort()).toEqual([
    ['ant:11:12345', 'Power Meter 12345', 2, 1, 3, 4],
    ['ant:122:23456', 'Cadence 23456', 2, 1, 1, 4],
    ['c0:00:00:00:12:01', 'Strap 1201', 1, 5, 2, 4],
    ['c0:00:00:00:47:11', 'Trainer 4711', 1, 5, 6, 4],
  ])
  expect(found().find(({ Id }) => Id === trainer)).toMatchObject({ IsTrainerDevice: true, SupportedModes: [1, 2, 3], TiltSupported: true })

  for (const { Id } of found()) say('DeviceService.ConnectDevice', { DeviceId: Id })
  await expect.poll(() => last('HeartRateUpdated')?.HeartRateValue).toBeGreaterThan(60)
  const states = heard.filter(({ Type, Id }) => Type === 'Device_StateChanged' && Id === trainer)
  expect(states.map(({ State }) => State)).toEqual([0, 1])
  await expect.poll(() => last('DevicePowerChanged', powerMeter)?.PowerValue).toBe(156)
  expect(last('CadenceUpdated')).toMatchObject({ CadenceValue: 90 })

  say('DeviceService.SetUseCadenceOnly', { DeviceId: powerMeter, UseCadenceOnly: true })
  say('DeviceService.SetWheelCircumference', { DeviceId: trainer, WheelCircumference: 1048 })
  await expect.poll(() => last('SpeedUpdated', trainer)?.SpeedValue).toBe(18.7)
  const powers = heard.filter(({ Type, Id }) => Type === 'DevicePowerChanged' && Id === powerMeter).length
  say('DeviceService.DisconnectDevice', { DeviceId: trainer })
  await expect.poll(() => last('Device_StateChanged', trainer)?.State).toBe(4)
  await expect.poll(() => heard.filter(({ Type, Id }) => Type === 'CadenceUpdated' && Id === powerMeter).length).toBeGreaterThan(powers)
  expect(heard.filter(({ Type, Id }) => Type === 'DevicePowerChanged' && Id === powerMeter)).toHaveLength(powers)
})

test('the trainer holds targets, refuses commands, and rolls out for its calibration', async () => {
  const { heard, say, last } = await connect()
  say('DeviceService.ConnectDevice', { DeviceId: trainer })
  await expect.poll(() => last('DevicePowerChanged', trainer)?.PowerValue).toBe(150)
  const modes = [
    [{ Mode: 1, Power: 250 }, 250],
    [{ Mode: 2, Scale: 0.5 }, 280],
    [{ Mode: 3, Level: 9 }, 500],
  ] as const
  for (const [mode, power] of modes) {
    say('DeviceService.SetDeviceTrainerMode', { DeviceId: trainer, TrainerMode: mode })
    await expect.poll(() => last('DevicePowerChanged', trainer).PowerValue).toBe(power)
  }

  say('DeviceService.Calibrate', { DeviceId: trainer })
  await expect.poll(() => last('CalibrationController.IsCalibrationReady')?.Result).toBe(true)
  await expect.poll(() => last('SpeedUpdated', trainer).SpeedValue).toBeGreaterThan(30)
  simulation.tell('stop')
  await expect.poll(() => last('CalibrationController.SpindownCalibrationCompleted')).toMatchObject({ Id: trainer, Status: 0 })
  const { Time, Updated } = last('CalibrationController.SpindownCalibrationCompleted')
  expect([Time > 0 && Time < 18, Date.parse(Updated) > Date.now() - 60_000]).toEqual([true, true])
  expect(last('CalibrationController.IsCalibratingChanged')).toMatchObject({ Result: false })

  simulation.tell('refuse')
  say('DeviceService.Calibrate', { DeviceId: trainer })
  await expect.poll(() => last('CalibrationController.SpindownCalibrationFailure')).toBeDefined()
  say('DeviceService.SetDeviceTrainerMode', { DeviceId: trainer, TrainerMode: { Mode: 1, Power: 1 } })
  await expect.poll(() => last('Logging.WriteLine')?.message).toContain('refuses')
  expect(heard.filter(({ Type }) => Type === 'Device_Lost')).toEqual([])
})

test('devices, radios and the simulator go and come back', async () => {
  const { heard, last } = await connect()
  const lost = () => heard.filter(({ Type }) => Type === 'Device_Lost').map(({ Device }) => Device.Id)
  simulation.tell('off', 'trainer')
  await expect.poll(lost).toEqual([trainer])
  simulation.tell('off', 'stick')
  await expect.poll(() => lost().length).toBe(3)
  expect(last('Device_NetworkAvailability')).toMatchObject({ AntAvailable: false, BluetoothAvailable: true })
  await simulation.close()
  await expect.poll(() => lost().length).toBe(4)
  heard.length = 0
  simulation = await startSimulation(simulation.port)
  await expect.poll(() => heard.filter(({ Type }) => Type === 'Device_Discovered').length).toBe(4)
})
