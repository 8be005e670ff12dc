/*
 * Tests the device session from end to end: JSON lines go into `serveLines` through a stream in
 * memory, and the events that come out are compared with what the simulated devices should cause.
 * Each test has its own simulation and session, and the session is stopped before the simulation
 * is closed. Events arrive asynchronously, so the tests poll for the newest event of a type, and
 * use plain assertions for what must have arrived by then.
 */
import { mkdtempSync, readdirSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { PassThrough } from 'node:stream'
import { gunzipSync } from 'node:zlib'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { Rider } from '../devices/rider'
import { type RunningSimulation, startSimulation } from '../devices/server'
import { Simulation } from '../devices/simulation'
import { serveLines } from './lines'

const trainer = 'c0:00:00:00:47:11'
const strap = 'c0:00:00:00:12:01'
/**
 * The parts after "ant" are the device type and the device number, which the session reports as 11
 * and 12345.
 */
const powerMeter = 'ant:11:12345'
const fitnessMachine = '00001826-0000-1000-8000-00805f9b34fb'

let simulation: RunningSimulation
/**
 * Holds the session that `afterEach` stops, so a test that starts another one has to assign it
 * here.
 */
let program: ReturnType<typeof start>
beforeEach(async () => {
  // Time passes five times as fast for the simulated rider, so that the test is shorter.
  simulation = await startSimulation(0, new Simulation(undefined, new Rider(() => performance.now() * 5)))
  program = start()
})
afterEach(async () => {
  program.say('{"type":"stop"}')
  await program.ended
  await simulation.close()
})

/**
 * Starts a session that uses the current simulation, and returns the means to talk to it. The list
 * `heard` is never emptied, so a poll can also match an event from an earlier step. Each step
 * should therefore wait for something that wasn't true before.
 */
function start() {
  const input = new PassThrough()
  const output = new PassThrough()
  const ended = serveLines(input, output, new AbortController().signal, simulation.port)
  const heard: any[] = []
  createInterface({ input: output }).on('line', (line) => heard.push(JSON.parse(line)))
  const say = (...lines: string[]) => input.write(lines.map((line) => `${line}\n`).join(''))
  // Finds the newest event of a type, for one device if an id is given. It's undefined until such
  // an event has come.
  const last = (type: string, id?: string) => heard.findLast((event) => event.type === type && (!id || event.id === id))
  return { ended, heard, say, last, input }
}

test('Bluetooth devices are found by a search, and report their values once connected', async () => {
  const { heard, say, last } = program
  await expect.poll(() => last('state')).toEqual({ type: 'state', state: 'poweredOn' })
  // The trainer can't be connected yet, as no search has found it, which gives the origin
  // "unknown-device" below. The second line isn't JSON and must be skipped without ending the
  // session. The search then asks for a single service, which the strap offers.
  say(
    `{"type":"connect","deviceId":"${trainer}"}`,
    'no command',
    '{"type":"start-scan","serviceUuids":["0000180d-0000-1000-8000-00805f9b34fb"]}',
  )
  await expect.poll(() => last('snapshot', strap)).toMatchObject({ state: 'disconnected', sensorType: 'heartRate', heartRate: null })
  expect(last('discovered')).toEqual({ type: 'discovered', id: strap, name: 'Strap 1201', rssi: expect.any(Number) })
  expect(last('disconnected')).toEqual({ type: 'disconnected', id: trainer, origin: 'unknown-device' })

  // An empty list of services widens the search to all devices, so now the trainer is found too.
  say('{"type":"set-user-config","wheelCircumferenceMm":1048,"userWeightKg":73}', '{"type":"start-scan","serviceUuids":[]}')
  await expect.poll(() => last('discovered', trainer)).toBeDefined()
  say(`{"type":"connect","deviceId":"${trainer}"}`)
  await expect.poll(() => last('snapshot', trainer)).toMatchObject({ state: 'connected', power: 150, cadence: 90, isTrainer: true })
  // The state "connecting" may be over before a poll sees it, so this looks through everything
  // heard so far.
  expect(heard.some(({ id, state }) => id === trainer && state === 'connecting')).toBe(true)
  // This limit goes with the wheel of 1048 mm set above, which is about half of the 2.1 m that the
  // ANT+ test sends.
  expect(last('snapshot', trainer).speed).toBeLessThan(19)
  // Pairs of a piece of JSON, which is inserted after "mode", and the power that must follow. Each
  // power differs from the one before it (150, 250, 280, 500), so an old snapshot can't satisfy
  // the poll.
  const modes = [
    ['"erg","value":250', 250],
    ['"resistance","value":0.5', 280],
    ['"standard","value":9', 500],
  ] as const
  for (const [mode, power] of modes) {
    say(`{"type":"set-trainer-mode","deviceId":"${trainer}","mode":${mode}}`)
    await expect.poll(() => last('snapshot', trainer).power).toBe(power)
  }
  // This trainer carries out commands but doesn't answer, so the application only learns that the calibration was requested.
  simulation.tell('mute')
  say(`{"type":"request-calibration","deviceId":"${trainer}"}`)
  // The newest outcome is that of "set-trainer-mode" until this command completes, so the poll
  // compares the name.
  await expect.poll(() => last('command-outcome').command).toBe('request-calibration')
  expect(last('snapshot', trainer)).toMatchObject({ isCalibrating: true, isCalibrationReady: false })
  simulation.tell('obey')
  // Writes values to the trainer: first commands that it knows, then one to a Bluetooth characteristic that it doesn't have.
  const write = (characteristic: string, ...data: number[]) => {
    // Puts the short number into the service's UUID, so "2ad9" becomes
    // 00002ad9-0000-1000-8000-00805f9b34fb.
    const place = { serviceUuid: fitnessMachine, characteristicUuid: fitnessMachine.replace('1826', characteristic) }
    say(JSON.stringify({ type: 'write', deviceId: trainer, ...place, data, withoutResponse: false }))
  }
  write('2ad9', 0)
  // The power is sent with its low byte first: 200 + 0 × 256 = 200, which the next line waits for.
  write('2ad9', 5, 200, 0)
  await expect.poll(() => last('snapshot', trainer).power).toBe(200)
  write('2a37', 0)
  await expect
    .poll(() => last('error'))
    .toMatchObject({ command: 'write', deviceId: trainer, message: expect.stringContaining('no characteristic') })

  simulation.tell('off', 'trainer')
  // The trainer already has a "disconnected" event from the first step, so it's the origin that
  // shows the new one.
  await expect.poll(() => last('disconnected', trainer)?.origin).toBe('out-of-range')
  simulation.tell('off', 'bluetooth')
  await expect.poll(() => last('state').state).toBe('poweredOff')
})

test('ANT+ commands get one reply each, and a device that is found again has a higher generation', async () => {
  // `say` and `last` are replaced when the second session starts, while `heard` goes on referring
  // to the first.
  let { heard, say, last } = program
  say('{"type":"ant-start-search","requestId":1}')
  await expect.poll(() => last('ant-reply')).toEqual({ type: 'ant-reply', requestId: 1, error: expect.stringContaining('started') })
  await expect.poll(() => last('state')).toBeDefined()
  // The power meter hasn't been found, so it isn't told these settings, yet the reply must report
  // success. The wheel circumference is set all the same, to 2.1 × 1000 = 2100.
  say(`{"type":"ant-set-user-config","requestId":0,"id":"${powerMeter}","wheelCircumferenceMeters":2.1,"riderWeightKg":null}`)
  say('{"type":"ant-start","requestId":2}', '{"type":"ant-start-search","requestId":3}')
  await expect.poll(() => last('ant-state')).toEqual({ type: 'ant-state', state: 'searching', isAvailable: true })
  await expect
    .poll(() => last('ant-discovered', powerMeter))
    .toMatchObject({ deviceType: 11, deviceNumber: 12345, sensorType: 'power', state: 'disconnected', isLost: false, power: null })

  say(`{"type":"ant-connect","requestId":4,"id":"${powerMeter}"}`)
  await expect.poll(() => last('ant-snapshot', powerMeter)).toMatchObject({ state: 'connected', power: 156 })
  say(`{"type":"ant-request-zero-calibration","requestId":5,"id":"${powerMeter}"}`)
  await expect
    .poll(() => last('ant-snapshot', powerMeter))
    .toMatchObject({ isCalibrating: false, zeroCalibrationResult: { successful: true, data: { offset: 512, autoZeroStatus: 255 } } })
  // A power meter can't be steered, so this command must fail. Its result is sent after its reply,
  // so once the result is here, the list of replies below is complete.
  say(`{"type":"ant-set-trainer-mode","requestId":6,"id":"${powerMeter}","mode":"erg","value":1}`)
  await expect.poll(() => last('ant-command-result')).toMatchObject({ id: powerMeter, success: false })
  const replies = heard.filter(({ type }) => type === 'ant-reply').map(({ requestId, error }) => [requestId, error === null])
  expect(replies).toEqual([
    [1, false],
    [0, true],
    [2, true],
    [3, true],
    [4, true],
    [5, true],
    [6, false],
  ])

  const { generation } = last('ant-snapshot', powerMeter)
  // Forgetting deletes the record with its generation. As the search is still on, the next event
  // of the power meter makes a new record with a higher number.
  say(`{"type":"ant-forget","requestId":7,"id":"${powerMeter}"}`)
  await expect.poll(() => last('ant-discovered', powerMeter).generation).toBeGreaterThan(generation)
  const newest = last('ant-discovered', powerMeter).generation
  simulation.tell('off', 'stick')
  // A lost device keeps its generation in this snapshot; only a new record gets another.
  await expect.poll(() => last('ant-snapshot', powerMeter)).toMatchObject({ isLost: true, state: 'disconnected', generation: newest })
  expect(last('ant-state')).toEqual({ type: 'ant-state', state: 'unavailable', isAvailable: false })

  simulation.tell('on', 'stick')
  // Ends the input without "stop", as happens when the application itself ends.
  program.input.end()
  await program.ended
  program = start()
  ;({ say, last } = program)
  say('{"type":"ant-start","requestId":0}', '{"type":"ant-start-search","requestId":0}')
  // The new session counts from the current time in milliseconds, while the old one rose by just
  // one for each device it found, so the numbers go on rising.
  await expect.poll(() => last('ant-discovered', powerMeter)?.generation).toBeGreaterThan(newest)
})

test('each arming begins a new recording and closes the previous one', async () => {
  // The inner folder doesn't exist yet, so the recording has to create it.
  const dir = join(mkdtempSync(join(tmpdir(), 'tapes-')), 'ble-tapes')
  const { say, last, ended } = program
  const arm = (generation: number) => say(JSON.stringify({ type: 'capture-arm', dir, sessionId: 'abc', generation, appVersion: '1.2' }))
  const read = (name: string) => JSON.parse(readFileSync(join(dir, name), 'utf8'))
  arm(1)
  say('{"type":"start-scan","serviceUuids":[]}')
  // Waits for the trainer before arming again, so that the first recording contains its events,
  // which the last line checks.
  await expect.poll(() => last('snapshot', trainer)).toBeDefined()
  expect(read('capture-abc-0001.json')).toMatchObject({ stopped_unix_ms: null, stop_reason: null })
  arm(2)
  // The old recording is completed in the background after the new one has begun. Reading its
  // description meanwhile is possible, as the file is replaced by renaming and so is never half
  // written.
  await expect.poll(() => read('capture-abc-0001.json').stop_reason).toBe('re-arm')
  say('{"type":"stop"}')
  await ended
  // The list must match exactly, so a temporary file left behind would fail the test.
  expect(readdirSync(dir)).toEqual([1, 2].flatMap((n) => [`capture-abc-000${n}.json`, `capture-abc-000${n}.ndjson.gz`]))
  const { v, session_id, generation, started_unix_ms, stopped_unix_ms, stop_reason } = read('capture-abc-0002.json')
  expect([v, session_id, generation, stop_reason, stopped_unix_ms >= started_unix_ms]).toEqual([1, 'abc', 2, 'stop', true])
  const records = gunzipSync(readFileSync(join(dir, 'capture-abc-0001.ndjson.gz')))
    .toString()
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line))
  expect(records[0]).toMatchObject({ kind: 'armed', appVersion: '1.2' })
  expect(records.some(({ event }) => event?.id === trainer)).toBe(true)
})
