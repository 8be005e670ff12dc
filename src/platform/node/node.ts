import { randomBytes } from 'node:crypto'
import type { AddressInfo } from 'node:net'
import { runInThisContext } from 'node:vm'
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

/**
 * The main function of the Node process that each load of a window has. If the window has a page, this process works for it. Otherwise it
 * runs the window's program itself.
 */
export async function serveDocument({ programs, members }: DocumentProgram) {
  outliveReaders()
  // An uncaught error is logged, but doesn't end the process, because a ride that is running needs its database.
  process.on('unhandledRejection', (reason) => isEnding || console.error('Unhandled rejection:', reason))
  process.on('uncaughtException', (error) => console.error('Unhandled exception:', error))
  // When the user presses Ctrl+C or logs out of the computer, the system tells all processes at once to end. This one ignores that: the
  // main process ends all others in the right order.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => {})

  const pageOrigin = process.argv[3]
  const channels = new Channels()
  /** What must be done before this process exits, such as closing databases. All of it runs at the same time. */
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
  // The main process may just have ended, and then sending fails. That is ignored, because the 'disconnect' event follows.
  const main = new Link<ToMain>((text) => process.connected && process.send!(text, () => {}), fromMain)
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

  // The thread for databases is started first, so that it loads while the main process answers the call `start`.
  const database = new DatabaseThread({ invoke: toMain.invoke })
  endSteps.push(() => database.end())
  // The main process may have ended while this program was loading. Then this process ends, too.
  if (!process.connected) endAlone()
  const start = await main.call('start').catch((error) => {
    if (!isEnding) throw error
  })
  // The main process has ended without an answer, for example because there is no browser. It has told the user why.
  if (!start) return
  const base = machineBase(start, channels, toMain)
  const own = members(base)
  if (!pageOrigin) {
    const link = new Link<ToDatabase>(database.post, {})
    database.hear((text) => link.take(text))
    useMachine({ ...base, ...own, sqlite: (path) => link.call('sqlite', path) })
    link.tell('endWith', process.ppid)
    return runProgram(programs, channels).finally(toMain.loaded)
  }

  channels.programLoaded()
  const socket = await connection(pageOrigin, (address) => main.tell('listensAt', address))
  const fromPage: FromPage = { start: () => ({ start, members: own }), ...toMain }
  const link = new Link<ToPage>((text) => socket.send(text), fromPage, { methods: true })
  // Binary messages from the page are calls to the thread of the databases. This process only passes them on.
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
    // Kills this process if it doesn't end in time. Usually the main process does that, but it may be gone. `process.exit` would wait for a
    // running query.
    setTimeout(() => process.kill(process.pid, 'SIGKILL'), endLimit)
    // Before this process ends, messages that arrived at the same moment are still handled.
    setImmediate(async () => {
      main.giveUp('The document has ended')
      await Promise.allSettled(endSteps.map(async (step) => step()))
      process.exit()
    })
  }
}

/**
 * Waits for the page to connect to this Node process. Only the page knows the random path of the address, and no second connection is
 * accepted.
 */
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

/** Creates `machine` for the main process itself and for tests, where there is no main process to which messages could be sent. */
export function standaloneMachine(members: MachineMembers, base: Partial<MachineBase> = {}): Machine {
  const alone = () => {
    throw new Error('Only documents have a main process to send to')
  }
  const entries = new Map<string, string | undefined>()
  const store = { get: (key: string) => entries.get(key), set: (key: string, value?: string) => void entries.set(key, value) }
  return { role: '', args: [], document: 0, atStart: {}, send: alone, invoke: alone, on: new Channels().on, store, ...base, ...members }
}
