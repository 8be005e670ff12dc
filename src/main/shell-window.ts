import { type Clock, systemClock } from '../core/clock'
import { resolveAllowedExternalUrl } from '../core/external-url'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import type { app } from '../platform/main/app'
import type { Site } from '../platform/main/site'
import { createWindow, type Rectangle, type Window } from '../platform/main/window'
import { handleBridgeConnect } from './page-bridge/connect'
import { bridgeScript } from './page-bridge/start-script'
import { minimumSize, primaryOf } from './window-manager/placement'

const size = { width: 1440, height: 900 }
/** Seconds until the page is loaded again after a failure. */
const retryAfter = 2
const mostRetries = 30

/** Window in which developers of the web application see their own page. The page can call the main process through `gfBridge`. */
export class ShellWindow {
  #retries = 0

  constructor(
    private readonly url: string,
    openDevTools: boolean,
    private readonly application: Pick<typeof app, 'version' | 'screens' | 'openExternal'>,
    private readonly log: Pick<TaggedLogger, 'log'>,
    private readonly clock: Pick<Clock, 'after'> = systemClock,
    readonly window: Pick<Window, 'on' | 'once' | 'load' | 'show' | 'setBounds' | 'openDevTools' | 'closed'> & {
      createSite(...options: Parameters<Window['createSite']>): Pick<Site, 'on'>
    } = createWindow('shell', { minSize: minimumSize, background: '#111111' }),
  ) {
    const { origin } = new URL(url)
    const site = window.createSite({
      shows: (address) => address.startsWith('data:') || isLoopback(address) || new URL(address).origin === origin,
      trusts: isLoopback,
    })
    handleBridgeConnect(window, site, url, application.version, log)
    window.once('ready', () => {
      window.show()
      if (openDevTools) void window.openDevTools()
    })
    window.on('open', (address) => void this.#openOutside(address))
    site.on('left', async (address) => {
      if (!(await this.#openOutside(address))) log.log(`Shell blocked a navigation to ${address}`)
    })
    site.on('failed', (address, error) => this.#failed(address, error))
    site.on('arrived', (address) => {
      if (!address.startsWith('data:')) this.#retries = 0
    })
    void application.screens().then((screens) => window.setBounds(inMiddleOf(primaryOf(screens).workArea)))
    this.#load()
  }

  #load() {
    this.window.load(this.url, bridgeScript + shellScript)
  }

  #failed(address: string, error: string) {
    this.log.log(`Shell failed to load ${address}: ${error}`)
    if (this.#retries >= mostRetries) return this.window.load(shellUnavailablePage(this.url, error))
    this.#retries++
    this.window.load(shellUnavailablePage(this.url, error, retryAfter))
    this.clock.after(retryAfter * 1000, () => this.window.closed || this.#load())
  }

  /** Opens an address in the system's browser. Returns false if the application may not open such an address. */
  async #openOutside(address: string) {
    const allowed = resolveAllowedExternalUrl(address)
    if (!allowed) return false
    await this.application.openExternal(allowed).catch((error) => this.log.log(`Shell could not open ${allowed} in the browser:`, error))
    return true
  }
}

/**
 * Whether the address is that of a server on this computer. Certificates of such servers are trusted though no authority has signed them.
 */
export function isLoopback(address: string) {
  if (!URL.canParse(address)) return false
  const { protocol, hostname } = new URL(address)
  return /^https?:$/.test(protocol) && /^(localhost|\[::1\]|127(\.\d{1,3}){3})$/.test(hostname)
}

function inMiddleOf(area: Rectangle): Rectangle {
  const width = Math.min(size.width, area.width)
  const height = Math.min(size.height, area.height)
  return { x: area.x + Math.round((area.width - width) / 2), y: area.y + Math.round((area.height - height) / 2), width, height }
}

/**
 * Error page for developers whose server can't be reached. It says when the next attempt follows or, without `retrySeconds`, that there
 * will be none.
 */
export const shellUnavailablePage = (url: string, error: string, retrySeconds?: number) =>
  `data:text/html;charset=utf-8,${encodeURIComponent(`<!doctype html>
<title>Shell unavailable</title>
<style>
  body { margin: 0; padding: 15vh 10vw; background: #111; color: #eee; font: 16px/1.5 sans-serif; overflow-wrap: anywhere }
  code { color: #ffb4a8 }
</style>
<h1>Can't reach the shell</h1>
<p><code>${escaped(url)}</code> failed to load: <code>${escaped(error)}</code></p>
<p>Start the GlimmerFennWeb playground, then leave this window open.</p>
<p>${
    retrySeconds === undefined
      ? 'Stopped retrying — quit and relaunch once the playground is up.'
      : `Retrying every ${retrySeconds}s — this window will connect on its own.`
  }</p>`)}`

const escaped = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')

/**
 * Script that defines `gfShell`, which tells the developers' page the operating system and whether the window is in full screen. Colours
 * for the title bar are accepted but ignored, as the system draws it.
 */
const shellScript = `
  const fullScreen = matchMedia('(display-mode: fullscreen)')
  const shell = {
    platform: ${JSON.stringify(process.platform)},
    isFullScreen: () => fullScreen.matches,
    onFullScreenChange(listener) {
      const hear = ({ matches }) => {
        try {
          listener(matches)
        } catch (error) {
          console.error('A window.gfShell.onFullScreenChange listener threw:', error)
        }
      }
      fullScreen.addEventListener('change', hear)
      return () => fullScreen.removeEventListener('change', hear)
    },
    setTitleBarColors() {},
  }
  Object.defineProperty(globalThis, 'gfShell', { value: Object.freeze(shell) })
`
