import type { WindowProgram } from './start-window'

/**
 * Starts the program of a window, together with the code that all windows share. That code is imported only here, because it loads slowly:
 * a Node process that only serves a page doesn't need it.
 */
export async function loadWindow(load: () => Promise<WindowProgram>) {
  const start = await import('./start-window')
  await start.startWindow(load)
}
