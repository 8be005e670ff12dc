// Holds the simulated trainer at targets, as the player does: npm run demo:erg -- "200 30, 250 30" means 200 W for 30 s, then 250 W.
// It opens the application as the demo member and connects all devices. `npm run simulator` shows and changes them meanwhile.
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import display from '../tests/display'
import { inPage, logIn, openTools, spawnApplication, whenShown } from './shared/application'

const steps = (process.argv[2] ?? '').split(',').map((step) => step.trim().split(/\s+/).map(Number))
if (!steps.every((step) => step.length === 2 && step.every((number) => number > 0))) {
  console.error('Say which watts for how many seconds: npm run demo:erg -- "200 30, 250 30"')
  process.exit(2)
}

/** The main page's container. */
declare const services: { get(name: symbol): any }

/** Runs in the page, like all below that is given to `run`. Answers who is connected. */
function connectAll(): string[] {
  const connector = services.get(Symbol.for('DeviceConnector'))
  const { discoveredDevices: devices } = services.get(Symbol.for('DeviceDiscoveryModel'))
  for (const device of devices) if (!device.stateShowsUserIntentToConnect) void connector.userWantsDeviceConnected(device)
  return devices.filter(({ isConnected }: any) => isConnected).map(({ name }: any) => name)
}

function hold(watts: number) {
  const { ftp } = services.get(Symbol.for('MemberService')).current
  const offset = services.get(Symbol.for('PowerMatchCoordinator')).calculatePowerMatchOffset(watts, (100 * watts) / ftp)
  services.get(Symbol.for('TrainerModeConfigurationSession')).setWorkoutTrainerModeToErg(watts + offset)
  const { power, realPowerSource } = services.get(Symbol.for('RideSensorData'))
  return { told: watts + offset, power, source: realPowerSource }
}

const folder = mkdtempSync(join(tmpdir(), 'glimmerfenn-erg-'))
const profile = join(folder, 'desktop-Development-user', 'browser')
const endDisplay = process.env.DISPLAY ? undefined : await display()
const application = spawnApplication(folder, {}, [], 'standin-start')
const ended = once(application, 'exit')
process.once('SIGINT', () => application.kill())

const run = async <Args extends unknown[], T>(work: (...args: Args) => T, ...args: Args): Promise<T> => {
  const tools = await openTools(profile, '?main')
  const expression = `(${work})(...${JSON.stringify(args)})`
  const { result, exceptionDetails } = await tools.call('Runtime.evaluate', { expression, returnByValue: true })
  tools.close()
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
  return result.value
}

try {
  console.log('The application starts…')
  await inPage(profile, '?login', logIn)
  await inPage(profile, '?main', whenShown('Log Out'))
  let connected: string[] = []
  // The trainer, its rider's strap, a power meter and a cadence sensor.
  for (let tries = 0; tries < 60 && connected.length < 4; tries++) {
    connected = await run(connectAll)
    await wait(1000)
  }
  console.log(`Connected: ${connected.join(', ') || 'nothing'}`)
  const start = performance.now()
  let second = 0
  for (const [watts, seconds] of steps as [number, number][]) {
    for (let left = seconds; left > 0; left--) {
      const { told, power, source } = await run(hold, watts)
      const shown = power === null ? 'no power' : `${power} W from ${source}`
      console.log(`${new Date().toLocaleTimeString('en-GB')}  ${watts} W, the trainer is told ${Math.round(told)} W: ${shown}`)
      await wait(++second * 1000 - (performance.now() - start))
    }
  }
} catch (error) {
  console.error((error as Error).message)
  process.exitCode = 1
}
application.kill()
await ended
rmSync(folder, { recursive: true, force: true })
await endDisplay?.()
process.exit()
