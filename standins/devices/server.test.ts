/*
 * Tests the simulation from end to end: a client talks to a real server over a local connection.
 * Each test gets a new simulation and client, so devices switched off or a stopped rider don't
 * carry over to the next test. Some tests also change the simulation directly, without the client.
 */
import { once } from 'node:events'
import { connect } from 'node:net'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { type Command, type DeviceState, Simulator } from './link'
import { type RunningSimulation, startSimulation } from './server'

let simulation: RunningSimulation
let simulator: Simulator
beforeEach(async () => {
  simulation = await startSimulation()
  simulator = new Simulator(simulation.port)
  await once(simulator, 'up')
})
afterEach(async () => {
  simulator.close()
  await simulation.close()
})

test('programs that deal in watts see what the devices measure, and control the trainer', async () => {
  let states: DeviceState[] = []
  const commands: Command[] = []
  simulator.on('devices', (devices) => (states = devices))
  simulator.on('command', (command) => commands.push(command))
  // The listeners are added first because the server sends the current states as soon as it gets
  // this call.
  await simulator.call('hear', ['devices', 'command'])
  expect(states.map(({ name, road, kind }) => [name, road, kind])).toEqual([
    ['trainer', 'bluetooth', 'trainer'],
    ['strap', 'bluetooth', 'heartRate'],
    ['power-meter', 'ant', 'power'],
    ['cadence-sensor', 'ant', 'cadence'],
  ])
  const [trainer, strap] = states as [DeviceState, DeviceState]
  const started = Date.now()
  await simulator.call('steer', trainer.id, { watts: 250 })
  // The command's event is written to the connection before the answer to the call, so it's
  // already here. The precision of -4 allows a difference of 5 s.
  expect(commands).toEqual([{ time: expect.closeTo(started, -4), device: 'trainer', text: '250 W' }])
  // States come once a second and the rider takes 1.5 s to reach the target, so this has to wait.
  await expect.poll(() => states.map(({ power }) => power)).toEqual([250, undefined, 260, undefined])
  expect(states[3]).toMatchObject({ cadence: 90, battery: 0.75 })

  // The strap is switched on, so the call fails because of its kind, not because it can't be
  // found.
  await expect(simulator.call('steer', strap.id, { watts: 1 })).rejects.toThrow('no trainer')
  simulation.tell('refuse')
  await expect(simulator.call('steer', trainer.id, { watts: 100 })).rejects.toThrow('refuses')
  simulation.tell('stop')
  await expect.poll(() => states[0]).toMatchObject({ power: 0, cadence: 0 })
})

test('commands switch devices on and off, and list the devices', async () => {
  const names = (await simulator.call('tell', ['off', 'trainer', 'stick'])).split('\n')
  const on = ['bluetooth is on', 'strap is on', 'power-meter is on', 'cadence-sensor is on']
  expect(names.filter((name) => name.endsWith('on'))).toEqual(on)
  expect(names).toEqual(expect.arrayContaining(['stick is off', 'trainer is off', 'bluetooth-power-meter is off']))
  expect(await simulator.call('tell', ['on', 'trainer'])).toContain('trainer is on')
  await expect(simulator.call('tell', ['off', 'treadmill'])).rejects.toThrow('Names are bluetooth, stick, trainer, strap')
  await expect(simulator.call('tell', ['jump'])).rejects.toThrow('stop, pedal')
})

test('a connection with another protocol is closed without disturbing the others, and so is a broken one', async () => {
  const page = connect(simulation.port, '127.0.0.1')
  // The first line isn't JSON, which ends the connection. The last line is a proper call and must
  // not be carried out any more, which the end of this test checks: the trainer is still on.
  page.write('POST / HTTP/1.1\r\n\r\n{"id":1,"call":"tell","args":[["off","trainer"]]}\n')
  await once(page, 'close')

  const killed = connect(simulation.port, '127.0.0.1')
  killed.write('{"id":1,"call":"hear","args":[["page"]]}\n')
  // The first data shows that the server has handled the call, so the reset hits a connection that
  // is already listening for pages.
  await once(killed, 'data')
  killed.resetAndDestroy()
  await once(killed, 'close')
  expect(await simulator.call('tell', ['on'])).toContain('trainer is on')
})

test('a client that connects early waits for the devices', async () => {
  await simulation.close()
  const early = new Simulator(simulation.port)
  await once(early, 'down')
  // The same port is needed, as both clients were created with it. The variable is replaced so
  // that the step after each test closes the new simulation.
  simulation = await startSimulation(simulation.port)
  await Promise.all([once(early, 'up'), once(simulator, 'up')])
  early.close()
})
