import { actionBound, makeObservable, observable } from 'mobx'
import { createContext } from 'react'
import { SimpleEmitter } from '../../../core/simple-emitter'
import { closeWindow, maximizeRestoreWindow, minimizeWindow, openDevTools } from '../../../core/window-calls'

/** The window around the screens. */
export interface WindowFrame {
  /** It is the one that the member works with. */
  readonly focused: boolean
  handleMinimize(): void
  handleMaximizeRestore(): void
  /** Tells that somebody wants to close the window, and does it unless that's blocked. */
  handleClose(): void
  handleOpenDevTools(): void
  handleThemeToggle(): void
  /** Then nothing closes or reloads the window. */
  readonly isCloseBlocked: boolean
  /** It stays blocked until all have released it who block it. */
  setCloseBlocked(isBlocked: boolean, by?: object): void
  /** Each attempt to close the window, however it was made. */
  readonly closeEvents: Pick<SimpleEmitter, 'subscribe'>
}

const nothing = () => {}

/** Outside of a `TitleBar` all this does nothing. */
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

  /** Answers a function that ends this. */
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
