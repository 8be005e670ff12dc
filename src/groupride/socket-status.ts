import type { SocketStatus } from './room-service/client'

/** Through which of them the room service lets an application in. One of the middle two is for the room itself. */
export const roomServicePorts = [19090, 19091, 19092, 19093] as const

/** Follows the connections to the room service while a room is joined, to tell later whether something on the way blocks them. */
export class SocketStatusCollector {
  isCollecting = false
  readonly statusLog: { port: number; status: SocketStatus }[] = []

  constructor(readonly ports: readonly number[] = roomServicePorts) {}

  startCollecting() {
    this.isCollecting = true
    this.statusLog.length = 0
  }

  stopCollecting() {
    this.isCollecting = false
  }

  /** A connection has come to this point. */
  collect(port: number, status: SocketStatus) {
    if (this.isCollecting && this.ports.includes(port)) this.statusLog.push({ port, status })
  }

  /** Connected, and closed again in order. */
  get previouslyConnectedPorts(): number[] {
    return this.#portsThatEndWith('ESTABLISHED', 'LAST_ACK')
  }

  get currentlyConnectedPorts(): number[] {
    return this.#portsThatEndWith('ESTABLISHED')
  }

  /** Nobody answered. */
  get failedPorts(): number[] {
    return this.#portsThatEndWith('SYN_SENT')
  }

  /** The way into a room leads over three ports, of which two are left behind. */
  get isWayOpen(): boolean {
    const { previouslyConnectedPorts: before, currentlyConnectedPorts: now } = this
    const [lobby, room, otherRoom, name] = roomServicePorts
    return (
      this.failedPorts.length <= 1 && before.includes(lobby) && before.includes(name) && (now.includes(room) || now.includes(otherRoom))
    )
  }

  #portsThatEndWith(...end: SocketStatus[]): number[] {
    if (this.isCollecting) {
      console.error('use the stopCollecting() method before attempting to access results')
      return []
    }
    return this.ports.filter((port) => {
      const seen = this.statusLog.filter((one) => one.port === port).map(({ status }) => status)
      return seen.length >= end.length && end.every((status, at) => seen[seen.length - end.length + at] === status)
    })
  }
}
