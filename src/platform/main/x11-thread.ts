// Started by `x-windows.ts`.
import { parentPort } from 'node:worker_threads'
import { Link } from '../link'
import { xCalls } from './x11'

// One failure doesn't end everything else: without this thread no window could be shown any more.
process.on('unhandledRejection', (reason) => console.error('Unhandled rejection:', reason))
process.on('uncaughtException', (error) => console.error('Unhandled exception:', error))

const link = new Link((text) => parentPort!.postMessage(text), xCalls)
parentPort!.on('message', (text: string) => link.take(text))
