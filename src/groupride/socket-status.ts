import type { SocketStatus } from './room-service/client'

/**
 * Ports of the service that connects the riders of a group: one for the list of groups, two for the groups themselves (each uses one of
 * them), and one to which an application connects first.
 */
export const roomServicePorts = [19090, 19091, 19092, 19093] as const

/** Records how connections open and close while the member joins a group ride, to find out later whether a firewall blocks them. */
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

  /** Records that the connection to a port has opened, closed or failed. */
  collect(port: number, status: SocketStatus) {
    if (this.isCollecting && this.ports.includes(port)) this.statusLog.push({ port, status })
  }

  /** Ports to which a connection was opened and properly closed again. */
  get previouslyConnectedPorts(): number[] {
    return this.#portsThatEndWith('ESTABLISHED', 'LAST_ACK')
  }

  get currentlyConnectedPorts(): number[] {
    return this.#portsThatEndWith('ESTABLISHED')
  }

  /** Ports that didn't answer. */
  get failedPorts(): number[] {
    return this.#portsThatEndWith('SYN_SENT')
  }

  /**
   * True if no connection that joining a group ride needs was blocked. It uses three ports one after the other, and closes the first two
   * connections.
   */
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
