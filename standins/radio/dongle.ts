import type { Advertisement, Simulator } from '../devices/link'
import { type Attribute, attributesOf, attributeType, uuidBytes } from './attributes'

/** Result codes of the Bluetooth dongle, with the numbers of its manual. Codes from 0x0400 on come from the connected device. */
const result = {
  success: 0,
  invalidParameter: 0x0180,
  wrongState: 0x0181,
  outOfMemory: 0x0182,
  notRecognized: 0x0184,
  notConnected: 0x0186,
  connectionTimeout: 0x0208,
  endedByHost: 0x0216,
  invalidHandle: 0x0401,
  readNotPermitted: 0x0402,
  writeNotPermitted: 0x0403,
  unlikelyError: 0x040e,
} as const

/**
 * Events that the dongle sends. Each is named by two numbers: that of its group and its own. The answer to a command has the command's two
 * numbers.
 */
const event = {
  protocolError: [0, 6],
  status: [3, 0],
  disconnected: [3, 4],
  procedureCompleted: [4, 1],
  groupFound: [4, 2],
  informationFound: [4, 4],
  attributeValue: [4, 5],
  scanResponse: [6, 0],
} as const

/** Tells the computer why the dongle sends a device's value. */
const valueType = { read: 0, notify: 1, indicate: 2, readByType: 3 }

const maxConnections = 3
const randomAddress = 1
const notBonded = 0xff
const longestAdvertisement = 31

/** Commands to the dongle. Each is named by two numbers: that of its group and its own. */
const command = {
  hello: '0 1',
  getInfo: '0 8',
  disconnect: '3 0',
  getSignalStrength: '3 1',
  readByGroupType: '4 1',
  readByType: '4 2',
  findInformation: '4 3',
  readByHandle: '4 4',
  attributeWrite: '4 5',
  writeCommand: '4 6',
  discover: '6 2',
  connectDirect: '6 3',
  endProcedure: '6 4',
}

interface Link {
  readonly id: string
  readonly attributes: Attribute[]
  /** True while the Bluetooth device reads or writes a value or lists its services; it can do only one of these at a time. */
  isBusy: boolean
}

type Field = Buffer | number
type Respond = (...fields: Field[]) => void

/** Simulates the chip of a Bluetooth dongle. The dongle does the radio work by itself and takes commands over a serial port. */
export class BluetoothDongle {
  /** Connections by their handles. */
  readonly #links = new Map<number, Link>()
  #isScanning = false
  /** The connection that the dongle begins as soon as it hears the device. */
  #connecting?: { id: string; handle: number; parameters: Buffer; isHeard?: boolean }
  #unread = Buffer.alloc(0)

  /** @param toHost Sends bytes to the computer. */
  constructor(
    private readonly toHost: (packet: Buffer) => void,
    private readonly simulator: Simulator,
  ) {
    simulator.on('advertisement', (advertisement) => {
      if (this.#connecting?.id === advertisement.id) void this.#connect()
      if (this.#isScanning) this.#report(advertisement)
    })
    simulator.on('notification', ({ id, service, characteristic, value }) => {
      const [handle, link] = this.#find(id) ?? []
      const attribute = link?.attributes.find(({ type, place }) => {
        return place?.service === service && place.characteristic === characteristic && type !== attributeType.configuration
      })
      if (!attribute) return
      const why = attribute.properties!.includes('indicate') ? valueType.indicate : valueType.notify
      this.#value(handle!, attribute, why, Buffer.from(value, 'hex'))
    })
    simulator.on('disconnected', ({ id }) => {
      const [handle] = this.#find(id) ?? []
      if (handle !== undefined) this.#end(handle, result.connectionTimeout)
    })
  }

  /** Handles bytes from the computer, which may contain several commands or a part of one. */
  write(bytes: Buffer) {
    this.#unread = Buffer.concat([this.#unread, bytes])
    while (this.#unread.length >= 4) {
      const end = 4 + this.#unread[1]!
      // Every command to the dongle begins with the byte 0.
      const isCommand = this.#unread[0] === 0
      if (isCommand && this.#unread.length < end) return
      const packet = this.#unread.subarray(0, end)
      this.#unread = this.#unread.subarray(isCommand ? end : 1)
      if (isCommand) this.#take(packet[2]!, packet[3]!, packet.subarray(4))
    }
  }

  #take(group: number, number: number, parameters: Buffer) {
    const [length, run] = this.#commands[`${group} ${number}`] ?? []
    if (!run) return this.#tell(event.protocolError, word(result.notRecognized))
    if (parameters.length < length!) return this.#tell(event.protocolError, word(result.invalidParameter))
    run((...fields) => this.#send(0, group, number, fields), parameters)
  }

  /** Functions that carry out the dongle's commands, each with the minimum length of the command's parameters. */
  readonly #commands: { [name: string]: [length: number, run: (respond: Respond, parameters: Buffer) => void] } = {
    [command.hello]: [0, (respond) => respond()],
    // The dongle answers that it has firmware 1.3.2, build 122.
    [command.getInfo]: [0, (respond) => respond(word(1), word(3), word(2), word(122), word(3), 1, 1)],

    [command.discover]: [
      1,
      (respond) => {
        const isFree = !this.#isScanning && !this.#connecting
        this.#isScanning ||= isFree
        respond(word(isFree ? result.success : result.wrongState))
      },
    ],
    [command.endProcedure]: [
      0,
      (respond) => {
        const isRunning = this.#isScanning || this.#connecting !== undefined
        this.#isScanning = false
        this.#connecting = undefined
        respond(word(isRunning ? result.success : result.wrongState))
      },
    ],
    [command.connectDirect]: [
      15,
      (respond, parameters) => {
        const id = Buffer.from(parameters.subarray(0, 6)).reverse().toString('hex')
        const handle = [...Array(maxConnections).keys()].find((handle) => !this.#links.has(handle))
        if (this.#connecting || this.#find(id)) return respond(word(result.wrongState), 0)
        if (handle === undefined) return respond(word(result.outOfMemory), 0)
        // The dongle stops its search for devices, as it can't search and connect at the same time.
        this.#isScanning = false
        this.#connecting = { id, handle, parameters: Buffer.from(parameters) }
        respond(word(result.success), handle)
      },
    ],
    [command.disconnect]: [
      1,
      (respond, [handle]) => {
        const link = this.#links.get(handle!)
        respond(handle!, word(link ? result.success : result.notConnected))
        if (!link) return
        this.simulator.call('disconnect', link.id).catch(() => {})
        this.#end(handle!, result.endedByHost)
      },
    ],
    [command.getSignalStrength]: [
      1,
      async (respond, [handle]) => {
        const link = this.#links.get(handle!)
        const strength = link && (await this.simulator.call('signalStrength', link.id).catch(() => 0))
        respond(handle!, (strength ?? 0) & 0xff)
      },
    ],

    [command.findInformation]: [
      5,
      (respond, parameters) =>
        this.#list(respond, parameters, (connection, { handle, type }) => {
          this.#tell(event.informationFound, connection, word(handle), counted(type))
        }),
    ],
    [command.readByGroupType]: [
      6,
      (respond, parameters) =>
        this.#list(respond, parameters, (connection, { handle, type, end, declares }) => {
          if (isOfType(type, parameters)) this.#tell(event.groupFound, connection, word(handle), word(end!), counted(declares!))
        }),
    ],
    [command.readByType]: [
      6,
      (respond, parameters) =>
        this.#list(respond, parameters, (connection, attribute) => {
          const { type, declares } = attribute
          if (declares && isOfType(type, parameters)) this.#value(connection, attribute, valueType.readByType, declares)
        }),
    ],
    [command.readByHandle]: [
      3,
      (respond, parameters) =>
        this.#ask(respond, parameters, async ({ id }, attribute) => {
          const { place, properties, declares } = attribute
          if (!declares && !properties!.includes('read')) return result.readNotPermitted
          const value = declares ?? Buffer.from(await this.simulator.call('read', { id, ...place! }), 'hex')
          // The value itself tells the computer that reading has ended, so no other event follows.
          return () => this.#value(parameters[0]!, attribute, valueType.read, value)
        }),
    ],
    [command.attributeWrite]: [
      4,
      (respond, parameters) =>
        this.#ask(respond, parameters, async ({ id }, { type, place, properties }) => {
          const value = parameters.subarray(4, 4 + parameters[3]!)
          if (type === attributeType.configuration) await this.simulator.call('subscribe', { id, ...place! }, (value[0]! & 3) !== 0)
          else if (!properties?.includes('write')) return result.writeNotPermitted
          else await this.simulator.call('write', { id, ...place! }, value.toString('hex'))
          return result.success
        }),
    ],
    [command.writeCommand]: [
      4,
      (respond, parameters) => {
        const link = this.#links.get(parameters[0]!)
        const place = link?.attributes[parameters.readUInt16LE(1) - 1]?.place
        respond(parameters[0]!, word(link ? result.success : result.notConnected))
        const value = parameters.subarray(4, 4 + parameters[3]!).toString('hex')
        // Writes a value to a device without waiting for a response. The computer doesn't learn whether it arrived.
        if (link && place) this.simulator.call('write', { id: link.id, ...place }, value, true).catch(() => {})
      },
    ],
  }

  /** Sends a part of the list of a device's services and values, one by one, and then an event that the list is complete. */
  #list(respond: Respond, parameters: Buffer, tell: (connection: number, attribute: Attribute) => void) {
    const connection = parameters[0]!
    const start = parameters.readUInt16LE(1)
    const end = parameters.readUInt16LE(3)
    const link = this.#begin(respond, connection)
    if (!link) return
    for (const attribute of link.attributes) if (attribute.handle >= start && attribute.handle <= end) tell(connection, attribute)
    this.#complete(link, connection, result.success)
  }

  /** Starts work on a single value of a device, such as reading it, and reports the result. */
  async #ask(respond: Respond, parameters: Buffer, question: (link: Link, attribute: Attribute) => Promise<number | (() => void)>) {
    const connection = parameters[0]!
    const handle = parameters.readUInt16LE(1)
    const link = this.#begin(respond, connection)
    if (!link) return
    const attribute = link.attributes[handle - 1]
    const answer = attribute ? await question(link, attribute).catch(() => result.unlikelyError) : result.invalidHandle
    if (typeof answer === 'number') return this.#complete(link, connection, answer, handle)
    link.isBusy = false
    if (this.#links.get(connection) === link) answer()
  }

  #begin(respond: Respond, connection: number) {
    const link = this.#links.get(connection)
    const isFree = link?.isBusy === false
    respond(connection, word(isFree ? result.success : link ? result.wrongState : result.notConnected))
    if (!isFree) return
    link.isBusy = true
    return link
  }

  #complete(link: Link, connection: number, code: number, handle = 0) {
    link.isBusy = false
    if (this.#links.get(connection) === link) this.#tell(event.procedureCompleted, connection, word(code), word(handle))
  }

  async #connect() {
    const connecting = this.#connecting!
    if (connecting.isHeard) return
    connecting.isHeard = true
    const { id, handle, parameters } = connecting
    try {
      await this.simulator.call('connect', id)
      const attributes = attributesOf(await this.simulator.call('discover', id))
      if (this.#connecting !== connecting) return void (await this.simulator.call('disconnect', id))
      this.#links.set(handle, { id, attributes, isBusy: false })
      this.#connecting = undefined
      const interval = parameters.subarray(7, 9)
      const timeout = parameters.subarray(11, 13)
      const latency = parameters.subarray(13, 15)
      // These bits say that the connection to the device exists, and that it has just been made.
      this.#tell(event.status, handle, 0b101, parameters.subarray(0, 7), interval, timeout, latency, notBonded)
    } catch {
      connecting.isHeard = false
    }
  }

  #find(id: string) {
    return [...this.#links].find(([, link]) => link.id === id)
  }

  #end(handle: number, reason: number) {
    this.#links.delete(handle)
    this.#tell(event.disconnected, handle, word(reason))
  }

  #value(connection: number, { handle }: Attribute, why: number, value: Buffer) {
    this.#tell(event.attributeValue, connection, word(handle), why, counted(value))
  }

  #report({ id, name, services, rssi }: Advertisement) {
    const structure = (type: number, data: Buffer) => Buffer.concat([Buffer.from([data.length + 1, type]), data])
    const uuids = (length: number) => services.filter((uuid) => uuid.length === length).map(uuidBytes)
    const lists = [[0x03, uuids(4)] as const, [0x07, uuids(32)] as const].filter(([, list]) => list.length > 0)
    const about = Buffer.concat([
      structure(0x01, Buffer.from([0x06])),
      ...lists.map(([type, list]) => structure(type, Buffer.concat(list))),
    ])
    const called = structure(0x09, Buffer.from(name))
    const isShort = about.length + called.length <= longestAdvertisement
    const send = (kind: number, data: Buffer) =>
      this.#tell(event.scanResponse, rssi & 0xff, kind, uuidBytes(id), randomAddress, notBonded, counted(data))
    // A device's name that doesn't fit into its advertisement is sent in a second message.
    send(0, isShort ? Buffer.concat([about, called]) : about)
    if (!isShort) send(4, called)
  }

  #tell([group, number]: readonly [number, number], ...fields: Field[]) {
    this.#send(0x80, group, number, fields)
  }

  #send(kind: number, group: number, number: number, fields: Field[]) {
    const payload = Buffer.concat(fields.map((field) => (typeof field === 'number' ? Buffer.from([field]) : field)))
    this.toHost(Buffer.concat([Buffer.from([kind, payload.length, group, number]), payload]))
  }
}

/** Encodes a number as two bytes, the lower one first. */
const word = (value: number) => Buffer.from([value & 0xff, value >> 8])

/** Puts one more byte in front of these bytes, which says how many they are. */
const counted = (bytes: Buffer) => Buffer.concat([Buffer.from([bytes.length]), bytes])

/** Tells whether an entry in a device's list has the type that a command asks for. */
const isOfType = (type: Buffer, parameters: Buffer) => type.equals(parameters.subarray(6, 6 + parameters[5]!))
