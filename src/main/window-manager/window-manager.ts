import type { MainMessageBus } from '../../core/bus/main-message-bus'
import { systemClock } from '../../core/clock'
import { commandLineValue } from '../../core/command-line'
import { config } from '../../core/config'
import { resolveAllowedExternalUrl } from '../../core/external-url'
import type { NodeFileSystem } from '../../core/files/node-file-system'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import { SimpleEmitter } from '../../core/simple-emitter'
import type { app } from '../../platform/main/app'
import type { Screen } from '../../platform/main/screens'
import { createWindow, type Rectangle, type Window } from '../../platform/main/window'
import { startLanguage } from '../start-language'
import { defaultPlace, minimumSize, placeFor, primaryOf, screenOf, type WindowPlace } from './placement'
import { showWindow } from './reveal'
import { windowArguments } from './window-arguments'

const stateFile = 'window_state.json'
/** A window's place is stored when the window hasn't moved for this many milliseconds. */
const restAfter = 500

/**
 * Key under which the place is stored. The login window and the main window share it, as they replace each other at sign-in and sign-out.
 */
const stateKey = 'main'

/** Opens the login window and the main window at the place where the user last left them. */
export class WindowManager {
  /** Emits an event when a window has stopped moving, with the bounds of the screen on which it is now. */
  readonly restsOn = new SimpleEmitter<Rectangle>()
  /** Emits an event for each new window, before the window's page is loaded. */
  readonly opens = new SimpleEmitter<Window>()
  #places: Record<string, unknown> = {}
  #screens: readonly Screen[] = []
  #keepsPlace = true

  constructor(
    private readonly messageBus: MainMessageBus,
    private readonly fileSystem: NodeFileSystem,
    private readonly application: Pick<typeof app, 'screens' | 'on' | 'openExternal'>,
    private readonly log: TaggedLogger,
    private readonly clock = systemClock,
  ) {}

  /** Reads the list of screens and the stored places of windows. The browser must be running, as it knows the screens. */
  async init() {
    const look = async () => void (this.#screens = await this.application.screens())
    this.application.on('screens-changed', () => void look())
    await look()
    this.#places = this.#read()
  }

  /** Opens a window. The main window stays hidden until its page has something to show. */
  createWindow(role: 'login' | 'main'): Window {
    const isFirst = !(stateKey in this.#places)
    const { isMaximized, bounds } = placeFor(this.#places[stateKey], this.#screens)
    const state = isMaximized ? 'maximized' : 'normal'
    const background = role === 'login' ? '#da291c' : '#252525'
    const signInFrame = () => `sign-in/${startLanguage(this.fileSystem.resolveSync('container.sqlite', false))}.html`
    const firstFrame = role === 'login' ? signInFrame : undefined
    const window = createWindow(role, { bounds, minSize: minimumSize, background, firstFrame, args: windowArguments() })
    this.messageBus.attach(window)
    this.opens.emit(window)
    if (role === 'login') window.prepare(state)
    window.load()
    this.#followPlace(window)
    window.on('open', (url) => void this.#openOutside(url))
    window.once('ready', () => {
      if (role === 'login') void showWindow(window, state)
      if (devToolsWanted(role)) void window.openDevTools()
      if (isFirst) this.saveState({ isMaximized, bounds })
    })
    return window
  }

  /**
   * Turns off that the main window's place is stored. Used while it's a strip at the lower edge of the screen, as it shouldn't open like
   * that next time.
   */
  keepPlace(on: boolean) {
    this.#keepsPlace = on
  }

  saveState(place: Partial<WindowPlace>) {
    if (!this.#keepsPlace) return
    const before = this.#places[stateKey] ?? defaultPlace(primaryOf(this.#screens))
    this.#places[stateKey] = { ...(before as WindowPlace), ...place }
    try {
      // The places of windows are written to their file synchronously, because the process may end right after the window has closed.
      this.fileSystem.writeSync(stateFile, JSON.stringify(this.#places))
    } catch (error) {
      this.log.log('Error writing window states', error)
    }
  }

  #read(): Record<string, unknown> {
    const { fileSystem, log } = this
    const path = fileSystem.resolveSync(stateFile, false)
    if (!fileSystem.existsSync(stateFile)) return {}
    try {
      const places: unknown = JSON.parse(fileSystem.readSync(stateFile))
      if (typeof places === 'object' && places && !Array.isArray(places)) return places as Record<string, unknown>
      log.log(`Ignoring malformed ${path}`, places)
    } catch (error) {
      log.log(`Error loading ${path}`, error)
    }
    return {}
  }

  #followPlace(window: Window) {
    const save = () => {
      if (window.state === 'maximized') this.saveState({ isMaximized: true })
      if (window.state === 'normal') this.saveState({ isMaximized: false, bounds: window.bounds })
    }
    let cancel = () => {}
    window.on('state', (now) => now === 'maximized' && save())
    window.on('bounds', () => {
      cancel()
      cancel = this.clock.after(restAfter, () => {
        save()
        if (window.state === 'normal') this.restsOn.emit(screenOf(window.bounds, this.#screens).bounds)
      })
    })
    window.once('closed', () => {
      cancel()
      save()
      if (window.role === 'main') this.keepPlace(true)
    })
  }

  async #openOutside(url: string) {
    const allowed = resolveAllowedExternalUrl(url)
    if (!allowed) return this.log.log(`Refused to open an external URL outside the allowlist: ${url}`)
    await this.application.openExternal(allowed).catch((error) => this.log.log('Error opening external url', error))
  }
}

/**
 * Whether a window opens together with its developer tools. Never in a release. The main window does so while its screens come from a
 * development server, other windows if the command line names them: `--devtools=login,sync`.
 */
export function devToolsWanted(role: string, argv?: readonly string[], isRelease = config.isRelease): boolean {
  const wanted = commandLineValue('devtools', argv)
  const isMainInWork = role === 'main' && commandLineValue('remote', argv) !== undefined
  return !isRelease && (isMainInWork || wanted === '' || (wanted?.split(',').includes(role) ?? false))
}
