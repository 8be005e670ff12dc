import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import { type WebSocket, WebSocketServer } from 'ws'
import { type Clock, systemClock } from '../../src/core/clock'
import { type Throttled, throttled } from '../../src/core/throttle'
import {
  type ActorRecord,
  type ClientMessage,
  type JoinRequest,
  type Properties,
  type RoomRecord,
  RoomRefusal,
  type ServiceMessage,
  type Station,
  stations,
  type Visitor,
} from '../../src/groupride/room-service/protocol'
import { watchSilence } from './silence'

/** Maximum size of a rider's message in bytes. Most have a few lines of text. */
const maxPayload = 64 * 1024
/**
 * Minimum time in milliseconds between two updates of the list of rooms that riders see. The list contains the state of each room's host,
 * which changes every second.
 */
const listPause = 1000

interface Client {
  visitor: Visitor
  tell(message: ServiceMessage): void
  /** Breaks off the rider's connection, as a lost network does. */
  drop(): void
}

interface Seat extends ActorRecord {
  userId: string
  groups: Set<number> | 'all'
  /** The rider's connection; undefined while it's lost and the rider may still return. */
  client: Client | undefined
  giveUp: () => void
}

export const stationAt = (path: string) => (Object.keys(stations) as Station[]).find((station) => path === `/rooms/${station}`)

/**
 * Service with rooms for riding together, in which the riders of a workout exchange messages. All riders of a room get its messages in the
 * same order.
 */
export class Rooms {
  readonly #server = new WebSocketServer({ noServer: true, maxPayload })
  readonly #rooms = new Map<string, MeetingRoom>()
  readonly #lobby = new Set<Client>()
  readonly #listChanged: Throttled<[]>

  constructor(
    private readonly log: (line: string) => void = () => {},
    private readonly clock: Clock = systemClock,
  ) {
    const tellLobby = () => {
      for (const client of this.#lobby) client.tell({ tell: 'rooms', rooms: this.#listFor(client) })
    }
    this.#listChanged = throttled(tellLobby, listPause, clock)
  }

  connect(request: IncomingMessage, socket: Duplex, head: Buffer, station: Station, query: string) {
    const visitor = Object.fromEntries(new URLSearchParams(query)) as unknown as Visitor
    this.#server.handleUpgrade(request, socket, head, (connection) => this.#welcome(connection, station, visitor))
  }

  /** Breaks off the connections of riders with this name, who may reconnect. Returns the number of connections. */
  cutOff(name: string): number {
    const cut = [...this.#rooms.values()].flatMap(({ seats }) => seats).filter((seat) => seat.name === name && seat.client)
    for (const { client } of cut) client!.drop()
    return cut.length
  }

  /** Breaks off all connections. */
  drop() {
    for (const socket of this.#server.clients) socket.terminate()
  }

  close() {
    for (const room of this.#rooms.values()) room.close()
    this.#listChanged.cancel()
    this.drop()
    this.#server.close()
  }

  #welcome(socket: WebSocket, station: Station, visitor: Visitor) {
    const client: Client = {
      visitor,
      tell: (message) => socket.send(JSON.stringify(message)),
      drop: () => socket.terminate(),
    }
    const heard = watchSilence(socket, () => client.tell({ tell: 'ping' }), this.clock)
    let room: MeetingRoom | undefined
    socket.on('error', () => socket.terminate())
    socket.on('close', () => {
      this.#lobby.delete(client)
      room?.suspend(client)
    })
    socket.on('message', (data) => {
      heard()
      try {
        const message: ClientMessage = JSON.parse(String(data))
        if (message.ask === 'join') {
          const found = this.#find(message, visitor)
          if (!(found instanceof MeetingRoom)) client.tell(found)
          else if (station === 'lobby') client.tell({ tell: 'welcome' })
          else if (station === 'room' && !room) (room = found).enter(message, client)
        } else room?.hear(client, message)
      } catch (error) {
        this.log(`A message can't be used: ${error}`)
        socket.close(1007)
      }
    })
    if (station !== 'lobby') return
    this.#lobby.add(client)
    client.tell({ tell: 'rooms', rooms: this.#listFor(client) })
  }

  /** Finds the room that a rider asks to enter, or returns a message with the reason why that isn't possible. */
  #find(request: JoinRequest, visitor: Visitor): MeetingRoom | ServiceMessage {
    const refused = (code: number, message: string): ServiceMessage => ({ tell: 'refused', code, message })
    const key = keyOf(visitor, request.room)
    const room = this.#rooms.get(key)
    if (room) {
      const hasSeat = room.seats.some(({ userId }) => userId === visitor.userId)
      if (hasSeat && !request.rejoin) return refused(RoomRefusal.JoinFailedPeerAlreadyJoined, 'You are in this room already')
      if (!hasSeat && room.isFull) return refused(RoomRefusal.Full, 'The room is full')
      return room
    }
    if (!request.createIfNotExists) return refused(RoomRefusal.NotFound, `There is no room "${request.room}"`)
    const made = new MeetingRoom(request, this.clock, this.log, this.#listChanged, () => this.#rooms.delete(key))
    this.#rooms.set(key, made)
    return made
  }

  #listFor({ visitor }: Client): RoomRecord[] {
    return [...this.#rooms].filter(([key, { record }]) => key === keyOf(visitor, record.name)).map(([, { record }]) => record)
  }
}

const keyOf = ({ application, version, region }: Visitor, room: string) => JSON.stringify([application, version, region, room])

class MeetingRoom {
  readonly seats: Seat[] = []
  #lastNumber = 0
  /** Number of the rider who leads the room: the first one until that one leaves. It's 0 while no rider is connected. */
  #master = 0
  readonly #properties: Properties
  #stopWaiting = () => {}

  constructor(
    private readonly request: JoinRequest,
    private readonly clock: Clock,
    private readonly log: (line: string) => void,
    private readonly changed: () => void,
    private readonly end: () => void,
  ) {
    this.#properties = { ...request.options.customGameProperties }
    this.#closeWhenEmpty()
  }

  get isFull() {
    const { maxPlayers } = this.request.options
    return !!maxPlayers && this.seats.length >= maxPlayers
  }

  get record(): RoomRecord {
    const { room: name, options } = this.request
    const playerCount = this.seats.filter(({ client }) => client).length
    return { name, playerCount, maxPlayers: options.maxPlayers ?? 0, isOpen: true, isVisible: true, properties: this.#properties }
  }

  enter({ name, properties }: JoinRequest, client: Client) {
    const { userId } = client.visitor
    const isCreated = !this.#lastNumber
    let seat = this.seats.find((taken) => taken.userId === userId)
    if (seat) {
      const earlier = seat.client
      seat.giveUp()
      Object.assign(seat, { client, name, properties, isSuspended: false })
      earlier?.drop()
    } else {
      const actorNr = ++this.#lastNumber
      seat = { actorNr, name, properties, userId, client, isSuspended: false, groups: new Set(), giveUp: () => {} }
      this.seats.push(seat)
    }
    this.#stopWaiting()
    this.#chooseMaster()
    this.#print(seat, 'joined')
    const actors = this.seats.map(recordOf)
    client.tell({ tell: 'joined', actorNr: seat.actorNr, isCreated, master: this.#master, properties: this.#properties, actors })
    this.#tell({ tell: 'actor', change: 'join', actor: recordOf(seat), master: this.#master }, seat)
    this.changed()
  }

  /** Notes that a rider's connection is lost, and keeps the rider's place in the room for some time. */
  suspend(client: Client) {
    const seat = this.#seatOf(client)
    if (!seat) return
    Object.assign(seat, { client: undefined, isSuspended: true })
    this.#chooseMaster()
    this.#print(seat, 'is cut off')
    this.#tell({ tell: 'actor', change: 'suspend', actor: recordOf(seat), master: this.#master })
    seat.giveUp = this.clock.after(this.request.options.suspendedPlayerLiveTime ?? 0, () => this.#leave(seat))
    this.changed()
  }

  hear(client: Client, message: ClientMessage) {
    const seat = this.#seatOf(client)
    if (!seat) return
    const { actorNr } = seat
    switch (message.ask) {
      case 'leave':
        return this.#leave(seat)
      case 'raise': {
        const { code, content, targetActors, interestGroup } = message
        this.#print(seat, `${code}${targetActors ? ` to ${targetActors}` : ''} ${JSON.stringify(content) ?? ''}`)
        const hears = (other: Seat) => {
          if (targetActors) return targetActors.includes(other.actorNr)
          return other !== seat && (!interestGroup || other.groups === 'all' || other.groups.has(interestGroup))
        }
        for (const other of this.seats.filter(hears)) other.client?.tell({ tell: 'event', code, content, actorNr })
        return
      }
      case 'actor-properties':
        Object.assign(seat.properties, message.properties)
        return this.#tell({ tell: 'actor-properties', actorNr, properties: message.properties }, seat)
      case 'room-properties':
        Object.assign(this.#properties, message.properties)
        // A changed value of the room is sent to all riders, also to the one who changed it: if two riders change it at the same time, all
        // must end with the same value.
        this.#tell({ tell: 'room-properties', properties: message.properties })
        return this.changed()
      case 'groups': {
        const { leave, join } = message
        const left = leave?.length === 0 ? [] : [...(seat.groups === 'all' ? [] : seat.groups)].filter((group) => !leave?.includes(group))
        seat.groups = join?.length === 0 ? 'all' : new Set([...left, ...(join ?? [])])
      }
    }
  }

  close() {
    this.#stopWaiting()
    for (const { giveUp } of this.seats) giveUp()
    this.seats.length = 0
  }

  #leave(seat: Seat) {
    seat.giveUp()
    this.seats.splice(this.seats.indexOf(seat), 1)
    this.#chooseMaster()
    this.#print(seat, 'left')
    this.#tell({ tell: 'left', actorNr: seat.actorNr, master: this.#master })
    this.#closeWhenEmpty()
    this.changed()
  }

  #chooseMaster() {
    const present = this.seats.filter(({ client }) => client).map(({ actorNr }) => actorNr)
    if (!present.includes(this.#master)) this.#master = present.length ? Math.min(...present) : 0
  }

  #closeWhenEmpty() {
    if (this.seats.length) return
    this.#stopWaiting = this.clock.after(this.request.options.emptyRoomLiveTime ?? 0, () => {
      this.end()
      this.changed()
    })
  }

  #seatOf(client: Client) {
    return this.seats.find((seat) => seat.client === client)
  }

  #tell(message: ServiceMessage, except?: Seat) {
    for (const seat of this.seats) if (seat !== except) seat.client?.tell(message)
  }

  #print({ actorNr, name }: Seat, what: string) {
    this.log(`${this.request.room} ${actorNr} ${name}: ${what}`)
  }
}

const recordOf = ({ actorNr, name, properties, isSuspended }: Seat): ActorRecord => ({ actorNr, name, properties, isSuspended })
