// Measures two times: from a higher target of the workout until a trainer in the network gets it, and from the trainer's new power until
// the page shows it. Each is compared with the same number of bytes over a bare socket of the page. Measured with the main window visible,
// and again with it minimised.
import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { programPath } from '../src/platform/programs'
import { startSimulation } from '../standins/devices/server'
import { Simulation } from '../standins/devices/simulation'
import { advertise } from '../standins/network-trainer/advertising'
import { startNetworkTrainer } from '../standins/network-trainer/trainer'
import { startWebService } from '../standins/web-service/server'
import display from '../tests/display'
import { goFirst, inPage, logIn, openTools, press, spawnApplication, whenAtHome, whenShown } from './shared/application'
import { usualMean } from './shared/usual-mean'

/**
 * Highest time of a target in relation to that of bare bytes. In a minimised window, which draws nothing, bare bytes take only 0.6 ms, and
 * the ratio is 6 to 7.
 */
const MOST = 8
const MOST_MS = 250
const ROUNDS = 300
const EVERY_MS = 100

const trainerName = 'KICKR 5A3F'
/** Network port on which the application expects the trainer. */
const trainerPort = 36_866
/** Length in bytes of the message that sets the trainer's target, and of the measurement that the trainer sends back. */
const asked = 25
const answered = 36

interface Trip {
  watts: number
  loop: number
  bare: number
}

/**
 * Runs in the main window's page: defines `raise`, which sets a higher target for the trainer, and `trips`, a list of the times that each
 * target and its answer took.
 */
async function prepare(port: number, length: number) {
  const { machine, services } = globalThis as any
  const workout = services.get(Symbol.for('TrainerModeConfigurationSession'))
  const trips: Trip[] = []
  let onBareAnswer = () => {}
  const bare = await machine.connections.tcp('127.0.0.1', port, { data: () => onBareAnswer(), closed() {} })
  const shown = document.querySelector('[data-testid="wattsData"]')!
  const raise = (watts: number) => {
    const start = performance.now()
    const seen = new MutationObserver(() => {
      if (shown.textContent !== `${watts}`) return
      seen.disconnect()
      const loop = performance.now() - start
      const bareStart = performance.now()
      onBareAnswer = () => trips.push({ watts, loop, bare: performance.now() - bareStart })
      void bare.send(new Uint8Array(length))
    })
    seen.observe(shown, { subtree: true, characterData: true, childList: true })
    workout.setWorkoutTrainerModeToErg(watts)
  }
  Object.assign(globalThis, { raise, trips })
}

const folder = mkdtempSync(join(tmpdir(), 'glimmerfenn-bench-'))
const profile = join(folder, 'desktop-Development-user', 'browser')
goFirst()
const endDisplay = process.env.DISPLAY ? undefined : await display()
const service = await startWebService()
const simulation = await startSimulation(0, new Simulation([]))
const targets: number[] = []
const trainer = await startNetworkTrainer({
  port: trainerPort,
  // Nothing answers on this port, so the simulated trainer uses a rider of its own. Asking the simulator of the other devices for its rider
  // would take longer than everything measured here.
  simulatorPort: 1,
  isAtOnce: true,
  report: (command) => targets.push(Number(/\d+/.exec(command))),
})
const advertising = advertise(`Wahoo ${trainerName}`, trainer.port)
const bare = createServer((socket) => socket.setNoDelay().on('data', () => socket.write(Buffer.alloc(answered)))).listen(0, '127.0.0.1')
let application: ChildProcess | undefined
try {
  mkdirSync(join(folder, 'desktop-Development'))
  writeFileSync(join(folder, 'desktop-Development', 'endpoint.txt'), service.url)
  const radio = pathToFileURL(programPath('standin-radio')).href
  application = spawnApplication(folder, { env: { GF_DEVICES: 'V2', GF_RADIO: radio, GF_SIMULATOR: `${simulation.port}` } })
  await inPage(profile, '?login', logIn)
  await inPage(profile, '?main', whenAtHome)
  for (const name of ['Devices', 'Pair Device']) await inPage(profile, '?main', press(name))
  await inPage(profile, '?main', whenShown('Watts'))

  const page = await openTools(profile, '?main')
  const run = async (expression: string) => {
    const { result, exceptionDetails } = await page.call('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true })
    if (exceptionDetails) throw new Error(exceptionDetails.exception.description)
    return result.value
  }
  await run(`(${prepare})(${(bare.address() as AddressInfo).port}, ${asked})`)

  const measure = async (how: string) => {
    await run('trips.length = 0')
    targets.length = 0
    const start = performance.now()
    for (let round = 0; round < ROUNDS; round++) {
      await wait(start + round * EVERY_MS - performance.now())
      await run(`raise(${100 + round})`)
    }
    await wait(1000)
    const trips: Trip[] = await run('trips')
    const loops = trips.map((trip) => trip.loop).sort((a, b) => a - b)
    const loop = usualMean(loops)
    const bare = usualMean(trips.map((trip) => trip.bare))
    // A target that the trainer's power was never seen to reach counts as slower than all others.
    const most = loops[ROUNDS * 0.95 - 1] ?? Number.POSITIVE_INFINITY
    const arrived = new Set(targets).size
    const late = targets.filter((watts, at) => at > 0 && watts < targets[at - 1]!).length
    console.log(`${how}: a target is seen to be met after ${loop.toFixed(1)} ms, 95 % within ${most.toFixed()} ms (at most ${MOST_MS})`)
    console.log(`  loop / bare bytes = ${loop.toFixed(2)} / ${bare.toFixed(2)} ms = ${(loop / bare).toFixed(2)} (at most ${MOST})`)
    console.log(`  ${arrived} of ${ROUNDS} targets arrived, ${late} of them after a newer one`)
    if (loop / bare > MOST || most > MOST_MS || arrived < ROUNDS || late > 0) process.exitCode = 1
  }
  await measure('In sight')
  const { windowId } = await page.call('Browser.getWindowForTarget', {})
  await page.call('Browser.setWindowBounds', { windowId, bounds: { windowState: 'minimized' } })
  await inPage(profile, '?main', 'document.hidden')
  await measure('Minimised')
} catch (error) {
  console.error(error)
  process.exitCode = 1
}
if (application?.exitCode === null) {
  application.kill()
  await once(application, 'exit')
}
await Promise.all([service.close(), simulation.close(), trainer.close(), advertising.close()])
rmSync(folder, { recursive: true, maxRetries: 10 })
await endDisplay?.()
process.exit()
