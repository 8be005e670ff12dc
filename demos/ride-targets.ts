// Sets a new power target for the trainer each second for ten minutes, and counts how many reach it within that second. npm run
// ride:targets -- 2 does that for two minutes. The trainer understands two protocols and refuses commands in one of them. Its connection is
// lost twice: once by itself, and once because the Bluetooth adapter is switched off.
import { once } from 'node:events'
import { setTimeout as wait } from 'node:timers/promises'
import { deviceEnvironment } from '../standins/device-environment'
import { type Command, Simulator } from '../standins/devices/link'
import { SharedKickr } from '../standins/devices/makers/shared-kickr'
import { startSimulation } from '../standins/devices/server'
import { Simulation } from '../standins/devices/simulation'
import { startWebService } from '../standins/web-service/server'
import { TestApp } from '../tests/app'
import display from '../tests/display'
import { isReady } from './shared/group-ride'

const seconds = 60 * Number(process.argv[2] ?? 10)
/** Seconds for which the connection to the trainer is lost. */
const lostFor = 10
const losses = new Map([
  [Math.round(seconds / 3), 'shared-kickr'],
  [Math.round((2 * seconds) / 3), 'bluetooth'],
])

/** Global object of the main window's page from which its services can be got by name, such as the one for the member's profile. */
declare const services: { get(name: symbol): any }

/** Runs in the main window's page: sets the trainer's power target. Returns whether the trainer is connected. */
function setTarget(watts: number): boolean {
  services.get(Symbol.for('TrainerModeConfigurationSession')).setWorkoutTrainerModeToErg(watts)
  return services.get(Symbol.for('DeviceDiscoveryModel')).discoveredDevices.some(({ isConnected }: any) => isConnected)
}

const endDisplay = process.env.DISPLAY ? undefined : await display()
const service = await startWebService()
const devices = await startSimulation(0, new Simulation([SharedKickr]))
const simulator = new Simulator(devices.port)
const commands: Command[] = []
simulator.on('command', (command) => commands.push(command))
await once(simulator, 'up')
await simulator.call('hear', ['command'])
const app = new TestApp(service)
Object.assign(app.env, deviceEnvironment('dist/node', devices.port))
const targets: { second: number; watts: number; at: number; isConnected: boolean }[] = []
try {
  await app.start()
  await app.logIn()
  const main = await app.main()
  while (!(await main.evaluate(isReady))) await wait(500)
  const start = Date.now()
  for (let second = 0; second < seconds; second++) {
    await wait(start + 1000 * second - Date.now())
    const lost = losses.get(second)
    const found = losses.get(second - lostFor)
    if (lost) devices.tell('off', lost)
    if (found) devices.tell('on', found)
    const watts = 100 + second
    const at = Date.now()
    targets.push({ second, watts, at, isConnected: await main.evaluate(setTarget, watts) })
  }
  await wait(1000)
} finally {
  await app.dispose()
  simulator.close()
  await Promise.all([service.close(), devices.close()])
  await endDisplay?.()
}

const delays = targets
  .filter(({ isConnected, second }) => isConnected && !losses.has(second))
  .map(({ watts, at }) => (commands.find(({ text }) => text === `${watts} W`)?.time ?? Number.POSITIVE_INFINITY) - at)
const late = delays.filter((delay) => delay >= 1000).length
const refusals = commands.filter(({ text }) => text.startsWith('refuses')).length
const unreachable = targets.filter(({ isConnected }) => !isConnected).length
console.log(`${delays.length} targets for a connected trainer, ${late} of them late or lost; the slowest took ${Math.max(...delays)} ms`)
console.log(`It refused the other protocol ${refusals} times, and was out of reach for ${unreachable} s in ${losses.size} losses`)
process.exit(late === 0 && refusals > 0 && unreachable > 0 ? 0 : 1)
