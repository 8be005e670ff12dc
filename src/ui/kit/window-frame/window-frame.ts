import { actionBound, makeObservable, observable } from 'mobx'
import { createContext } from 'react'
import { SimpleEmitter } from '../../../core/simple-emitter'
import { closeWindow, maximizeRestoreWindow, minimizeWindow, openDevTools } from '../../../core/window-calls'

/** Controls of the window around the screens. */
export interface WindowFrame {
  /** True while the window has the focus. */
  readonly focused: boolean
  handleMinimize(): void
  handleMaximizeRestore(): void
  /** Reports an attempt to close the window, and closes it unless that's blocked. */
  handleClose(): void
  handleOpenDevTools(): void
  handleThemeToggle(): void
  /** While true, the window can't be closed or reloaded. */
  readonly isCloseBlocked: boolean
  /** Keeps the window from closing. It stays blocked until each object that was passed as `by` has released it. */
  setCloseBlocked(isBlocked: boolean, by?: object): void
  /** Fires at each attempt to close the window, in whatever way. */
  readonly closeEvents: Pick<SimpleEmitter, 'subscribe'>
}

const nothing = () => {}

/** Outside of a `TitleBar`, these controls do nothing. */
export const TitleBarContext = createContext<WindowFrame>({
  focused: true,
  handleMinimize: nothing,
  handleMaximizeRestore: nothing,
  handleClose: nothing,
  handleOpenDevTools: nothing,
  handleThemeToggle: nothing,
  isCloseBlocked: false,
  setCloseBlocked: nothing,
  closeEvents: new SimpleEmitter(),
})

export class PageWindowFrame implements WindowFrame {
  focused = true
  readonly closeEvents = new SimpleEmitter()
  readonly #blockers = new Set<object>()

  constructor(readonly handleThemeToggle: () => void) {
    makeObservable(this, { focused: observable, setFocused: actionBound })
  }

  get isCloseBlocked(): boolean {
    return this.#blockers.size > 0
  }

  /** Follows the window's focus. Returns a function that ends this. */
  follow = () => {
    const listening = new AbortController()
    addEventListener('focus', () => this.setFocused(true), listening)
    addEventListener('blur', () => this.setFocused(false), listening)
    return () => {
      listening.abort()
      for (const blocker of this.#blockers) this.setCloseBlocked(false, blocker)
    }
  }

  setFocused(focused: boolean) {
    this.focused = focused
  }

  setCloseBlocked(isBlocked: boolean, by: object = this) {
    if (isBlocked) this.#blockers.add(by)
    else this.#blockers.delete(by)
    if (this.isCloseBlocked) addEventListener('beforeunload', this.#refuse)
    else removeEventListener('beforeunload', this.#refuse)
  }

  handleMinimize = () => void minimizeWindow()
  handleMaximizeRestore = () => void maximizeRestoreWindow()
  handleOpenDevTools = () => void openDevTools()

  handleClose = () => {
    this.closeEvents.emit()
    if (!this.isCloseBlocked) void closeWindow()
  }

  readonly #refuse = (event: BeforeUnloadEvent) => {
    event.preventDefault()
    this.closeEvents.emit()
  }
}
