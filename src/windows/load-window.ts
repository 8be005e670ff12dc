import type { WindowProgram } from './start-window'

/**
 * Loads the code that all windows share only now, as that takes long. A process that only serves a page doesn't need it, and a page can
 * connect meanwhile.
 */
export async function loadWindow(load: () => Promise<WindowProgram>) {
  const start = await import('./start-window')
  await start.startWindow(load)
}
