import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { type Browser, chromium, type Page } from 'playwright'
import { demoMember } from '../standins/web-service/seeds/members'

/**
 * Calls `work` again and again for up to a minute, until it no longer throws. Demos use this file without the test library Vitest, so
 * Vitest's own retries aren't available.
 */
async function retry<T>(work: () => T): Promise<Awaited<T>> {
  for (const end = Date.now() + 60_000; ; await wait(50)) {
    try {
      return await work()
    } catch (error) {
      if (Date.now() > end) throw error
    }
  }
}

const roleOf = (page: Page) => new URL(page.url()).search.slice(1)

/** Whether the page has drawn anything. One that is loaded in advance for the next window hasn't. */
const hasContent = (page: Page) => page.evaluate(() => document.getElementById('root')?.hasChildNodes()).catch(() => false)

/** Whether the page's program has loaded. The sign-in window shows its texts before that. */
const hasProgram = async (page: Page) => (await page.locator('#loader-container').count()) === 0

/** Starts and controls the built application, with a data folder of its own. The test library Playwright reads and clicks its pages. */
export class TestApp {
  readonly folder = mkdtempSync(join(tmpdir(), 'glimmerfenn-'))
  readonly dataDirectory = join(this.folder, 'desktop-Development')
  /** Everything that the application and its processes have printed as errors. */
  errors = ''
  /** Additional environment variables for the application and its processes. */
  readonly env: NodeJS.ProcessEnv = {}
  /** The program that starts the application, with its first arguments. */
  command: readonly string[] = [process.execPath, 'dist/node/main.js']
  #process: ChildProcess | undefined
  #browser: Browser | undefined
  /** Pages of the member who has signed out before the latest sign-in. Their windows may still be closing. */
  #former: readonly Page[] = []

  /**
   * `service` is the web service for the application. `secrets` is the address of the D-Bus bus on which the application finds the system's
   * store for passwords; without one, passwords are forgotten when the application ends.
   */
  constructor(
    service?: { readonly url: string },
    private readonly secrets = 'unix:path=/dev/null',
  ) {
    if (!service) return
    mkdirSync(this.dataDirectory)
    writeFileSync(join(this.dataDirectory, 'endpoint.txt'), service.url)
    // With an address on `localhost`, the application takes the web service for a developer's own, whose pages may come from any port.
    writeFileSync(join(this.dataDirectory, 'web-endpoint.txt'), service.url.replace('127.0.0.1', 'localhost'))
  }

  async start(...args: string[]) {
    this.#process = this.spawn(...args)
    await this.connect()
  }

  /** Starts the application once more while it's already running, for example to open a link. Returns the new process. */
  spawn(...args: string[]): ChildProcess {
    // Keeps the application away from the user's system settings, such as which program opens links.
    const folders = { XDG_DATA_HOME: this.folder, XDG_CONFIG_HOME: this.folder }
    const own = { TMPDIR: this.folder, GF_DEBUG_PORT: '0', DBUS_SESSION_BUS_ADDRESS: this.secrets }
    const [program = '', ...first] = this.command
    const started = spawn(program, [...first, `--GF-data-dir=${this.folder}`, ...args], {
      env: { ...process.env, ...this.env, ...folders, ...own },
      stdio: ['ignore', 'pipe', 'pipe'],
    })
    started.stdout.resume()
    started.stderr.on('data', (text) => (this.errors += text))
    return started
  }

  /** Closes the application's output, as happens when the terminal that started it is closed. */
  stopReading() {
    this.#process?.stdout?.destroy()
    this.#process?.stderr?.destroy()
  }

  /** Connects the test library Playwright to the application's browser, also after the browser has been restarted. */
  async connect() {
    const { file, port } = await retry(() => this.#readPort())
    rmSync(file)
    this.#browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
  }

  /**
   * Reads the port for the browser's developer tools from the folder of the browser's profile. That is a temporary folder if the
   * application couldn't start and only shows an error.
   */
  #readPort() {
    const scratch = readdirSync(this.folder).filter((name) => name.startsWith('glimmerfenn-'))
    const profiles = [join(`${this.dataDirectory}-user`, 'browser'), ...scratch.map((name) => join(this.folder, name))]
    const file = profiles.map((profile) => join(profile, 'DevToolsActivePort')).find((file) => existsSync(file))!
    return { file, port: /^\d+/.exec(readFileSync(file, 'utf8'))![0] }
  }

  get processId() {
    return this.#process!.pid!
  }

  get pages(): Page[] {
    return this.#browser?.contexts()[0]?.pages() ?? []
  }

  /**
   * Waits until the window with this role has loaded its program and shows the text, and returns its page. The role is a word such as
   * 'main' or 'login'; message boxes of the application have the role ''.
   */
  page(role: string, text: string): Promise<Page> {
    return retry(async () => {
      for (const page of this.pages)
        if (roleOf(page) === role && !this.#former.includes(page) && (await page.getByText(text).isVisible()) && (await hasProgram(page)))
          return page
      throw new Error(`No window of the role "${role}" shows "${text}"`)
    })
  }

  /** Waits for the main window's page with its navigation. Closes the welcome that new members see first. */
  async main(): Promise<Page> {
    const started = ['Get Started', 'Log Out'].map((text) => this.page('main', text))
    const main = await Promise.any(started)
    const welcome = main.getByRole('button', { name: 'Get Started' })
    // The welcome may close before the click, as soon as the sync finds that the member has already seen it.
    if (await welcome.isVisible()) await Promise.any([welcome.click(), main.getByText('Log Out').waitFor()])
    return this.page('main', 'Log Out')
  }

  /** Fills in the form of the login window and sends it. */
  async logIn({ username, password }: { username: string; password: string } = demoMember) {
    const login = await this.page('login', 'Log In')
    const mains = this.pages.filter((page) => roleOf(page) === 'main')
    const areDrawn = await Promise.all(mains.map(hasContent))
    this.#former = mains.filter((_, i) => areDrawn[i])
    await login.getByLabel('Username').fill(username)
    await login.getByLabel('Password').fill(password)
    await login.getByRole('button', { name: 'Log In' }).click()
  }

  /** Position, size and state of a page's window. A hidden window counts as minimised. */
  async window(page: Page) {
    const session = await page.context().newCDPSession(page)
    const { windowId, bounds } = await session.send('Browser.getWindowForTarget')
    await session.detach()
    return { windowId, ...bounds }
  }

  async moveWindow(page: Page, bounds: { left: number; top: number }) {
    const { windowId } = await this.window(page)
    const session = await page.context().newCDPSession(page)
    await session.send('Browser.setWindowBounds', { windowId, bounds })
  }

  async crashBrowser() {
    const session = await this.#browser!.newBrowserCDPSession()
    // This command crashes the browser on purpose. So it's never answered, and the error about that is ignored.
    await session.send('Browser.crash').catch(() => {})
  }

  /** Waits until the application has ended, and returns its exit code. */
  async ended(): Promise<number | null> {
    const process = this.#process!
    if (process.exitCode === null && process.signalCode === null) await once(process, 'exit')
    return process.exitCode
  }

  async quit(): Promise<number | null> {
    this.#process?.kill()
    return this.ended()
  }

  /** Kills the application. During a ride, `quit` would first make it ask the rider. */
  async kill() {
    this.#process?.kill('SIGKILL')
    await this.ended()
  }

  /** Quits the new process that the application has started before its own end, for example after an update. */
  async #quitSuccessor() {
    const file = `${this.dataDirectory}.pid`
    const processId = existsSync(file) ? Number(readFileSync(file, 'utf8')) : this.#process?.pid
    if (!processId || processId === this.#process?.pid) return
    try {
      process.kill(processId)
      // Waits until the process has ended. Signal 0 does nothing to it, but throws once it's gone.
      for (const end = Date.now() + 60_000; Date.now() < end; await wait(50)) process.kill(processId, 0)
    } catch {}
  }

  async dispose() {
    const lastResort = setTimeout(() => this.#process?.kill('SIGKILL'), 10_000)
    await this.quit()
    clearTimeout(lastResort)
    await this.#quitSuccessor()
    await this.#browser?.close()
    // Tries again if the folder can't be deleted yet: after the application was killed, its browser goes on writing files for a moment.
    await retry(() => rmSync(this.folder, { recursive: true, force: true }))
  }
}
