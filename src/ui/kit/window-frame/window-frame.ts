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
  /** While blocked, nothing closes or reloads the window. */
  setCloseBlocked(isBlocked: boolean): void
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
  setCloseBlocked: nothing,
  closeEvents: new SimpleEmitter(),
})

export class PageWindowFrame implements WindowFrame {
  focused = true
  isCloseBlocked = false
  readonly closeEvents = new SimpleEmitter()

  constructor(readonly handleThemeToggle: () => void) {
    makeObservable(this, { focused: observable, isCloseBlocked: observable, setFocused: actionBound, setCloseBlocked: actionBound })
  }

  /** Answers a function that ends this. */
  follow = () => {
    const listening = new AbortController()
    addEventListener('focus', () => this.setFocused(true), listening)
    addEventListener('blur', () => this.setFocused(false), listening)
    return () => {
      listening.abort()
      this.setCloseBlocked(false)
    }
  }

  setFocused(focused: boolean) {
    this.focused = focused
  }

  setCloseBlocked(isBlocked: boolean) {
    this.isCloseBlocked = isBlocked
    if (isBlocked) addEventListener('beforeunload', this.#refuse)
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
