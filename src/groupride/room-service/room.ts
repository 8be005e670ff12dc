import type { Properties, RoomRecord } from './protocol'

/** A rider in a room of a group ride, or one who is about to enter it. */
export class RoomActor {
  actorNr = 0
  isSuspended = false
  #properties: Properties = {}

  constructor(
    readonly isLocal: boolean,
    private readonly send: (properties: Properties) => void = () => {},
    public name = '',
  ) {}

  get customProperties(): Readonly<Properties> {
    return this.#properties
  }

  setName(name: string) {
    this.name = name
  }

  getCustomProperty(key: string): any {
    return this.#properties[key]
  }

  /** Stores a value that everyone in the room can read, including those who join later. */
  setCustomProperty(key: string, value: unknown) {
    const properties = { [key]: value ?? null }
    this.receive(properties)
    this.send(properties)
  }

  /** Merges properties from the service. */
  receive(properties: Properties) {
    Object.assign(this.#properties, properties)
  }
}

/** The room that the application has entered, or one from the list of rooms. */
export class Room implements Omit<RoomRecord, 'properties'> {
  masterClientId = 0
  readonly playerCount: number
  readonly maxPlayers: number
  readonly isOpen: boolean
  readonly isVisible: boolean
  readonly #properties: Properties

  constructor(
    readonly name: string,
    { properties = {}, playerCount = 0, maxPlayers = 0, isOpen = true, isVisible = true }: Partial<RoomRecord> = {},
    private readonly send: (properties: Properties) => void = () => {},
  ) {
    this.playerCount = playerCount
    this.maxPlayers = maxPlayers
    this.isOpen = isOpen
    this.isVisible = isVisible
    this.#properties = { ...properties }
  }

  getCustomProperty(key: string): any {
    return this.#properties[key]
  }

  setCustomProperty(key: string, value: unknown) {
    this.setCustomProperties({ [key]: value })
  }

  setCustomProperties(properties: Properties) {
    const set = Object.fromEntries(Object.entries(properties).map(([key, value]) => [key, value ?? null]))
    this.receive(set)
    this.send(set)
  }

  receive(properties: Properties) {
    Object.assign(this.#properties, properties)
  }
}
