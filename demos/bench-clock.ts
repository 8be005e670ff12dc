// Checks that a ride's clock plays each second in time and with a fresh sensor reading while the main window is visible, covered and
// minimised. Also blocks the page for 3 s in each of these states. Each state lasts a minute, or as many seconds as the first argument
// says.
import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { programPath } from '../src/platform/programs'
import { BluetoothDevice } from '../standins/devices/bluetooth-device'
import { startSimulation } from '../standins/devices/server'
import { Simulation } from '../standins/devices/simulation'
import { startWebService } from '../standins/web-service/server'
import display from '../tests/display'
import { otherProgram } from '../tests/other-program'
import { goFirst, inPage, logIn, openTools, spawnApplication, whenAtHome } from './shared/application'

const SECONDS = Number(process.argv[2] ?? 60)
const BLOCKED = 3
/** Times in milliseconds: the longest allowed delay of a second of the ride, and the interval between the sensor's readings. */
const LATE = 250
const SAID_EVERY = 100
/**
 * Maximum age in milliseconds of the reading that a second of the ride gets. A reading needs some time through the application, and the
 * next one may arrive just after that second was played.
 */
const OLD = SAID_EVERY + 250

const sensors: Sensor[] = []

/**
 * A simulated heart rate sensor whose readings can be told apart: each is 1 bpm higher than the previous one, up to 229 bpm, and then they
 * begin anew.
 */
class Sensor extends BluetoothDevice {
  readonly number = sensors.push(this)
  readonly id = 'c00000001001'
  readonly name = 'counter'
  readonly kind = 'heartRate'
  readonly localName = 'Counter'
  readonly advertised = ['180d']
  readonly services = { '180d': { '2a37': { properties: ['notify' as const] } } }
  /** Times at which the sensor's readings were sent, in the order of the readings. */
  readonly times: number[] = []

  speak() {
    const count = this.times.push(Date.now()) - 1
    this.notify('180d', '2a37', Buffer.from([0, 30 + (count % 200)]))
  }

  /** Finds the latest reading with this heart rate that the sensor sent before this time. Returns its index. */
  saidBefore(time: number, heartRate: number) {
    return this.times.findLastIndex((said, count) => said <= time && 30 + (count % 200) === heartRate)
  }

  readings() {
    return {}
  }
}

interface Played {
  tick: number
  /** Time at which this second was due by the ride's clock. */
  time: number
  at: number
  heartRate: number
}

/** Global object of the main window's page from which its services can be got by name, such as the one for the member's profile. */
declare const services: { get(name: symbol): any }

/** This function runs in the main window's page, like all functions that are passed to `evaluate`. */
async function begin(name: string) {
  const model = services.get(Symbol.for('DeviceDiscoveryModel'))
  const readings = services.get(Symbol.for('RideSensorData'))
  const found = () => model.discoveredDevices.find((device: any) => device.name.includes(name))
  while (!found()) await new Promise((resolve) => setTimeout(resolve, 100))
  void services.get(Symbol.for('DeviceConnector')).userWantsDeviceConnected(found())
  while (!readings.heartRate) await new Promise((resolve) => setTimeout(resolve, 100))
  const clock = services.get(Symbol.for('PlayerClockFactory')).create(() => {}, 0)
  const played: Played[] = []
  clock.onTick((tick: number) =>
    played.push({ tick, time: clock.lastTickTimestamp.getTime(), at: Date.now(), heartRate: readings.heartRate }),
  )
  clock.start()
  Object.assign(globalThis, { played: () => played })
}

type Tools = Awaited<ReturnType<typeof openTools>>

const evaluate = async (page: Tools, expression: string) =>
  (await page.call('Runtime.evaluate', { expression, returnByValue: true, awaitPromise: true })).result.value

/** Prints how late the seconds of a ride were and how old their readings. Returns whether all of that is within the limits. */
function judge(sensor: Sensor, name: string, played: readonly Played[], blocked: readonly [from: number, to: number]): boolean {
  const isBlocked = ({ time }: Played) => time > blocked[0] - 1000 && time < blocked[1]
  const late = played.filter((one) => !isBlocked(one)).map(({ at, time }) => at - time)
  const inTime = late.filter((time) => time <= LATE).length / late.length
  // A second of the ride may be played a little late, so it may also have readings that were sent after its time.
  const said = played.map(({ time, heartRate }) => sensor.saidBefore(time + LATE, heartRate))
  const ages = played.map(({ time }, at) => time - sensor.times[said[at]!]!)
  const fresh = ages.filter((age) => age <= OLD).length / ages.length
  const readings = new Set(said).size
  const gaps = played.filter(({ tick }, at) => at > 0 && tick !== played[at - 1]!.tick + 1).length
  console.log(
    `${name}: ${played.length} seconds, ${gaps} missing or twice; ${Math.round(inTime * 100)} % within ${LATE} ms, at most ${Math.max(...late)} ms late; ` +
      `${readings} readings of their own, at most ${Math.max(...ages)} ms old, ${played.filter(isBlocked).length} played after a blocked page`,
  )
  return played.length >= SECONDS - 2 && gaps === 0 && readings === played.length && inTime >= 0.95 && fresh >= 0.95
}

const folder = mkdtempSync(join(tmpdir(), 'glimmerfenn-bench-'))
const profile = join(folder, 'desktop-Development-user', 'browser')
goFirst()
const endDisplay = process.env.DISPLAY ? undefined : await display()
const service = await startWebService()
const simulation = await startSimulation(0, new Simulation([Sensor]))
const sensor = sensors[0]!
let application: ChildProcess | undefined
try {
  mkdirSync(join(folder, 'desktop-Development'))
  writeFileSync(join(folder, 'desktop-Development', 'endpoint.txt'), service.url)
  const radio = pathToFileURL(programPath('standin-radio')).href
  application = spawnApplication(folder, { env: { GF_DEVICES: 'V2', GF_RADIO: radio, GF_SIMULATOR: `${simulation.port}` } })
  await inPage(profile, '?login', logIn)
  await inPage(profile, '?main', whenAtHome)
  const page = await openTools(profile, '?main')
  const speaking = setInterval(() => sensor.speak(), SAID_EVERY)
  await evaluate(page, `(${begin})('${sensor.localName}')`)
  const { windowId } = await page.call('Browser.getWindowForTarget', {})

  const states: [string, () => Promise<unknown>][] = [
    ['shown', async () => {}],
    ['covered', async () => (await otherProgram()).open(1600, 1000)],
    ['minimised', () => page.call('Browser.setWindowBounds', { windowId, bounds: { windowState: 'minimized' } })],
  ]
  for (const [name, change] of states) {
    await change()
    // The window manager needs some time to cover, minimise or show the window.
    await inPage(profile, '?main', `document.visibilityState === '${name === 'minimised' ? 'hidden' : 'visible'}'`)
    const before = (await evaluate(page, 'played().length')) as number
    await wait((SECONDS * 1000) / 2)
    const from = Date.now()
    await evaluate(page, `for (const end = Date.now() + ${BLOCKED * 1000}; Date.now() < end; );`)
    const blocked = [from, Date.now()] as const
    await wait((SECONDS * 1000) / 2 - BLOCKED * 1000)
    const played = (await evaluate(page, `played().slice(${before})`)) as Played[]
    if (!judge(sensor, name, played, blocked)) process.exitCode = 1
  }
  clearInterval(speaking)
  page.close()
} catch (error) {
  console.error(error)
  process.exitCode = 1
}
if (application?.exitCode === null) {
  application.kill()
  await once(application, 'exit')
}
await Promise.all([service.close(), simulation.close()])
rmSync(folder, { recursive: true, maxRetries: 10 })
await endDisplay?.()
process.exit()
