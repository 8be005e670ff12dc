import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { systemClock } from '../../src/core/clock'
import type { TaggedLogger } from '../../src/core/logging/tagged-logger'
import { TickStatus } from '../../src/domain/rides/ride-lines'
import type { WorkoutPlayer } from '../../src/player/player-core'
import { startWebService } from '../../standins/web-service/server'
import display from '../../tests/display'
import { inPage, logIn, openTools, spawnApplication, whenAtHome } from './application'
import { openRideStore } from './ride-store'

/** The main page's container, and what `begin` leaves there. */
declare const services: { get(name: symbol): any }
declare const ridden: { player: WorkoutPlayer; tick: number }

/** Runs in the page, as all that is given to `run`. Without an id it goes on with the ride that the member is offered. */
async function begin(workoutId: number | null) {
  const { current, memberSettingService } = services.get(Symbol.for('MemberService'))
  const preparation = services.get(Symbol.for('RidePreparation'))
  const ride = workoutId
    ? await preparation.newRide({ workoutId, basedOnFtp: current.ftp })
    : await preparation.resumedRide(memberSettingService.value('crashedRideId'))
  const player: WorkoutPlayer = await services.get(Symbol.for('PlayerBuilder')).build(ride, {
    notices: { show() {} },
    plannedActivities: { async associate() {}, async removeRideAssociationByRideId() {} },
    async refreshDayStatus() {},
  })
  Object.assign(globalThis, { ridden: { player, tick: -1 } })
  player.onTick(({ tick }) => (ridden.tick = tick))
  player.onControlMessage({ type: 'PLAY' as any })
  return player.workoutLoaded.guid
}
const isReady = `${whenAtHome} && 'services' in globalThis`
const lastTick = () => ridden.tick
const save = () => ridden.player.onControlMessage({ type: 'SAVE' as any })

/** Kills the processes of the application in this folder with such a command line. */
function kill(folder: string, command: RegExp) {
  for (const id of readdirSync('/proc').filter(Number)) {
    try {
      const line = readFileSync(`/proc/${id}/cmdline`, 'utf8').replaceAll('\0', ' ')
      // The browser writes over what it was started with.
      const isOurs = line.includes(folder) || readFileSync(`/proc/${id}/environ`, 'utf8').includes(folder)
      if (isOurs && command.test(line)) process.kill(Number(id), 'SIGKILL')
    } catch {
      // It has ended meanwhile.
    }
  }
}

/**
 * One ride in the minimised main window. Its page, its Node process, the browser and the main process are killed, one after the
 * other, and each time it goes on. Answers what is wrong.
 */
export async function killInApplication(workoutId: number, log: TaggedLogger): Promise<string[]> {
  const folder = mkdtempSync(join(tmpdir(), 'glimmerfenn-kill-'))
  const profile = join(folder, 'desktop-Development-user', 'browser')
  const endDisplay = process.env.DISPLAY ? undefined : await display()
  const service = await startWebService()
  mkdirSync(join(folder, 'desktop-Development'))
  writeFileSync(join(folder, 'desktop-Development', 'endpoint.txt'), service.url)
  const faults: string[] = []
  let application!: ChildProcess

  async function start() {
    application = spawnApplication(folder)
    await inPage(profile, '?login', logIn)
  }
  async function run<Args extends unknown[], T>(work: (...args: Args) => T, ...args: Args): Promise<Awaited<T>> {
    const page = await openTools(profile, '?main')
    const expression = `(${work})(...${JSON.stringify(args)})`
    const { result, exceptionDetails } = await page.call('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true })
    page.close()
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value
  }
  async function minimise() {
    const page = await openTools(profile, '?main')
    const { windowId } = await page.call('Browser.getWindowForTarget', {})
    await page.call('Browser.setWindowBounds', { windowId, bounds: { windowState: 'minimized' } })
    page.close()
    await inPage(profile, '?main', "document.visibilityState === 'hidden'")
  }
  const kills: Record<string, () => unknown> = {
    page: async () => void (await openTools(profile, '?main')).call('Page.crash', {}),
    'Node process': () => kill(folder, /document\.js main /),
    browser: () => kill(folder, /^(?!.* --type=).* --user-data-dir=/),
    async 'main process'() {
      application.kill('SIGKILL')
      await wait(7000)
      await start()
    },
  }

  await start()
  let guid: string | undefined
  const store = async () => openRideStore(folder, systemClock, log)
  const seconds = async () => {
    const { rideFiles, rides, close } = await store()
    const [data, record] = [await rideFiles.readData(guid!), await rides.find(guid!)]
    await close()
    return { ticks: data.workoutData.filter(({ status }) => status !== TickStatus.Paused).map(({ ticks }) => ticks), record }
  }
  const check = async (name: string, told: number) => {
    for (let tries = 0; tries < 60 && !(await seconds()).record?.isStable; tries++) await wait(1000)
    const { ticks, record } = await seconds()
    const last = ticks.at(-1) ?? -1
    console.log(`${name}: the last second told was ${told}, the ride ends with ${last}`)
    if (!record?.isStable) faults.push(`${name}: the ride isn't stored`)
    if (!ticks.every((tick, at) => tick === at) || last < told) faults.push(`${name}: seconds are missing: ${ticks}`)
  }
  try {
    for (const [name, killIt] of Object.entries(kills)) {
      await inPage(profile, '?main', isReady)
      await minimise()
      guid = await run(begin, guid ? null : workoutId)
      await wait(5000 + Math.random() * 5000)
      const told = await run(lastTick)
      await killIt()
      await check(name, told)
    }
    await inPage(profile, '?main', isReady)
    await run(begin, null)
    await wait(3000)
    const told = await run(lastTick)
    await run(save)
    await check('saved', told)
  } finally {
    application.kill()
    if (application.exitCode === null && application.signalCode === null) await once(application, 'exit')
    await service.close()
    rmSync(folder, { recursive: true, force: true, maxRetries: 10 })
    await endDisplay?.()
  }
  return faults
}
