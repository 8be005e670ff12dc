import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { systemClock } from '../../src/core/clock'
import type { TaggedLogger } from '../../src/core/logging/tagged-logger'
import { TickStatus } from '../../src/domain/rides/file/ride-lines'
import { deviceEnvironment } from '../../standins/device-environment'
import { startSimulation } from '../../standins/devices/server'
import { startWebService } from '../../standins/web-service/server'
import display from '../../tests/display'
import { inPage, logIn, openTools, press, spawnApplication, whenAtHome } from './application'
import { isReady } from './group-ride'
import { openRideStore } from './ride-store'

// The texts below contain JavaScript that runs in the main window's page.

/** JavaScript that reads from the screen how many seconds of the ride have passed. */
const shownSecond = `(() => {
  const time = document.querySelector('[data-testid=WorkoutTimeStatGroup]').textContent
  const [, hours, minutes, seconds] = /(\\d+):(\\d+):(\\d+)$/.exec(time)
  return hours * 3600 + minutes * 60 + Number(seconds)
})()`
const playButton = "document.querySelector('[data-testid=startStopWorkoutButton]')"
/** JavaScript that starts the ride with the play button. During a ride, the same button would pause it, so it isn't clicked then. */
const play = `${playButton}.ariaLabel === 'Pause Workout' || ${playButton}.click()`
const endRide = `(() => {
  const button = document.querySelector('[data-testid=endWorkoutButton]')
  button?.click()
  return button !== null
})()`

/** Kills those processes of the application with this data folder whose command line matches. */
function kill(folder: string, command: RegExp) {
  for (const id of readdirSync('/proc').filter(Number)) {
    try {
      const line = readFileSync(`/proc/${id}/cmdline`, 'utf8').replaceAll('\0', ' ')
      // The browser overwrites its own command line, so the folder is also searched for in the environment variables of the process.
      const isOurs = line.includes(folder) || readFileSync(`/proc/${id}/environ`, 'utf8').includes(folder)
      if (isOurs && command.test(line)) process.kill(Number(id), 'SIGKILL')
    } catch {
      // The process has ended meanwhile.
    }
  }
}

/**
 * Rides in the minimised main window on the simulated trainer. The window's page, its Node process, the browser and the main process
 * are killed one after another, and each time the rider continues with "Resume". Returns a list of faults.
 */
export async function killInApplication(workoutId: number, log: TaggedLogger): Promise<string[]> {
  const folder = mkdtempSync(join(tmpdir(), 'glimmerfenn-kill-'))
  const profile = join(folder, 'desktop-Development-user', 'browser')
  const endDisplay = process.env.DISPLAY ? undefined : await display()
  const service = await startWebService()
  const devices = await startSimulation()
  const env = deviceEnvironment(dirname(process.argv[1]!), devices.port)
  mkdirSync(join(folder, 'desktop-Development'))
  writeFileSync(join(folder, 'desktop-Development', 'endpoint.txt'), service.url)
  const faults: string[] = []
  let application!: ChildProcess
  let guid: string | undefined

  async function start() {
    application = spawnApplication(folder, { env })
    await inPage(profile, '?login', logIn)
  }
  const inMain = (code: string) => inPage(profile, '?main', code)
  async function minimise() {
    const page = await openTools(profile, '?main')
    const { windowId } = await page.call('Browser.getWindowForTarget', {})
    await page.call('Browser.setWindowBounds', { windowId, bounds: { windowState: 'minimized' } })
    page.close()
    await inMain("document.visibilityState === 'hidden'")
  }
  /**
   * Rides for 4 to 10 s after the countdown, from the second `before` of the ride on. Returns the last second that the screen has shown.
   */
  async function ride(before: number) {
    await inMain(`${playButton} !== null`)
    await minimise()
    await inMain(play)
    await inMain(`${shownSecond} > ${before}`)
    await wait(4000 + Math.random() * 6000)
    const { rides, close } = await openRideStore(folder, systemClock, log)
    guid ??= (await rides.unstableRidesForAllMembers())[0]!.id
    await close()
    return inMain(shownSecond)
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

  const seconds = async () => {
    const { rideFiles, rides, close } = await openRideStore(folder, systemClock, log)
    const data = await rideFiles.readData(guid!)
    const record = await rides.find(guid!)
    await close()
    return { ticks: data.workoutData.filter(({ status }) => status !== TickStatus.Paused).map(({ ticks }) => ticks), record }
  }
  /**
   * Compares the stored ride with the last second that the screen has shown, and adds differences to the list of faults. Returns the last
   * stored second.
   */
  const check = async (name: string, told: number) => {
    for (let tries = 0; tries < 60 && !(await seconds()).record?.isStable; tries++) await wait(1000)
    const { ticks, record } = await seconds()
    const last = ticks.at(-1) ?? -1
    console.log(`${name}: the last second shown was ${told}, the ride ends with ${last}`)
    if (!record?.isStable) faults.push(`${name}: the ride isn't stored`)
    if (!ticks.every((tick, at) => tick === at) || last < told) faults.push(`${name}: seconds are missing: ${ticks}`)
    return last
  }
  try {
    await start()
    await inMain(whenAtHome)
    await inMain(`(${isReady})()`)
    spawnApplication(folder, { args: [`glimmerfenn://workoutplayer/${workoutId}`] })
    let last = 0
    for (const [name, killIt] of Object.entries(kills)) {
      const told = await ride(last)
      await killIt()
      last = await check(name, told)
      await inMain(press('Resume'))
    }
    const told = await ride(last)
    await inMain(endRide)
    await inMain(press('Save & Close'))
    await check('saved', told)
  } catch (error) {
    faults.push((error as Error).message)
  } finally {
    // Kills all processes of the application, which would otherwise ask whether to quit during a ride.
    kill(folder, /./)
    if (application.exitCode === null && application.signalCode === null) await once(application, 'exit')
    await Promise.all([service.close(), devices.close()])
    rmSync(folder, { recursive: true, force: true, maxRetries: 10 })
    await endDisplay?.()
  }
  return faults
}
