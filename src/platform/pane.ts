import { setTimeout as delay } from 'node:timers/promises'
import type { Protocol } from 'devtools-protocol'
import type { ShownPage } from './shown-pages'
import type { Rectangle, WindowEvents, WindowLook, WindowState } from './window'
import * as x11 from './x11'

type Bounds = Protocol.Browser.Bounds
type PaneEvent = 'state' | 'bounds' | 'focus' | 'blur'
type Emit = (...event: { [E in PaneEvent]: [E, ...WindowEvents[E]] }[PaneEvent]) => unknown

/** The browser tells nothing of place, state and focus, so it is asked this often, in milliseconds. */
const lookEvery = 250

/**
 * A window as the screen has it: place, state and look. Hidden means minimised, for the page must go on running. What is
 * asked for before the window has opened, or while it still changes, is carried out afterwards; the latest wish counts.
 */
export class Pane {
  focused = false
  readonly #opening: Promise<ShownPage>
  readonly #emit: Emit
  readonly #inTaskbar: boolean
  #page: ShownPage | undefined
  #state: WindowState = 'hidden'
  #bounds: Rectangle
  #minSize: { width: number; height: number }
  #wantedState: WindowState | undefined
  /** Kept until the window is neither hidden nor maximised. */
  #wantedBounds: Rectangle | undefined
  #wantsFocus = false
  #settling = false
  /** What a minimised window is for the application. */
  #minimised: 'hidden' | 'minimized' = 'hidden'
  #shownAs: WindowState = 'normal'
  #lastBounds: Rectangle | undefined
  #askedFocus = false
  #looks: Promise<unknown> = Promise.resolve()
  #isRevealed = false

  constructor(opening: Promise<ShownPage>, { bounds, minSize, frame, taskbar }: WindowLook, emit: Emit) {
    this.#opening = opening
    this.#emit = emit
    this.#inTaskbar = taskbar ?? true
    this.#bounds = bounds ?? { x: 0, y: 0, width: 0, height: 0 }
    this.#minSize = minSize ?? { width: 0, height: 0 }
    this.#wantedBounds = bounds
    if (frame === false) this.setFrame(false)
    opening.then((page) => this.#begin(page)).catch(() => {})
  }

  get state() {
    return this.#wantedState ?? this.#state
  }

  get bounds() {
    return (fillsScreen(this.state) ? undefined : this.#wantedBounds) ?? this.#bounds
  }

  /** In front of the others, with the keyboard. */
  show() {
    if (isMinimised(this.state)) this.setState(this.#shownAs)
    this.focus()
  }

  setState(state: WindowState) {
    if (isMinimised(state) && !isMinimised(this.state)) this.#shownAs = this.state
    this.#wantedState = state
    void this.#settle()
  }

  setBounds(bounds: Rectangle) {
    this.#wantedBounds = bounds
    void this.#settle()
  }

  setMinSize(width: number, height: number) {
    this.#minSize = { width, height }
  }

  focus() {
    this.#wantsFocus = true
    void this.#settle()
  }

  setOnTop(on: boolean) {
    this.#onX((window) => x11.setOnTop(window, on))
  }

  setFrame(on: boolean) {
    this.#onX((window) => x11.setFrame(window, on))
  }

  setBoxes(boxes: readonly Rectangle[], takeMouse?: boolean) {
    this.#onX(async (window, { session }) => {
      const { result } = await session.send('Runtime.evaluate', { expression: 'devicePixelRatio' })
      const pixels = (length: number) => Math.round(length * result.value)
      const scaled = boxes.map(({ x, y, width, height }) => ({ x: pixels(x), y: pixels(y), width: pixels(width), height: pixels(height) }))
      await x11.setBoxes(window, scaled, takeMouse)
    })
  }

  /** Only the X server can do these; elsewhere the window stays an ordinary one. */
  #onX(change: (window: number, page: ShownPage) => Promise<unknown>) {
    this.#looks = this.#looks
      .then(() => this.#opening)
      .then((page) => page.xWindow && change(page.xWindow, page))
      .catch(() => {}) // The window is gone.
  }

  async #begin(page: ShownPage) {
    this.#page = page
    const timer = setInterval(() => void this.#look(), lookEvery)
    void page.session.gone.then(() => clearInterval(timer))
    this.#settling = true
    if (!this.#wantedBounds) this.#bounds = (await this.#ask(page)).bounds
    await this.#reach(page, 'hidden')
    this.#settling = false
    await this.#settle()
  }

  /** Brings the window to what is wanted, even if that changes meanwhile. */
  async #settle() {
    const page = this.#page
    if (!page || this.#settling) return
    this.#settling = true
    try {
      while (this.#wantedState || (this.#wantedBounds && this.#state === 'normal')) {
        const state = this.#wantedState ?? this.#state
        await this.#reach(page, state)
        if (this.#wantedState === state) this.#wantedState = undefined
        const bounds = this.#wantedBounds
        if (state !== 'normal' || !bounds) continue
        await this.#place(page, bounds)
        if (this.#wantedBounds === bounds) this.#wantedBounds = undefined
      }
    } catch {
      // The window is gone.
    }
    this.#settling = false
    if (this.#wantsFocus && !isMinimised(this.#state)) page.session.tell('Page.bringToFront')
    this.#wantsFocus = false
    await this.#look()
  }

  async #reach(page: ShownPage, state: WindowState) {
    if (isMinimised(state)) this.#minimised = state
    else await this.#reveal()
    const inTaskbar = this.#inTaskbar && state !== 'hidden'
    this.#onX((window) => x11.setInTaskbar(window, inTaskbar))
    const goal = state === 'hidden' ? 'minimized' : state
    // Without a window manager some states are never reached.
    for (let tries = 0; tries < 20; tries++) {
      const { windowState } = await this.#ask(page)
      if (windowState === goal) break
      const onlyToNormal = windowState === 'minimized' || windowState === 'fullscreen'
      await this.#set(page, { windowState: onlyToNormal ? 'normal' : goal })
      await delay(50)
    }
    this.#know(state)
  }

  /** It has been unseen since it opened. */
  async #reveal() {
    if (this.#isRevealed) return
    this.#isRevealed = true
    this.#onX(x11.reveal)
    await this.#looks
  }

  /** A window that has just been restored often loses the place it is given, so it must be seen there twice. */
  async #place(page: ShownPage, bounds: Rectangle) {
    for (let tries = 0, held = 0; tries < 10 && held < 2; tries++) {
      held = isSame((await this.#ask(page)).bounds, bounds) ? held + 1 : 0
      if (held === 0) {
        const { x: left, y: top, width, height } = grown(bounds, await frameOf(page), -1)
        await this.#set(page, { left, top, width, height })
      }
      if (held === 2) this.#rest(bounds)
      else await delay(25)
    }
  }

  async #look() {
    const page = this.#page
    if (!page || this.#settling) return
    void this.#lookAtFocus(page)
    const now = await this.#ask(page).catch(() => undefined)
    if (!now || this.#settling) return

    const state = now.windowState === 'minimized' ? this.#minimised : now.windowState!
    // Some window managers bring a new window up again.
    if (!isMinimised(state) && !this.#isRevealed) return this.setState('hidden')
    // The user has brought a hidden window up.
    if (!isMinimised(state)) this.#minimised = 'minimized'
    this.#know(state)
    // The place that it was given while it filled the screen.
    if (state === 'normal' && this.#wantedBounds) return this.#settle()

    // Window managers let windows fly to their place, so one counts when it's seen twice.
    const { bounds } = now
    const rests = this.#lastBounds && isSame(bounds, this.#lastBounds)
    this.#lastBounds = bounds
    if (!rests || isMinimised(state)) return
    this.#rest(bounds)
    const { width, height } = this.#minSize
    if (bounds.width < width || bounds.height < height)
      this.setBounds({ ...bounds, width: Math.max(bounds.width, width), height: Math.max(bounds.height, height) })
  }

  /** Only the page knows, and it may be too busy to answer. */
  async #lookAtFocus({ session }: ShownPage) {
    if (this.#askedFocus) return
    this.#askedFocus = true
    const answer = await session.send('Runtime.evaluate', { expression: 'document.hasFocus()' }).catch(() => undefined)
    this.#askedFocus = false
    const focused = answer?.result.value === true
    if (focused === this.focused) return
    this.focused = focused
    this.#emit(focused ? 'focus' : 'blur')
  }

  #know(state: WindowState) {
    const before = this.#state
    this.#state = state
    if (state !== before) this.#emit('state', state, before)
  }

  #rest(bounds: Rectangle) {
    const before = this.#bounds
    this.#bounds = bounds
    if (!isSame(bounds, before)) this.#emit('bounds', bounds, before)
  }

  async #ask(page: ShownPage): Promise<{ windowState: Bounds['windowState']; bounds: Rectangle }> {
    const { bounds } = await page.browser.send('Browser.getWindowBounds', { windowId: page.window })
    const { left: x = 0, top: y = 0, width = 0, height = 0, windowState } = bounds
    return { windowState, bounds: grown({ x, y, width, height }, await frameOf(page), 1) }
  }

  async #set({ browser, window }: ShownPage, bounds: Bounds) {
    await browser.send('Browser.setWindowBounds', { windowId: window, bounds })
  }
}

const isMinimised = (state: WindowState) => state === 'hidden' || state === 'minimized'
const fillsScreen = (state: WindowState) => state === 'maximized' || state === 'fullscreen'
/** A window's bounds hold its frame too. The browser leaves out what the window manager draws, and so would put title bars above the screen. */
const frameOf = async ({ xWindow }: ShownPage) => (xWindow ? x11.frameOf(xWindow) : { left: 0, right: 0, top: 0, bottom: 0 })
const grown = ({ x, y, width, height }: Rectangle, { left, right, top, bottom }: Awaited<ReturnType<typeof frameOf>>, by: 1 | -1) => ({
  x: x - by * left,
  y: y - by * top,
  width: width + by * (left + right),
  height: height + by * (top + bottom),
})
const isSame = (a: Rectangle, b: Rectangle) => a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height
