// Measures how much longer a sensor's Bluetooth notification takes to the main window, where its bytes are decoded, than a bare text
// through the same processes. Meanwhile 90 other sensors advertise ten times a second.
import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { type AddressInfo, createServer, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { programPath } from '../src/platform/programs'
import { BluetoothDevice, type Characteristic } from '../standins/devices/bluetooth-device'
import { startSimulation } from '../standins/devices/server'
import { Simulation } from '../standins/devices/simulation'
import { startWebService } from '../standins/web-service/server'
import display from '../tests/display'
import { goFirst, inPage, logIn, openTools, press, spawnApplication, whenAtHome, whenShown } from './shared/application'
import { usualMean } from './shared/usual-mean'

const MOST = 3
/**
 * Has to fit into the two bytes that `say` sends, and 95 % of it has to be a whole number, as
 * `measure` uses that as an index.
 */
const ROUNDS = 500
const SENSORS = 90

/**
 * Full form of the short `2a37` by which the simulated sensors name the same characteristic.
 */
const heartRate = '00002a37-0000-1000-8000-00805f9b34fb'
const measurement: Characteristic = { properties: ['notify'] }

const sensors: Sensor[] = []

/** A simulated sensor that sends a notification only when the benchmark asks for one. */
class Sensor extends BluetoothDevice {
  /**
   * `push` returns the new length, so numbers start at 1. This field has to stay first, because
   * the ones below are initialised in order and read it.
   */
  readonly #number = sensors.push(this)
  /**
   * The sum is written in decimal: sensor 1 gets 4097 and sensor 91 gets 4187, so each id has 12
   * characters.
   */
  readonly id = `c0000000${0x1000 + this.#number}`
  readonly name = `sensor-${this.#number}`
  readonly kind = 'heartRate'
  readonly localName = `Sensor ${this.#number}`
  readonly advertised = ['180d']
  readonly services = { '180d': { '2a37': measurement } }
  override readonly advertisingInterval = 100

  say(value: number) {
    // Sends the low byte first: 300 becomes 44 and 1, and `keepTimes` gets 44 + 256 × 1 = 300
    // back.
    this.notify('180d', '2a37', Buffer.from([value & 0xff, value >> 8]))
  }

  readings() {
    return {}
  }
}

/**
 * Runs in the main window's page: finds the sensor with this name among the page's objects, connects it, and records when its notifications
 * arrive.
 */
async function keepTimes(objects: any[], name: string, characteristic: string) {
  // Looks for the method on the object's direct prototype, which finds the instances but not the
  // prototype that holds the method.
  const isDevice = (object: any) => Object.hasOwn(Object.getPrototypeOf(object) ?? {}, 'connectAndObserve')
  const devices = objects.filter(isDevice)
  const device = devices.find(({ advertisingName }) => advertisingName === name)
  await device.connectAndObserve()
  // The characteristic may not be known yet when connecting ends, so this asks again every 20 ms.
  while (!device.getCharacteristic(characteristic)) await new Promise((resolve) => setTimeout(resolve, 20))
  const value = device.getCharacteristic(characteristic)
  const arrivals: { notifications: number[]; bare: number[] } = { notifications: [], bare: [] }
  const take = value.onNewValue
  // Wraps the page's own handler and notes the time after it has returned, so the measured time
  // includes its work. The round in the bytes is the index, so a lost notification leaves a gap
  // and doesn't shift the later ones.
  value.onNewValue = (bytes: Uint8Array) => {
    take.call(value, bytes)
    arrivals.notifications[bytes[0]! + 256 * bytes[1]!] = Date.now()
  }
  const { machine } = globalThis as any
  machine.on('bare', (text: string) => (arrivals.bare[Number(text)] = Date.now()))
  // Adds up the counters of all devices found at the start. Only the difference between two calls
  // is of use, as the counters already run before the measurement.
  const advertisements = () => devices.reduce((sum, { advertisingDataCount }) => sum + (advertisingDataCount ?? 0), 0)
  Object.assign(globalThis, { arrived: () => ({ ...arrivals, advertisements: advertisements() }) })
}

function startApplication(ports: { sensors: number; bare: number }) {
  const hook = pathToFileURL(programPath('demo-bare-texts')).href
  const radio = pathToFileURL(programPath('standin-radio')).href
  const env = { GF_DEVICES: 'V2', GF_RADIO: radio, GF_SIMULATOR: `${ports.sensors}`, GF_BARE_TEXTS: `${ports.bare}` }
  return spawnApplication(folder, { env, nodeOptions: [`--import=${hook}`] })
}

/** Connects a sensor in the main window's page. Returns a function that reads the times at which its notifications arrived. */
async function watch({ localName }: Sensor) {
  await inPage(profile, '?main', whenShown(localName))
  const page = await openTools(profile, '?main')
  const { result: all } = await page.call('Runtime.evaluate', { expression: 'Object.prototype' })
  const { objects } = await page.call('Runtime.queryObjects', { prototypeObjectId: all.objectId })
  // The function goes to the page as source text, so it can use only its arguments and the page's
  // globals. `this` is the array of objects that the query found.
  const functionDeclaration = `function (...args) { return (${keepTimes})(this, ...args) }`
  const values = [localName, heartRate].map((value) => ({ value }))
  const kept = await page.call('Runtime.callFunctionOn', {
    objectId: objects.objectId,
    functionDeclaration,
    arguments: values,
    awaitPromise: true,
  })
  // An error in the page comes back as part of the answer and doesn't reject the call, so it's
  // thrown here.
  if (kept.exceptionDetails) throw new Error(kept.exceptionDetails.exception.description)
  return async () => (await page.call('Runtime.evaluate', { expression: 'arrived()', returnByValue: true })).result.value
}

const folder = mkdtempSync(join(tmpdir(), 'glimmerfenn-bench-'))
const profile = join(folder, 'desktop-Development-user', 'browser')
goFirst()
const endDisplay = process.env.DISPLAY ? undefined : await display()
const service = await startWebService()
/**
 * One sensor more than `SENSORS`: the last one is measured while the others only advertise.
 */
const simulation = await startSimulation(0, new Simulation(Array(SENSORS + 1).fill(Sensor)))
const bare = createServer().listen(0, '127.0.0.1')
let application: ChildProcess | undefined
try {
  mkdirSync(join(folder, 'desktop-Development'))
  writeFileSync(join(folder, 'desktop-Development', 'endpoint.txt'), service.url)
  await once(bare, 'listening')
  // Starts to listen before the application is launched, because the Bluetooth child process may
  // connect long before the socket is needed below.
  const connected = once(bare, 'connection')
  application = startApplication({ sensors: simulation.port, bare: (bare.address() as AddressInfo).port })
  await inPage(profile, '?login', logIn)
  await inPage(profile, '?main', whenAtHome)
  await inPage(profile, '?main', press('Devices'))
  const [socket] = (await connected) as [Socket]
  // Sends each short line at once. Otherwise the system could hold it back to join it with later
  // ones, and the bare time would be too long.
  socket.setNoDelay()
  const sensor = sensors.at(-1)!
  const arrivals = await watch(sensor)
  const before = await arrivals()
  const start = Date.now()

  const sent: { notifications: number[]; bare: number[] } = { notifications: [], bare: [] }
  for (let round = 0; round < ROUNDS; round++) {
    await wait(20)
    // Both ends use `Date.now()`, as the processes share this clock, while `performance.now()`
    // starts at a different moment in each. It counts whole milliseconds, so only the mean over
    // many rounds shows fractions.
    sent.notifications.push(Date.now())
    sensor.say(round)
    await wait(20)
    sent.bare.push(Date.now())
    socket.write(`${round}\n`)
  }
  // Gives the last messages time to arrive, as `measure` fails if a single one is missing.
  await wait(1000)
  const arrived = await arrivals()
  // Scales the increase to a second: 18,900 advertisements in 21,000 ms are 900 a second.
  const advertisements = ((arrived.advertisements - before.advertisements) / (Date.now() - start)) * 1000
  const measure = (of: 'notifications' | 'bare') => {
    const lost = sent[of].filter((_, round) => !arrived[of][round]).length
    if (lost > 0) throw new Error(`${lost} ${of} never arrived`)
    const times = sent[of].map((time, round) => arrived[of][round] - time).sort((a, b) => a - b)
    // With 500 sorted times this is index 475, so at least 95 % of the messages took no longer.
    return { mean: usualMean(times), most: times[ROUNDS * 0.95]! }
  }
  const notification = measure('notifications')
  const text = measure('bare')
  console.log(`The main window hears ${Math.round(advertisements)} advertisements a second`)
  console.log(`A notification takes ${notification.mean.toFixed(2)} ms (95 % within ${notification.most} ms)`)
  console.log(`A bare text takes ${text.mean.toFixed(2)} ms (95 % within ${text.most} ms)`)
  const ratio = notification.mean / text.mean
  console.log(`notification / bare = ${ratio.toFixed(2)} (at most ${MOST})`)
  if (ratio > MOST) process.exitCode = 1
} catch (error) {
  // Errors are only noted here, so that the application, the servers and the folder below are
  // still cleared away.
  console.error(error)
  process.exitCode = 1
}
// The application has to end before its folder is removed, as it may still write there.
if (application?.exitCode === null) {
  application.kill()
  await once(application, 'exit')
}
await Promise.all([service.close(), simulation.close()])
rmSync(folder, { recursive: true, maxRetries: 10 })
await endDisplay?.()
// Ends the process even though connections such as the server for bare texts are still open. The
// exit code set above is kept.
process.exit()
