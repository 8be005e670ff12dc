import { Worker } from 'node:worker_threads'
import { Link } from '../link'
import { programPath } from '../programs'
import type { xCalls } from './x11'

let link: Link<typeof xCalls> | undefined

/**
 * The thread that talks to the X server, started when first needed. The main process is busy for long moments while it starts, and a
 * window that opened then would be visible before it's concealed.
 */
export function xWindows(): Link<typeof xCalls> {
  link ??= startThread()
  return link
}

function startThread() {
  const worker = new Worker(programPath('x11-thread'))
  const started = new Link<typeof xCalls>((text) => worker.postMessage(text), {})
  worker.on('message', (text: string) => started.take(text))
  // Until the thread has answered for the first time, it may be the only thing that keeps this process running. Later the browser does.
  worker.once('message', () => worker.unref())
  worker.on('error', (error) => console.error('The thread of the X windows has failed:', error))
  // The next call starts a new thread, because some windows may still be concealed.
  worker.once('exit', () => {
    link = undefined
    started.end('The thread of the X windows has ended')
  })
  return started
}
