// Measures how much processor time and memory the application uses while a member is signed in and does nothing: first without
// sensors, then with four. Linux only.
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { programPath } from '../src/platform/programs'
import { makers } from '../standins/devices/makers/all'
import { startSimulation } from '../standins/devices/server'
import { Simulation } from '../standins/devices/simulation'
import { startWebService } from '../standins/web-service/server'
import display from '../tests/display'
import { inPage, logIn, spawnApplication, whenAtHome } from './shared/application'
import { type Cost, costsOf } from './shared/costs'
import { connectAll } from './shared/ready-application'

/** Maximum processor load of the idle application, in percent of one core: without sensors, and with four. */
const MOST_ALONE = 2
const MOST_WITH_SENSORS = 4.5
/** Maximum memory in megabytes, with sensors. Another running browser lowers the result by up to 150 MB, as both share their program. */
const MOST_MEMORY = 650
/** Durations in seconds: the application first gets time to synchronise and to collect garbage, and is then measured. */
const SETTLES = 45
const MEASURES = 60

const folder = mkdtempSync(join(tmpdir(), 'glimmerfenn-bench-'))
const data = join(folder, 'desktop-Development')
const profile = join(`${data}-user`, 'browser')

/** Prints the processor time and memory of each process of the application, and returns the sum. */
async function measure(name: string, processId: number): Promise<Cost> {
  await wait(SETTLES * 1000)
  const before = costsOf(processId)
  await wait(MEASURES * 1000)
  const sum: Cost = { name, seconds: 0, wakes: 0, megabytes: 0 }
  for (const [id, { name, seconds, wakes, megabytes }] of costsOf(processId)) {
    const last = before.get(id)
    const cost = { name, seconds: seconds - (last?.seconds ?? 0), wakes: wakes - (last?.wakes ?? 0), megabytes }
    print(cost)
    sum.seconds += cost.seconds
    sum.wakes += cost.wakes
    sum.megabytes += cost.megabytes
  }
  print(sum)
  return sum
}

const percent = ({ seconds }: Cost) => (seconds / MEASURES) * 100

function print(cost: Cost) {
  const wakes = `${(cost.wakes / MEASURES).toFixed(1)} times a second`
  console.log(
    `${percent(cost).toFixed(2).padStart(6)} % of a core, wakes ${wakes.padStart(20)}, ${cost.megabytes.toFixed(0).padStart(4)} MB  ${cost.name}`,
  )
}

const endDisplay = process.env.DISPLAY ? undefined : await display()
const service = await startWebService()
const simulation = new Simulation([], undefined, makers)
const sensors = await startSimulation(0, simulation)
mkdirSync(data)
writeFileSync(join(data, 'endpoint.txt'), service.url)
// The web service also delivers the page that the main window shows at first. The application accepts any port for it only on `localhost`.
writeFileSync(join(data, 'web-endpoint.txt'), service.url.replace('127.0.0.1', 'localhost'))
const radio = pathToFileURL(programPath('standin-radio')).href
const env = { GF_DEVICES: 'V2', GF_RADIO: radio, GF_SIMULATOR: `${sensors.port}` }
const application = spawnApplication(folder, { env })
try {
  await inPage(profile, '?login', logIn)
  await inPage(profile, '?main', whenAtHome)
  const alone = await measure('without sensors', application.pid!)

  sensors.tell('on', 'trainer', 'strap', 'power-meter', 'cadence-sensor')
  let connected = 0
  while (connected < makers.length) {
    await wait(1000)
    connected = await inPage(profile, '?main', `(${connectAll})().length`)
  }
  const withSensors = await measure('with four sensors', application.pid!)
  const isOver = percent(alone) > MOST_ALONE || percent(withSensors) > MOST_WITH_SENSORS || withSensors.megabytes > MOST_MEMORY
  console.log(`At most ${MOST_ALONE} % without sensors, ${MOST_WITH_SENSORS} % and ${MOST_MEMORY} MB with four`)
  if (isOver) process.exitCode = 1
} finally {
  application.kill()
  await once(application, 'exit')
  await sensors.close()
  await service.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 10 })
  await endDisplay?.()
}
