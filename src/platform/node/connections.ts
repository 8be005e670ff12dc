import { createConnection } from 'node:net'
import { networkInterfaces } from 'node:os'
import type { Duplex } from 'node:stream'
import type { Options, ResponsePacket } from 'multicast-dns'
import WebSocket from 'ws'

/** An open connection to a program or device, through the network or a serial port. */
export interface Connection {
  /** Completes when the data has left this computer's buffers. Fails if the data can't be sent. */
  send(data: string | Uint8Array): Promise<void>
  close(): void
}

export interface ConnectionEvents<Data> {
  data(data: Data): void
  /** Called once when the connection has closed, also after `close()`. */
  closed(): void
}

/** A service on the network that has announced its name and address. */
export interface FoundService {
  /** Full name of the service, such as "Trainer._kind._tcp.local". */
  readonly name: string
  readonly address: string
  /** Properties that the service announces, by their names in lower case. */
  readonly texts: Readonly<Record<string, string>>
}

/** A serial port of this computer, to which a device may be connected. */
export interface SerialPortInfo {
  /** Path that opens the port, such as "COM3" or "/dev/ttyACM0". */
  readonly path: string
  readonly manufacturer?: string
  /** USB id of the device's manufacturer: four hexadecimal digits. */
  readonly vendorId?: string
}

/** The part of the package `serialport` that is used here. */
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

/**
 * Opens connections and finds devices. A page's connections run through its Node process, so their data arrives
 * in order with everything else from there.
 */
export interface Connections {
  webSocket(address: string, events: ConnectionEvents<string>): Promise<Connection>
  tcp(host: string, port: number, events: ConnectionEvents<Uint8Array>): Promise<Connection>
  /** Searches the local network for services of a type such as "_kind._tcp.local". Returns those that answer within `milliseconds`. */
  findServices(type: string, milliseconds: number): Promise<FoundService[]>
  /** Lists the computer's serial ports. Fails if the system can't tell them. */
  serialPorts(): Promise<SerialPortInfo[]>
  serial(path: string, baudRate: number, events: ConnectionEvents<Uint8Array>): Promise<Connection>
}

/** Creates `machine.connections`. The package for serial ports is loaded when it's first used, because few processes need it. */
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
      // An error of an open socket is followed by a 'close' event, so `reject` has no effect then.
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
    // An error of an open port is followed by a 'close' event.
    port.on('error', () => {})
    await new Promise<void>((resolve, reject) => port.open((error) => (error ? reject(error) : resolve())))
    port.once('close', () => events.closed())
    return {
      send: (data) =>
        new Promise((sent, failed) => {
          // A closed port would keep the data and send it when it's opened again.
          if (!port.isOpen) return failed(new Error(`${path} is closed`))
          port.write(data, (error) => (error ? failed(error) : sent()))
        }),
      close: () => port.close(() => {}),
    }
  },
})

export const connections = connectionsWith(() => import('serialport'))

/**
 * IPv4 addresses of this computer, one for each network to search. With simulated radios
 * (`GF_RADIO`), only this computer itself is searched.
 */
function searchedAddresses(): string[] {
  if (process.env.GF_RADIO) return ['127.0.0.1']
  const all = Object.values(networkInterfaces()).flatMap((addresses) => addresses ?? [])
  return all.filter(({ family }) => family === 'IPv4').map(({ address }) => address)
}

async function ask(address: string, type: string, milliseconds: number): Promise<FoundService[]> {
  // Loaded only when needed, because few processes search the network.
  const { default: multicastDns } = await import('multicast-dns')
  return new Promise((resolve, reject) => {
    const found: FoundService[] = []
    // A socket that is bound to a single address would receive no answers.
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
