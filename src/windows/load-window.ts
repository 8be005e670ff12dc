import type { WindowProgram } from './start-window'

/** Loads the code that all windows share, and starts a window. Loading takes long, so a process that only serves a page does without it. */
export async function loadWindow(load: () => Promise<WindowProgram>) {
  const start = await import('./start-window')
  await start.startWindow(load)
}
