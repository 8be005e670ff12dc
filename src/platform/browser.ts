import { EventEmitter } from 'node:events'

/** The one browser that shows all windows. It starts with the first window, and again after a crash. */
export class Browser extends EventEmitter<{ started: []; ended: [] }> {
  /** The browser's profile folder. Set before the start. */
  profile = ''
  /** The web application's address, whose scheme and host the pages share. Set before the first page loads. */
  webAddress = ''
  running = false

  /** Runs with a blank hidden window, which the first `createWindow` takes. */
  async start(): Promise<void> {
    throw new Error('The browser is not built yet')
  }

  /** A command of the DevTools protocol to the browser itself. */
  async send(_method: string, _params?: object): Promise<any> {}
}

export const browser = new Browser()
