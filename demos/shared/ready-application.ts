import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import display from '../../tests/display'
import { inPage, logIn, openTools, spawnApplication, whenAtHome } from './application'

/** Global object of the main window's page from which its services can be got by name, such as the one for the member's profile. */
declare const services: { get(name: symbol): any }

/** Runs in the main window's page: connects all devices. Returns the names of those that are already connected. */
export function connectAll(): string[] {
  const connector = services.get(Symbol.for('DeviceConnector'))
  const { discoveredDevices: devices } = services.get(Symbol.for('DeviceDiscoveryModel'))
  for (const device of devices) if (!device.stateShowsUserIntentToConnect) void connector.userWantsDeviceConnected(device)
  return devices.filter(({ isConnected }: any) => isConnected).map(({ name }: any) => name)
}

/**
 * Starts the application, signs the demo member in and connects all simulated devices. The application's data are deleted at the end,
 * unless the caller names a folder for them.
 */
export async function openReadyApplication(given?: string) {
  const folder = given ?? mkdtempSync(join(tmpdir(), 'glimmerfenn-demo-'))
  const profile = join(folder, 'desktop-Development-user', 'browser')
  const endDisplay = process.env.DISPLAY ? undefined : await display()
  const application = spawnApplication(folder, { program: 'standin-start' })
  const ended = once(application, 'exit')
  process.once('SIGINT', () => process.exit(130))
  process.once('exit', () => application.kill())
  console.log('The application starts…')
  await inPage(profile, '?login', logIn)
  await inPage(profile, '?main', whenAtHome)
  const page = await openTools(profile, '?main')

  let last: Promise<unknown> = Promise.resolve()
  /**
   * Runs a function in the main window's page, one call after the other. The function can use only its arguments and the page's global
   * variables.
   */
  function run<Args extends unknown[], T>(work: (...args: Args) => T, ...args: Args): Promise<Awaited<T>> {
    const expression = `(async () => JSON.stringify(await (${work})(...${JSON.stringify(args)})))()`
    const answer = last.then(async () => {
      const { result, exceptionDetails } = await page.call('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true })
      if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
      return result.value && JSON.parse(result.value)
    })
    last = answer.catch(() => {})
    return answer
  }

  let connected: string[] = []
  // Waits until four devices are connected: the trainer, a heart rate strap, a power meter and a cadence sensor.
  for (let tries = 0; tries < 60 && connected.length < 4; tries++) {
    connected = await run(connectAll)
    await wait(1000)
  }
  console.log(`Connected: ${connected.join(', ') || 'nothing'}`)

  async function end() {
    page.close()
    application.kill()
    await ended
    if (!given) rmSync(folder, { recursive: true, force: true, maxRetries: 10 })
    await endDisplay?.()
  }
  return { folder, run, end }
}
