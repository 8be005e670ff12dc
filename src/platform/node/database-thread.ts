// SQLite blocks its thread while it works. But a document's Node process must also write rides and listen to sensors in that time. So its
// databases are open in a separate thread. The code that uses them, in the page or in the Node process, has its own `Link` to this thread.
import { once } from 'node:events'
import { MessageChannel, type MessagePort, parentPort, Worker, workerData } from 'node:worker_threads'
import { Link } from '../link'
import type { Machine, SqliteFile } from '../machine'
import { programPath } from '../programs'
import { endLimit, type FromDatabase, type ToDatabase } from './calls'

const program = programPath('sqlite-thread')

/** Starts and ends the thread in which databases are open. This class runs in the main thread of the same process. */
export class DatabaseThread {
  readonly #worker: Worker
  #isEnding = false

  constructor(main: FromDatabase) {
    const { port1, port2 } = new MessageChannel()
    linkOver(port1, main)
    this.#worker = new Worker(program, { workerData: port2, transferList: [port2] })
    // Exceptions are logged in the thread of the databases, and don't end it. If it ends nevertheless, for example without memory, the
    // whole process ends.
    this.#worker.once('error', (error) => console.error('The thread of the databases has ended:', error))
    this.#worker.once('exit', () => this.#isEnding || process.exit(1))
  }

  /** `post` sends texts to the thread of the databases, and `hear` receives its texts. Both are for a `Link`. */
  post = (text: string) => this.#worker.postMessage(text)
  hear = (listener: (text: string) => void) => this.#worker.on('message', listener)

  /** Ends the thread of the databases. Completes when all earlier calls are done and all files are closed. */
  async end() {
    this.#isEnding = true
    this.#worker.postMessage(null)
    await once(this.#worker, 'exit')
  }
}

/**
 * The main function of the thread in which databases are open. `open` opens a database, and can ask the main process for the write lock.
 */
export function serveDatabases(open: (path: string, main: Pick<Machine, 'invoke'>) => SqliteFile) {
  // An uncaught error is logged, but doesn't end the thread of the databases.
  process.on('unhandledRejection', (reason) => console.error('Unhandled rejection:', reason))
  process.on('uncaughtException', (error) => console.error('Unhandled exception:', error))
  const main = linkOver(workerData, {})
  const files: SqliteFile[] = []
  const near: ToDatabase = {
    endWith(processId) {
      const timer = setInterval(() => {
        try {
          process.kill(processId, 0)
        } catch {
          clearInterval(timer)
          setTimeout(() => process.kill(process.pid, 'SIGKILL'), endLimit)
        }
      }, 1000)
    },
    sqlite(path) {
      const file = open(path, { invoke: (channel, ...args) => main.call('invoke', channel, args) })
      files.push(file)
      return file
    },
  }
  const user = new Link((text) => parentPort!.postMessage(text), near, { methods: true })
  parentPort!.on('message', async (text: string | null) => {
    if (text !== null) return user.take(text)
    await Promise.allSettled([user.settled(), ...files.map((file) => file.close())])
    process.exit()
  })
}

function linkOver(port: MessagePort, near: Partial<FromDatabase>) {
  const link = new Link<FromDatabase>((text) => port.postMessage(text), near)
  port.on('message', (text: string) => link.take(text))
  return link
}
