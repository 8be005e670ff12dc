import { Worker } from 'node:worker_threads'
import { Link } from '../link'
import { programPath } from '../programs'
import type { xCalls } from './x11'

let link: Link<typeof xCalls> | undefined

/**
 * The thread that talks to the X server, which manages windows on Linux. It's started when first needed. It has to make new windows
 * invisible before the user sees them, and the main process would be too busy for that while it starts.
 */
export function xWindows(): Link<typeof xCalls> {
  link ??= startThread()
  return link
}

function startThread() {
  const worker = new Worker(programPath('x11-thread'))
  const started = new Link<typeof xCalls>((text) => worker.postMessage(text), {})
  worker.on('message', (text: string) => started.take(text))
  // Until the thread has answered for the first time, nothing else may keep this process running. After that the browser does.
  worker.once('message', () => worker.unref())
  worker.on('error', (error) => console.error('The thread of the X windows has failed:', error))
  // If the thread has ended, the next call starts a new one. Some windows may still be invisible, and only the thread can show them.
  worker.once('exit', () => {
    link = undefined
    started.end('The thread of the X windows has ended')
  })
  return started
}
