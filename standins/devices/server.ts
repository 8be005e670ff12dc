import { type AddressInfo, createServer, type Socket } from 'node:net'
import type { BluetoothDevice, Central } from './bluetooth-device'
import { type Answer, type Calls, type Event, type EventKind, type Request, readLines } from './link'
import { Simulation, signalStrength } from './simulation'

export interface RunningSimulation {
  readonly port: number
  /** Runs a command of `npm run simulator`, given as words, and returns the text to print. */
  tell(...words: string[]): string
  close(): Promise<void>
}

/** Starts the simulated rider and devices. Programs reach them on this port; port 0 takes any free one. */
export async function startSimulation(port = 0, simulation = new Simulation()): Promise<RunningSimulation> {
  const sockets = new Set<Socket>()
  const server = createServer((socket) => {
    sockets.add(socket)
    socket.once('close', () => sockets.delete(socket))
    serve(socket.setNoDelay(), simulation)
  })
  await new Promise<void>((resolve, reject) => server.once('error', reject).listen(port, '127.0.0.1', resolve)).catch((error) => {
    simulation.close()
    throw error
  })
  return {
    port: (server.address() as AddressInfo).port,
    tell: (...words) => simulation.tell(words),
    async close() {
      simulation.close()
      for (const socket of sockets) socket.destroy()
      await new Promise((resolve) => server.close(resolve))
    },
  }
}

/**
 * Serves one program that uses the simulated devices. When its connection ends, the devices that it had connected are disconnected, and no
 * others.
 */
function serve(socket: Socket, simulation: Simulation) {
  const send = (answer: Answer) => {
    // Disconnects a program that no longer reads its data, as if it were out of the devices' range.
    if (socket.writableLength > 1_000_000) socket.destroy()
    else socket.write(`${JSON.stringify(answer)}\n`)
  }
  let heard = new Set<EventKind>()
  const hear = (event: Event) => {
    if (!heard.has(event.event)) return
    // A program doesn't hear a device advertise itself while it's connected to that device.
    if (event.event !== 'advertisement' || !connected.has(event.data.id)) send(event)
  }

  const connected = new Map<string, BluetoothDevice>()
  const central: Central = {
    notified: (place, value) => send({ event: 'notification', data: { ...place, value: value.toString('hex') } }),
    dropped(id) {
      connected.delete(id)
      send({ event: 'disconnected', data: { id } })
    },
  }
  const peer = (id: string) => {
    const device = connected.get(id)
    if (!device) throw new Error(`${id} isn't connected`)
    return device
  }

  const calls: { [Name in keyof Calls]: (...args: Parameters<Calls[Name]>) => ReturnType<Calls[Name]> } = {
    hear(kinds) {
      heard = new Set(kinds)
      hear({ event: 'adapters', data: simulation.adapters })
      hear({ event: 'devices', data: simulation.states() })
    },
    connect(id) {
      const device = simulation.peripheral(id)
      device.connect(central)
      connected.set(id, device)
    },
    disconnect(id) {
      connected.get(id)?.disconnect(central)
      connected.delete(id)
    },
    discover: (id) => peer(id).discover(),
    read: (place) => peer(place.id).read(place).toString('hex'),
    write: (place, value, withoutResponse) => peer(place.id).write(central, place, Buffer.from(value, 'hex'), withoutResponse),
    subscribe: (place, on) => peer(place.id).subscribe(central, place, on),
    signalStrength: (id) => peer(id) && signalStrength(),
    acknowledge: (id, page) => simulation.acknowledge(id, Buffer.from(page, 'hex')),
    steer: (id, load) => simulation.steer(id, load),
    command: (device, text, load) => simulation.command(device, text, load),
    ride: () => simulation.ride(),
    tell: (words) => simulation.tell(words),
  }
  const answer = ({ id, call, args }: Request) => {
    try {
      if (!Object.hasOwn(calls, call)) throw new Error(`There is no call "${call}"`)
      send({ id, result: (calls[call] as (...args: unknown[]) => unknown)(...args) })
    } catch (error) {
      send({ id, error: (error as Error).message })
    }
  }

  simulation.on('event', hear)
  socket.on('close', () => {
    simulation.off('event', hear)
    for (const device of connected.values()) device.disconnect(central)
  })
  readLines(socket, (line) => {
    if (socket.destroyed) return
    try {
      answer(JSON.parse(line))
    } catch {
      // Input that isn't a call ends the connection, as a web page could send requests to this port too.
      socket.destroy()
    }
  })
}
