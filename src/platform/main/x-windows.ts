import { Worker } from 'node:worker_threads'
import { Link } from '../link'
import { programPath } from '../programs'
import type { xCalls } from './x11'

let link: Link<typeof xCalls> | undefined

/**
 * The thread that talks to the X server. The main process is busy for long moments while it starts, and a window that opened then
 * would be seen before it's concealed.
 */
export function xWindows(): Link<typeof xCalls> {
  link ??= startThread()
  return link
}

function startThread() {
  const worker = new Worker(programPath('x11-thread'))
  const started = new Link<typeof xCalls>((text) => worker.postMessage(text), {})
  worker.on('message', (text: string) => started.take(text))
  // Until its first answer, the thread may be all that keeps this process running. Later the browser does.
  worker.once('message', () => worker.unref())
  worker.on('error', (error) => console.error('The thread of the X windows has failed:', error))
  // The next call starts another, for windows that are still concealed.
  worker.once('exit', () => {
    link = undefined
    started.end('The thread of the X windows has ended')
  })
  return started
}
