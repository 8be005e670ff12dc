import { createConnection } from 'node:net'
import { networkInterfaces } from 'node:os'
import type { Duplex } from 'node:stream'
import type { Options, ResponsePacket } from 'multicast-dns'
import WebSocket from 'ws'

/** A connection to another program or to a device in the network. */
export interface Connection {
  /** Completes when the data has left this computer's buffers, and fails when it can't. */
  send(data: string | Uint8Array): Promise<void>
  close(): void
}

export interface ConnectionEvents<Data> {
  data(data: Data): void
  /** Once, also after `close`. */
  closed(): void
}

/** Something in the network that has told its name and address. */
export interface FoundService {
  /** "Trainer._kind._tcp.local" */
  readonly name: string
  readonly address: string
  /** Texts that it tells of itself, by their names in lower case. */
  readonly texts: Readonly<Record<string, string>>
}

/** Where a device is plugged in that speaks byte after byte. */
export interface SerialPortInfo {
  /** "COM3", "/dev/ttyACM0" */
  readonly path: string
  readonly manufacturer?: string
  /** Four hexadecimal digits. */
  readonly vendorId?: string
}

/** What we use of the package `serialport`. */
export interface SerialPorts {
  readonly SerialPort: {
    list(): Promise<SerialPortInfo[]>
    new (options: {
      path: string
      baudRate: number
      autoOpen: false
    }): Duplex & {
      readonly isOpen: boolean
      open(opened: (error: Error | null) => void): void
      close(closed: (error: Error | null) => void): void
    }
  }
}

/** Connections of a page run through its Node process: so they arrive in order with all else that it hears from there. */
export interface Connections {
  webSocket(address: string, events: ConnectionEvents<string>): Promise<Connection>
  tcp(host: string, port: number, events: ConnectionEvents<Uint8Array>): Promise<Connection>
  /** Whoever answers within the time. The type is like "_kind._tcp.local". */
  findServices(type: string, milliseconds: number): Promise<FoundService[]>
  /** Fails where the system can't tell. */
  serialPorts(): Promise<SerialPortInfo[]>
  serial(path: string, baudRate: number, events: ConnectionEvents<Uint8Array>): Promise<Connection>
}

/** Few processes use serial ports, so they load what serves them late. */
export const connectionsWith = (loadSerialPorts: () => Promise<SerialPorts>): Connections => ({
  webSocket(address, events) {
    return new Promise((resolve, reject) => {
      const socket = new WebSocket(address)
      socket.once('open', () => {
        socket.once('close', () => events.closed())
        resolve({
          send: (data) => new Promise((sent, failed) => socket.send(data, (error) => (error ? failed(error) : sent()))),
          close: () => socket.close(),
        })
      })
      socket.on('message', (data) => events.data(String(data)))
      // Later ones are followed by its close.
      socket.on('error', reject)
    })
  },

  tcp(host, port, events) {
    return new Promise((resolve, reject) => {
      const socket = createConnection({ host, port, noDelay: true })
      socket.once('connect', () => {
        socket.once('close', () => events.closed())
        resolve({
          send: (data) => new Promise((sent, failed) => socket.write(data, (error) => (error ? failed(error) : sent()))),
          close: () => socket.destroy(),
        })
      })
      socket.on('data', (data) => events.data(data))
      socket.on('error', reject)
    })
  },

  async findServices(type, milliseconds) {
    const found = await Promise.all(searchedAddresses().map((address) => ask(address, type, milliseconds)))
    return [...new Map(found.flat().map((service) => [service.name + service.address, service])).values()]
  },

  async serialPorts() {
    const { SerialPort } = await loadSerialPorts()
    return (await SerialPort.list()).map(({ path, manufacturer, vendorId }) => ({ path, manufacturer, vendorId }))
  },

  async serial(path, baudRate, events) {
    const { SerialPort } = await loadSerialPorts()
    const port = new SerialPort({ path, baudRate, autoOpen: false })
    port.on('data', (data) => events.data(data))
    // Those of an open port are followed by its close.
    port.on('error', () => {})
    await new Promise<void>((resolve, reject) => port.open((error) => (error ? reject(error) : resolve())))
    port.once('close', () => events.closed())
    return {
      send: (data) =>
        new Promise((sent, failed) => {
          // It would keep the data until it's opened again.
          if (!port.isOpen) return failed(new Error(`${path} is closed`))
          port.write(data, (error) => (error ? failed(error) : sent()))
        }),
      close: () => port.close(() => {}),
    }
  },
})

export const connections = connectionsWith(() => import('serialport'))

/** One question reaches the network of one address. Beside simulated radios real networks are none of our business. */
function searchedAddresses(): string[] {
  if (process.env.GF_RADIO) return ['127.0.0.1']
  const all = Object.values(networkInterfaces()).flatMap((addresses) => addresses ?? [])
  return all.filter(({ family }) => family === 'IPv4').map(({ address }) => address)
}

async function ask(address: string, type: string, milliseconds: number): Promise<FoundService[]> {
  // Few processes search.
  const { default: multicastDns } = await import('multicast-dns')
  return new Promise((resolve, reject) => {
    const found: FoundService[] = []
    // Bound to the address alone it would hear no answers.
    const dns = multicastDns({ interface: address, bind: '0.0.0.0' } as Options)
    dns.on('response', (packet) => found.push(...servicesIn(packet, type)))
    dns.on('error', (error) => {
      dns.destroy()
      reject(error)
    })
    dns.query(type, 'PTR')
    setTimeout(() => dns.destroy(() => resolve(found)), milliseconds)
  })
}

function servicesIn({ answers, additionals }: ResponsePacket, type: string): FoundService[] {
  const records = [...answers, ...additionals]
  return answers.flatMap((answer) => {
    if (answer.type !== 'PTR' || answer.name.toLowerCase() !== type.toLowerCase()) return []
    const host = records.find((record) => record.type === 'SRV' && record.name === answer.data)
    const target = host?.type === 'SRV' ? host.data.target : undefined
    const address = records.find((record) => record.type === 'A' && (!target || record.name === target))
    return address?.type === 'A' ? [{ name: answer.data, address: address.data, texts: textsOf(records, answer.data) }] : []
  })
}

function textsOf(records: readonly ResponsePacket['answers'][number][], name: string): Record<string, string> {
  const lines = records.flatMap((record) => (record.type === 'TXT' && record.name === name ? [record.data].flat() : []))
  return Object.fromEntries(lines.map(String).map((line) => [line.split('=')[0]!.toLowerCase(), line.slice(line.indexOf('=') + 1)]))
}
