import { randomUUID } from 'node:crypto'
import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import { type WebSocket, WebSocketServer } from 'ws'
import { type Clock, systemClock } from '../../src/core/clock'
import type { MediaNews, MediaRequest, RemoteClient } from '../../src/groupride/media/protocol'
import { watchSilence } from './silence'

export const mediaPath = '/media'

/** Maximum size of a rider's message in bytes. The longest ones describe a connection for sound and pictures, and have a few thousand. */
const maxPayload = 64 * 1024

/** What a token allows: it's for one rider's application and one group. */
interface Pass extends Omit<RemoteClient, 'tag'> {
  channelId: string
}

interface Client extends Pass {
  tag: string
  tell(news: MediaNews): void
  drop(): void
}

/**
 * Introduces the riders of a group to each other, so that they can exchange sound and pictures. After that their computers are connected
 * directly.
 */
export class MediaChannels {
  readonly #server = new WebSocketServer({ noServer: true, maxPayload })
  readonly #passes = new Map<string, Pass>()
  readonly #clients = new Map<string, Client>()

  constructor(
    private readonly log: (line: string) => void = () => {},
    private readonly clock: Clock = systemClock,
  ) {}

  /** Returns a token with which this rider's application can register here once. */
  admit(pass: Pass): string {
    const token = randomUUID()
    this.#passes.set(token, pass)
    return token
  }

  connect(request: IncomingMessage, socket: Duplex, head: Buffer) {
    this.#server.handleUpgrade(request, socket, head, (connection) => this.#welcome(connection))
  }

  /** Breaks off all connections to this service. Riders still see and hear each other, as their computers are connected directly. */
  drop() {
    for (const socket of this.#server.clients) socket.terminate()
  }

  close() {
    this.drop()
    this.#server.close()
  }

  #welcome(socket: WebSocket) {
    const tell = (news: MediaNews) => socket.send(JSON.stringify(news))
    const heard = watchSilence(socket, () => tell({ tell: 'ping' }), this.clock)
    let client: Client | undefined
    socket.on('error', () => socket.terminate())
    socket.on('close', () => client && this.#clients.get(client.clientId) === client && this.#clients.delete(client.clientId))
    socket.on('message', (data) => {
      heard()
      try {
        const message: MediaRequest = JSON.parse(String(data))
        if (message.ask === 'register') {
          const pass = this.#passes.get(message.token)
          this.#passes.delete(message.token)
          if (!pass || client) return socket.close(1008)
          client = { ...pass, tag: String(message.tag), tell, drop: () => socket.terminate() }
          this.#enter(client)
        } else if (client) this.#hear(client, message)
      } catch (error) {
        this.log(`A message can't be used: ${error}`)
        socket.close(1007)
      }
    })
  }

  #enter(client: Client) {
    for (const before of this.#others(client)) {
      const isSameComputer = before.userId === client.userId && before.deviceId === client.deviceId
      // The same computer is still registered: the application has restarted before this service noticed the end of its previous
      // connection.
      if (isSameComputer) this.#leave(before)
    }
    this.#clients.get(client.clientId)?.drop()
    this.#clients.set(client.clientId, client)
    const others = this.#others(client)
    client.tell({ tell: 'registered', others: others.map(asRemote), iceServers: [] })
    for (const other of others) other.tell({ tell: 'came', client: asRemote(client) })
  }

  #hear(client: Client, message: MediaRequest) {
    if (message.ask === 'leave') this.#leave(client)
    if (message.ask !== 'pass') return
    const { to, description } = message
    const other = this.#others(client).find(({ clientId }) => clientId === to)
    if (other) other.tell({ tell: 'passed', from: client.clientId, description })
    else client.tell({ tell: 'absent', connection: description.connection })
  }

  #leave(client: Client) {
    this.#clients.delete(client.clientId)
    client.drop()
    for (const other of this.#others(client)) other.tell({ tell: 'left', clientId: client.clientId })
  }

  /** Other clients in the same channel. */
  #others({ channelId, clientId }: Client) {
    return [...this.#clients.values()].filter((other) => other.channelId === channelId && other.clientId !== clientId)
  }
}

const asRemote = ({ clientId, userId, deviceId, tag }: Client): RemoteClient => ({ clientId, userId, deviceId, tag })
