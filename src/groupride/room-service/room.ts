import type { Properties, RoomRecord } from './protocol'

/** A client in a room, or one that is about to join. */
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

  /** Sets a property that everyone in the room sees, including those who join later. */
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

/** A joined room, or one from the lobby's list. */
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
