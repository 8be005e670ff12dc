import { randomBytes } from 'node:crypto'
import type { AddressInfo } from 'node:net'
import { runInThisContext } from 'node:vm'
import { Worker } from 'node:worker_threads'
import { type WebSocket, WebSocketServer } from 'ws'
import { Link } from '../link'
import { type Machine, useMachine } from '../machine'
import { Channels, machineBase, type Programs, runProgram } from '../machine-base'
import {
  endLimit,
  type FromMain,
  type FromPage,
  type MachineBase,
  type MachineMembers,
  type ProcessMembers,
  type ToDatabase,
  type ToMain,
  type ToPage,
} from './calls'
import { DatabaseThread } from './database-thread'
import { outliveReaders } from './output'

interface DocumentProgram {
  programs: Programs
  members(base: MachineBase): ProcessMembers
}

/** The main function of every document's Node process. It runs the role's program, or serves the page that runs it. */
export async function serveDocument({ programs, members }: DocumentProgram) {
  outliveReaders()
  // An uncaught error is logged and doesn't end the process, because it holds the database of a running ride.
  process.on('unhandledRejection', (reason) => isEnding || console.error('Unhandled rejection:', reason))
  process.on('uncaughtException', (error) => console.error('Unhandled exception:', error))
  // Ctrl+C and a logout send these signals to all processes at once. Only the main process reacts to
  // them, and then ends the others in order.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => {})

  const pageOrigin = process.argv[3]
  const channels = new Channels()
  /** Steps that must be completed before the process exits. All of them run at the same time. */
  const endSteps: (() => unknown)[] = []
  let isEnding = false
  let connected!: (page: Link<ToPage>) => void
  const page = pageOrigin ? new Promise<Link<ToPage>>((resolve) => (connected = resolve)) : undefined

  const fromMain: FromMain = {
    hear(channel, args) {
      channels.hear(channel, args)
      void page?.then((page) => page.tell('hear', channel, args))
    },
    ping: async () => (await page)?.call('ping'),
    evaluate: (code) => runInThisContext(code),
    end: () => end(),
  }
  const main = new Link<ToMain>((text) => process.connected && process.send!(text), fromMain)
  process.on('message', (text: string) => main.take(text))
  const endAlone = () => {
    main.end('The main process is gone')
    end()
  }
  process.on('disconnect', endAlone)
  const toMain = {
    loaded: () => main.tell('loaded'),
    send: (channel: string, args: unknown[]) => main.tell('send', channel, args),
    invoke: (channel: string, args: unknown[]) => main.call('invoke', channel, args),
  }

  // The database thread loads while the main process answers the call `start`.
  const database = new DatabaseThread({ invoke: toMain.invoke })
  endSteps.push(() => database.end())
  // The main process may have ended while this program was loading.
  if (!process.connected) endAlone()
  const start = await main.call('start').catch((error) => {
    if (!isEnding) throw error
  })
  // The main process ended before it could answer, for example because there is no browser. It has reported the reason.
  if (!start) return
  const base = machineBase(start, channels, toMain)
  const own = members(base)
  if (!pageOrigin) {
    const link = new Link<ToDatabase>(database.post, {})
    database.hear((text) => link.take(text))
    useMachine({ ...base, ...own, sqlite: (path) => link.call('sqlite', path) })
    endWithMain()
    return runProgram(programs, channels).finally(toMain.loaded)
  }

  channels.programLoaded()
  const socket = await connection(pageOrigin, (address) => main.tell('listensAt', address))
  const fromPage: FromPage = { start: () => ({ start, members: own }), ...toMain }
  const link = new Link<ToPage>((text) => socket.send(text), fromPage, { methods: true })
  // Binary frames carry the calls between the page and the database thread. This process only passes them on.
  database.hear((text) => socket.send(Buffer.from(text)))
  socket.on('message', (data, isBinary) => {
    if (isBinary) database.post(String(data))
    else link.take(String(data))
  })
  socket.on('close', () => {
    link.end('The page is gone')
    end()
  })
  endSteps.push(() => link.settled())
  connected(link)

  function end() {
    if (isEnding) return
    isEnding = true
    // Kills this process if it can't end in time and the main process is gone, too. `process.exit` would wait for a running query.
    setTimeout(() => process.kill(process.pid, 'SIGKILL'), endLimit)
    // Waits until messages that arrived together with the end have been handled.
    setImmediate(async () => {
      main.giveUp('The document has ended')
      await Promise.allSettled(endSteps.map(async (step) => step()))
      process.exit()
    })
  }
}

/**
 * Kills this process soon after the main process has ended, even if its program hangs. Otherwise it could keep the database locked until
 * the computer is switched off. The check runs in a separate thread.
 */
function endWithMain() {
  const program = `setInterval(() => {
    try {
      process.kill(${process.ppid}, 0)
    } catch {
      setTimeout(() => process.kill(process.pid, 'SIGKILL'), ${endLimit})
    }
  }, 1000)`
  new Worker(program, { eval: true }).unref()
}

/** Completes when the page has connected. Only the page knows the random path, and no further connection is accepted. */
function connection(origin: string, tell: (address: string) => void) {
  const path = `/${randomBytes(24).toString('hex')}`
  const server = new WebSocketServer({
    host: '127.0.0.1',
    port: 0,
    perMessageDeflate: false,
    maxPayload: 2 ** 30,
    verifyClient: ({ origin: from, req }: { origin: string; req: { url?: string } }) => from === origin && req.url === path,
  })
  server.once('listening', () => tell(`ws://127.0.0.1:${(server.address() as AddressInfo).port}${path}`))
  return new Promise<WebSocket>((resolve, reject) => {
    server.once('error', reject)
    server.once('connection', (socket) => {
      server.close()
      resolve(socket)
    })
  })
}

/** Creates the `machine` of the main process and of tests. They have no main process to send messages to. */
export function standaloneMachine(members: MachineMembers, base: Partial<MachineBase> = {}): Machine {
  const alone = () => {
    throw new Error('Only documents have a main process to send to')
  }
  const entries = new Map<string, string | undefined>()
  const store = { get: (key: string) => entries.get(key), set: (key: string, value?: string) => void entries.set(key, value) }
  return { role: '', args: [], document: 0, atStart: {}, send: alone, invoke: alone, on: new Channels().on, store, ...base, ...members }
}
