import { randomBytes } from 'node:crypto'
import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import { type WebSocket, WebSocketServer } from 'ws'

/** A message that the web service sends by itself to applications and hosted pages, for example after a change on another computer. */
export interface HubMessage {
  name: string
  params?: object
  owner?: string
  version?: number
  created?: string
  sent?: string
  environmentName?: string
}

/** Each message over the connection ends with this character. Several messages may arrive at once. */
const end = '\u001e'
const pingTime = 15_000
const tokenTime = 60 * 60_000

/**
 * Applications only receive messages with the name that they derive from the web service's address. For this service it can be the name of
 * the public one or of a developer's own, so each message is sent with both.
 */
const environments = ['prod01', 'localdev']

enum Kind {
  Invocation = 1,
  Completion = 3,
  Ping = 6,
  Close = 7,
}

/**
 * Sends messages to applications and hosted pages at once, over connections that stay open. Each connection belongs to the member who asked
 * for it, and gets messages for this member only.
 */
export class Hub {
  readonly #server = new WebSocketServer({ noServer: true })
  readonly #tokens = new Map<string, { member: number; until: number }>()
  readonly #connections = new Map<WebSocket, number>()
  readonly #pings: NodeJS.Timeout

  constructor(private readonly now: () => number) {
    this.#pings = setInterval(() => {
      for (const socket of this.#connections.keys()) write(socket, { type: Kind.Ping })
    }, pingTime).unref()
  }

  /** Returns a token with which an application can open connections for one hour. After that it has to ask for a new one. */
  negotiate(member: number): string {
    const token = randomBytes(24).toString('base64url')
    for (const [old, { until }] of this.#tokens) if (until < this.now()) this.#tokens.delete(old)
    this.#tokens.set(token, { member, until: this.now() + tokenTime })
    return token
  }

  connect(request: IncomingMessage, socket: Duplex, head: Buffer, token: string | undefined) {
    const known = token === undefined ? undefined : this.#tokens.get(token)
    if (!known || known.until < this.now()) {
      socket.end('HTTP/1.1 401 Unauthorized\r\nConnection: close\r\n\r\n')
      return
    }
    this.#server.handleUpgrade(request, socket, head, (connection) => this.#welcome(connection, known.member))
  }

  /** Sends a message to all connected applications and pages of a member. Returns the number of connections. */
  send(member: number, message: HubMessage, event: 'receive' | 'test' = 'receive'): number {
    const time = new Date(this.now()).toISOString()
    const names = message.environmentName ? [message.environmentName] : environments
    const sockets = [...this.#connections].filter(([, owner]) => owner === member)
    for (const [socket] of sockets) {
      for (const environmentName of names) {
        const sent = { owner: String(member), version: 1, created: time, params: {}, ...message, sent: time, environmentName }
        write(socket, { type: Kind.Invocation, target: `${event}-${environmentName}`, arguments: [sent] })
      }
    }
    return sockets.length
  }

  /** Breaks off all connections to applications and pages, as a lost network does. */
  drop() {
    for (const socket of this.#server.clients) socket.terminate()
  }

  close() {
    clearInterval(this.#pings)
    for (const socket of this.#connections.keys()) write(socket, { type: Kind.Close, allowReconnect: true })
    for (const socket of this.#server.clients) socket.close()
    this.#server.close()
  }

  #welcome(socket: WebSocket, member: number) {
    socket.on('error', () => socket.terminate())
    socket.on('close', () => this.#connections.delete(socket))
    socket.on('message', (data) => {
      for (const text of String(data).split(end).filter(Boolean)) this.#read(socket, member, text)
    })
  }

  #read(socket: WebSocket, member: number, text: string) {
    let message: any
    try {
      message = JSON.parse(text)
    } catch {
      write(socket, { type: Kind.Close, error: 'Messages are JSON' })
      socket.close()
      return
    }
    if (!this.#connections.has(socket)) {
      const known = message.protocol === 'json' && message.version === 1
      write(socket, known ? {} : { error: 'The handshake must ask for the protocol "json", version 1' })
      if (known) this.#connections.set(socket, member)
      else socket.close()
    } else if (message.type === Kind.Close) socket.close()
    else if (message.type === Kind.Invocation && message.invocationId)
      write(socket, { type: Kind.Completion, invocationId: message.invocationId, error: `The hub has no method "${message.target}"` })
  }
}

function write(socket: WebSocket, message: object) {
  socket.send(JSON.stringify(message) + end)
}
