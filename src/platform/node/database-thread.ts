// SQLite stops its thread for as long as it works, and a document's Node process also has rides to write and sensors to listen to.
// So a thread of that process has the databases. Who works with them, the page or the role's program, has a link of its own to it.
import { once } from 'node:events'
import { MessageChannel, type MessagePort, parentPort, Worker, workerData } from 'node:worker_threads'
import { Link } from '../link'
import type { Machine, SqliteFile } from '../machine'
import { programPath } from '../programs'
import type { FromDatabase, ToDatabase } from './calls'

const program = programPath('sqlite-thread')

/** The process's end of the thread. */
export class DatabaseThread {
  readonly #worker: Worker
  #isEnding = false

  constructor(main: FromDatabase) {
    const { port1, port2 } = new MessageChannel()
    linkOver(port1, main)
    this.#worker = new Worker(program, { workerData: port2, transferList: [port2] })
    // What fails there is reported there. Without memory it ends, as any process does.
    this.#worker.once('error', (error) => console.error('The thread of the databases has ended:', error))
    this.#worker.once('exit', () => this.#isEnding || process.exit(1))
  }

  /** Both carry the texts of the link. */
  post = (text: string) => this.#worker.postMessage(text)
  hear = (listener: (text: string) => void) => this.#worker.on('message', listener)

  /** Completes when what was asked until now is done and no file is open any more. */
  async end() {
    this.#isEnding = true
    this.#worker.postMessage(null)
    await once(this.#worker, 'exit')
  }
}

/** The thread's program. What `open` opens can ask the main process for the right to write. */
export function serveDatabases(open: (path: string, main: Pick<Machine, 'invoke'>) => SqliteFile) {
  // As in the rest of the process, one failure doesn't end everything else.
  process.on('unhandledRejection', (reason) => console.error('Unhandled rejection:', reason))
  process.on('uncaughtException', (error) => console.error('Unhandled exception:', error))
  const main = linkOver(workerData, {})
  const files: SqliteFile[] = []
  const near: ToDatabase = {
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
