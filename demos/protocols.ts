// Tests the application's device code with each simulated device, several at once: `npm run demo:protocols`. Each device has to report what
// its rider does, hold a target of 200 W, and complete its calibration, as far as it supports these.
import { setTimeout as wait } from 'node:timers/promises'
import type { CompositeDevice } from '../src/devices/model/composite-device'
import { DeviceLayer } from '../src/devices/transports/layer'
import { TrainerMode } from '../src/enums/devices'
import type { AntDevice } from '../standins/devices/ant-device'
import type { BluetoothDevice } from '../standins/devices/bluetooth-device'
import type { Readings } from '../standins/devices/link'
import { laterMakers, makers } from '../standins/devices/makers/all'
import { Rider } from '../standins/devices/rider'
import { startSimulation } from '../standins/devices/server'
import { Simulation } from '../standins/devices/simulation'
import { advertise } from '../standins/network-trainer/advertising'
import { startNetworkTrainer } from '../standins/network-trainer/trainer'
import { startDeviceLayer } from './shared/device-layer'
import { reachSimulatedDevices } from './shared/radios'

type Figure = keyof Readings
type Ability = Figure | 'target' | 'calibration'

/** What single devices can't do, although other devices of their kind can. */
const lacks: Record<string, readonly Ability[]> = {
  // For unknown manufacturers, the application doesn't assume that a trainer measures cadence.
  'unknown-ant-trainer': ['cadence'],
  // This trainer has no motor, so it can't hold a target.
  inride: ['target'],
  // The protocols of these makers have no command for a calibration.
  emotion: ['calibration'],
  elite: ['calibration'],
  'elite-kura': ['calibration'],
  wattbike: ['calibration'],
}

/**
 * Allowed difference between the readings that the application shows and what the simulated rider does: shown readings are up to a second
 * old, and rounded.
 */
const tolerance: Required<Readings> = { power: 3, cadence: 2, speed: 0.7, heartRate: 2, battery: 0.01 }

/** Network port on which applications expect the trainer. */
const networkTrainerPort = 36_866
/** Milliseconds to wait for anything that a device should do. Some devices report their battery level only once in 50 s. */
const patience = 60_000
/** Milliseconds in which a device has to reach a target power. */
const powerWithin = 5000
/** Speed in km/h that is enough for the calibration of any trainer, which measures how long the wheel rolls on without pedalling. */
const fast = 36.5

interface Trial {
  readonly name: string
  readonly road: 'bluetooth' | 'ant' | 'network'
  readonly kind: string
  readonly rider: Rider
  isIt(found: CompositeDevice): boolean
  readings(): Readings
}

const trials: Trial[] = []

/** Gives each simulated device a rider of its own, so that no device can show what another one has measured or done. */
const riddenAlone = (Kind: (typeof makers)[number]) =>
  new Proxy(Kind, {
    construct(Kind, [world]) {
      const rider = new Rider()
      rider.load = { watts: 100 + 3 * trials.length }
      const device = new Kind({ ...world, rider })
      const { name, road, kind } = device
      const isIt = (found: CompositeDevice) => isSame(device, found)
      trials.push({ name, road, kind, rider, isIt, readings: () => device.readings(rider.ride()) })
      return device
    },
  })

const isSame = (device: BluetoothDevice | AntDevice, { ant, ble }: CompositeDevice) =>
  device.road === 'ant' ? ant?.deviceNumber === device.channel.deviceNumber : ble?.advertisingName === device.localName

const networkRider = new Rider()
const simulation = await startSimulation(0, new Simulation([], networkRider, [...makers, ...laterMakers].map(riddenAlone)))
const networkTrainer = await startNetworkTrainer({ port: networkTrainerPort, simulatorPort: simulation.port, report() {} })
const advertising = advertise('Wahoo KICKR 5A3F', networkTrainer.port)
trials.push({
  name: 'network-trainer',
  road: 'network',
  kind: 'trainer',
  rider: networkRider,
  isIt: ({ name }) => name.includes('KICKR 5A3F'),
  readings() {
    const { power, cadence, speed } = networkRider.ride()
    return { power, cadence, speed }
  },
})

reachSimulatedDevices(simulation.port)
const layer = startDeviceLayer(DeviceLayer.V2)
layer.search()

// The ANT stick can receive seven devices at a time. The sensors at the end of the list take longest, so they begin.
const queues = [
  ...Array(6).fill(trials.filter(({ road }) => road === 'ant').reverse()),
  ...Array(5).fill(trials.filter(({ road }) => road !== 'ant').reverse()),
]
const start = performance.now()
let failures = 0
await Promise.all(
  queues.map(async (queue: Trial[]) => {
    for (let trial = queue.shift(); trial; trial = queue.shift()) await report(trial)
  }),
)
const seconds = Math.round((performance.now() - start) / 1000)
console.log(failures ? `${failures} of ${trials.length} devices have failed` : `All devices have passed in ${seconds} s`)
await layer.stop()
await Promise.all([advertising.close(), networkTrainer.close(), simulation.close()])
process.exit(failures ? 1 : 0)

async function report(trial: Trial) {
  const { name, road } = trial
  const print = (text: string) => console.log(`${name.padEnd(24)}${text}`)
  if (road !== 'network') simulation.tell('on', name)
  try {
    const device = await connect(trial)
    // Disconnects the device also after a failure, as the next one needs its channel of the ANT stick.
    const done = await tryOut(device, trial).finally(() => (device.ble ?? device.ant)!.disconnect())
    print(`passed: ${done.join(', ')}`)
  } catch (error) {
    failures++
    print(`FAILED: ${(error as Error).message}`)
  }
  if (road !== 'network') simulation.tell('off', name)
}

/** Tries everything that a device can do. Returns the names of the tests that it has passed. */
async function tryOut(device: CompositeDevice, trial: Trial): Promise<string[]> {
  const can = (ability: Ability) => !lacks[trial.name]?.includes(ability)
  const done: string[] = []
  // Power meters are calibrated before their readings are tested, as some of them report no power before that.
  if (trial.kind === 'power' && can('calibration')) done.push(await calibrate(device, trial))
  done.push(...(await showFigures(device, trial, can)))
  if (trial.kind === 'trainer' && can('target')) done.push(await hold(device, trial))
  if (trial.kind === 'trainer' && can('calibration')) done.push(await calibrate(device, trial))
  return done
}

async function connect({ isIt }: Trial): Promise<CompositeDevice> {
  const device = await until('it was not found', () => layer.service.discoveredDevices.find(isIt))
  await device.connect()
  await until('it was not connected', () => device.isConnected)
  return device
}

async function showFigures(device: CompositeDevice, { readings }: Trial, can: (ability: Ability) => boolean) {
  const figures = (Object.keys(tolerance) as Figure[]).filter((figure) => can(figure) && readings()[figure] !== undefined)
  const shown = (figure: Figure) => (figure === 'battery' ? device.batteryLevel : device[figure])
  const isRight = (figure: Figure) => Math.abs((shown(figure) ?? Number.NaN) - readings()[figure]!) <= tolerance[figure]
  const compare = () => figures.map((figure) => `${figure} ${shown(figure)} for ${readings()[figure]}`).join(', ')
  await until(
    () => `it shows ${compare()}`,
    () => figures.every(isRight),
  )
  return figures
}

async function calibrate(device: CompositeDevice, { road, rider }: Trial) {
  // The application knows whether an ANT+ device can be calibrated only after the device has sent certain data, which takes a while.
  await until("it can't be calibrated", () => device.supportsZeroCalibration || device.supportsSpindownCalibration)
  await device.requestCalibration()
  if (road === 'network') {
    // The calibration of this trainer begins only when its rider stops pedalling.
    await until('it was not ready to roll out', () => device.isCalibrationReady && rider.ride().speed > fast)
    await wait(1000)
    rider.isPedalling = false
  }
  await until('its calibration did not end', () => !device.isCalibrating)
  rider.isPedalling = true
  const result = device.spindownCalibrationResult ?? device.zeroCalibrationResult
  if (!result?.successful) throw new Error(`its calibration ended with ${JSON.stringify(result)}`)
  return 'calibration'
}

async function hold(device: CompositeDevice, { rider }: Trial) {
  if (!device.supportedTrainerModes.includes(TrainerMode.Erg)) throw new Error('it holds no power')
  await device.setTrainerMode({ mode: TrainerMode.Erg, targetWatts: 200 })
  const isThere = (watts?: number | null) => Math.abs((watts ?? 0) - 200) <= tolerance.power
  await until(
    () => `at 200 W it shows ${device.power} W, and its rider has ${Math.round(rider.ride().power)} W`,
    () => isThere(device.power) && isThere(rider.ride().power),
    powerWithin,
  )
  return '200 W'
}

/** Waits until the function `look` returns a value. Throws an error with this reason if that takes too long. */
async function until<T>(reason: string | (() => string), look: () => T, within = patience): Promise<Exclude<T, false | undefined>> {
  for (const end = performance.now() + within; performance.now() < end; await wait(50)) {
    const seen = look()
    if (seen) return seen as Exclude<T, false | undefined>
  }
  throw new Error(typeof reason === 'string' ? reason : reason())
}
