import type { WindowProgram } from './start-window'

/** What all windows share takes long to load. A process that only serves a page does without it, and a page connects meanwhile. */
export async function startWindow(load: () => Promise<WindowProgram>) {
  const start = await import('./start-window')
  await start.startWindow(load)
}
