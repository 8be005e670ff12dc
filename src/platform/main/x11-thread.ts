// The program of the thread that talks to the X server, which manages windows on Linux. `x-windows.ts` starts the thread.
import { parentPort } from 'node:worker_threads'
import { Link } from '../link'
import { xCalls } from './x11'

// An uncaught error is logged, but doesn't end the thread. Without the thread, no window could be shown any more.
process.on('unhandledRejection', (reason) => console.error('Unhandled rejection:', reason))
process.on('uncaughtException', (error) => console.error('Unhandled exception:', error))

const link = new Link((text) => parentPort!.postMessage(text), xCalls)
parentPort!.on('message', (text: string) => link.take(text))
