import { commandLineValue } from '../core/command-line'
import { resolveAllowedExternalUrl } from '../core/external-url'
import type { Encryption, WindowCalls } from '../core/window-calls'
import type { app } from '../platform/main/app'
import type { Document, Ipc } from '../platform/main/ipc'
import type { Protection } from '../platform/main/protection'
import type { Window } from '../platform/main/window'
import type { TransactionDocumentRegistry } from './lease/transaction-document-registry'

type Answers = {
  [Name in keyof WindowCalls]: (
    from: Document,
    ...args: Parameters<WindowCalls[Name]>
  ) => ReturnType<WindowCalls[Name]> | Promise<ReturnType<WindowCalls[Name]>>
}

/** Functions of the operating system that windows can use through the main process. */
export interface Shell {
  app: Pick<typeof app, 'screens' | 'locale' | 'relaunch' | 'exit' | 'clearSession' | 'openExternal'>
  windows(): Pick<Window, 'id' | 'role' | 'state' | 'setState' | 'close' | 'openDevTools'>[]
  focusedWindow(): Pick<Window, 'openDevTools'> | undefined
  protection: Protection
}

/** Answers the calls that documents make to the main process. Messages between documents go over the message bus instead. */
export class WindowHandlers {
  #relaunch?: Promise<void>
  #signIn?: { memberId: number; password: string }

  constructor(
    private readonly ipc: Pick<Ipc, 'handle' | 'atStart'>,
    private readonly shell: Shell,
    private readonly documents: TransactionDocumentRegistry,
    private readonly stopDeviceLayer: () => Promise<void>,
  ) {}

  init() {
    for (const [channel, answer] of Object.entries(this.#answers)) this.ipc.handle(channel, answer)
    this.ipc.atStart('get-locale', () => this.shell.app.locale())
  }

  /** Forgets the password that the main process keeps for the member. Called when the member signs out. */
  forgetPassword() {
    this.#signIn = undefined
  }

  readonly #answers: Answers = {
    'screen-scale-factor': async () => {
      const screens = await this.shell.app.screens()
      return screens.find(({ primary }) => primary)?.scaleFactor ?? 1
    },
    'get-all-windows': () => this.shell.windows().map(({ id, role }) => ({ id, name: role })),
    'open-dev-tools': (from, of) => {
      const id = of ? of.windowId : from.window.id
      const window = typeof id === 'number' ? this.#window(id) : this.shell.focusedWindow()
      return window?.openDevTools()
    },
    'close-window': async (from) => void (await this.#window(from.window.id)?.close()),
    'minimize-window': (from) => this.#window(from.window.id)?.setState('minimized'),
    'maximize-restore-window': (from) => {
      const window = this.#window(from.window.id)
      window?.setState(window.state === 'maximized' ? 'normal' : 'maximized')
    },
    'get-bus-channels': () => commandLineValue('bus')?.split(','),
    'relaunch-app': () => (this.#relaunch ??= this.#relaunchApp()),
    'open-external-url': (_, url) => {
      const allowed = resolveAllowedExternalUrl(url)
      if (!allowed) throw new Error('That address may not be opened')
      return this.shell.app.openExternal(allowed)
    },
    'aquire-transaction-lock': (from) => this.documents.acquire(from),
    'release-transaction-lock': (from, lease) => this.documents.release(from, lease),
    'clear-webview-session': () => this.shell.app.clearSession(),
    'encrypt-string': (_, text) => this.#protected(async (by) => (await by.encrypt(text)).toString('base64')),
    'decrypt-string': (_, encrypted) => this.#protected((by) => by.decrypt(Buffer.from(encrypted, 'base64'))),
    // The main process keeps the password in memory for the member's windows. Hosted web pages can't ask for it, as they have no document.
    'keep-password': (_, memberId, password) => void (this.#signIn = { memberId, password }),
    'get-password': (_, memberId) => (this.#signIn?.memberId === memberId ? this.#signIn.password : undefined),
  }

  #window(id: number) {
    return this.shell.windows().find((window) => window.id === id)
  }

  /** Restarts the application at once. It doesn't ask windows whether they can close, and doesn't wait for the sync worker. */
  async #relaunchApp() {
    await this.stopDeviceLayer().catch(() => {})
    this.shell.app.relaunch()
    this.shell.app.exit(0)
  }

  async #protected(work: (by: Protection) => Promise<string>): Promise<Encryption> {
    const { protection } = this.shell
    if (!(await protection.available())) return { ok: false, failure: 'encryption-unavailable' }
    return work(protection).then(
      (value) => ({ ok: true, value }),
      () => ({ ok: false, failure: 'cipher-rejected' }),
    )
  }
}
