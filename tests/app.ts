import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { type Browser, chromium, type Page } from 'playwright'
import { demoMember } from '../standins/web-service/seeds/members'

/** For a minute, until it no longer fails. Demos use this class, too, and have no test runner. */
async function retry<T>(work: () => T): Promise<Awaited<T>> {
  for (const end = Date.now() + 60_000; ; await wait(50)) {
    try {
      return await work()
    } catch (error) {
      if (Date.now() > end) throw error
    }
  }
}

/** The built application, with a data folder of its own. */
export class TestApp {
  readonly folder = mkdtempSync(join(tmpdir(), 'glimmerfenn-'))
  readonly dataDirectory = join(this.folder, 'desktop-Development')
  /** What the application and its processes wrote to the error console. */
  errors = ''
  /** Whatever else its processes are to find in their environment. */
  readonly env: NodeJS.ProcessEnv = {}
  /** What starts it. */
  command: readonly string[] = [process.execPath, 'dist/node/main.js']
  #process: ChildProcess | undefined
  #browser: Browser | undefined

  /**
   * With a web service, members of that can sign in. `secrets` is the bus where the system's store of secrets is found; without
   * one, passwords are forgotten at the end.
   */
  constructor(
    service?: { readonly url: string },
    private readonly secrets = 'unix:path=/dev/null',
  ) {
    if (!service) return
    mkdirSync(this.dataDirectory)
    writeFileSync(join(this.dataDirectory, 'endpoint.txt'), service.url)
    // By this name it's known as a developer's own, whose pages may come from any port.
    writeFileSync(join(this.dataDirectory, 'web-endpoint.txt'), service.url.replace('127.0.0.1', 'localhost'))
  }

  async start(...args: string[]) {
    this.#process = this.spawn(...args)
    await this.connect()
  }

  /** Starts it beside the running one. */
  spawn(...args: string[]): ChildProcess {
    // The system's settings, such as who opens links, stay as they are.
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

  /** As when the terminal is closed in which it was started. */
  stopReading() {
    this.#process?.stdout?.destroy()
    this.#process?.stderr?.destroy()
  }

  /** To the browser, which may have been started anew. */
  async connect() {
    const { file, port } = await retry(() => this.#readPort())
    rmSync(file)
    this.#browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
  }

  /** In the user's profile of the browser, or in the one that a failed start has. */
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

  /** The page of a window by its role, once it shows the text. Questions of the application have none. */
  page(role: string, text: string): Promise<Page> {
    return retry(async () => {
      for (const page of this.pages)
        if (new URL(page.url()).search.slice(1) === role && (await page.getByText(text).isVisible())) return page
      throw new Error(`No window of the role "${role}" shows "${text}"`)
    })
  }

  /** The main window with its navigation. Who is new to the application has to pass the welcome. */
  async main(): Promise<Page> {
    const started = ['Get Started', 'Log Out'].map((text) => this.page('main', text))
    const main = await Promise.any(started)
    const welcome = main.getByRole('button', { name: 'Get Started' })
    if (await welcome.isVisible()) await welcome.click()
    return this.page('main', 'Log Out')
  }

  /** Fills in the form. */
  async logIn({ username, password }: { username: string; password: string } = demoMember) {
    const login = await this.page('login', 'Log In')
    await login.getByLabel('Username').fill(username)
    await login.getByLabel('Password').fill(password)
    await login.getByRole('button', { name: 'Log In' }).click()
  }

  /** Where and how the system shows the page's window; a hidden one is minimised. */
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
    // It has nobody left to answer.
    await session.send('Browser.crash').catch(() => {})
  }

  /** The exit code. */
  async ended(): Promise<number | null> {
    const process = this.#process!
    if (process.exitCode === null && process.signalCode === null) await once(process, 'exit')
    return process.exitCode
  }

  async quit(): Promise<number | null> {
    this.#process?.kill()
    return this.ended()
  }

  /** During a ride, when it would first ask whether to quit. */
  async kill() {
    this.#process?.kill('SIGKILL')
    await this.ended()
  }

  /** Quits what the application started in its place. */
  async #quitSuccessor() {
    const file = `${this.dataDirectory}.pid`
    const processId = existsSync(file) ? Number(readFileSync(file, 'utf8')) : this.#process?.pid
    if (!processId || processId === this.#process?.pid) return
    try {
      process.kill(processId)
      // It fails when there's no such process any more.
      for (const end = Date.now() + 60_000; Date.now() < end; await wait(50)) process.kill(processId, 0)
    } catch {}
  }

  async dispose() {
    const lastResort = setTimeout(() => this.#process?.kill('SIGKILL'), 10_000)
    await this.quit()
    clearTimeout(lastResort)
    await this.#quitSuccessor()
    await this.#browser?.close()
    // A browser whose application was killed still writes a little.
    await retry(() => rmSync(this.folder, { recursive: true, force: true }))
  }
}
