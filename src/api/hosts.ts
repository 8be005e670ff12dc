import { config } from '../core/config'
import { serviceAddress } from '../core/service-address'
import { machine } from '../platform/machine'

const numbered = (name: string, count: number, first: number) =>
  Object.fromEntries(Array.from({ length: count }, (_, at) => [`${name}${String(at + 1).padStart(2, '0')}`, first + at]))

/**
 * The installations of the web service by name: the one for members (`Prod`), the one on a developer's computer (`Local`), and others for
 * testing new versions.
 */
export const WebSlot = { AppGwTest: -2, Local: -1, Prod: 0, ...numbered('Dev', 6, 101), ...numbered('Web', 45, 1) }
export type WebSlot = number

const localPort = 5173
/** The protocol of a web service on the developer's own computer. It has no certificate there, so development builds use HTTP. */
const localProtocol = config.isRelease ? 'https' : 'http'

/**
 * Returns the address of the web application that belongs to this installation of the web service, without "/" at its end. `port` is used
 * only for the one on a developer's computer.
 */
export function webSlotUrl(slot: WebSlot, port?: string | null): string {
  if (slot === WebSlot.Local) return `${localProtocol}://localhost:${isPort(port) ? port : localPort}`
  return address(slot, 'web')
}

/** Returns the address of the API of this installation of the web service; it ends with "/". */
export const apiSlotUrl = (slot: WebSlot, port: string): string =>
  slot === WebSlot.Local ? `${localProtocol}://localhost:${port}/` : address(slot, 'api')

/** Returns the installation of the web service whose web application has this address, or that for members when the address is unknown. */
export const webSlotOfWebUrl = (url: string | undefined): WebSlot => slotOf(url, 'web')
export const webSlotOfApiUrl = (url: string | undefined): WebSlot => slotOf(url, 'api')

type Side = 'api' | 'web'

/** Returns true if this build's settings have an address for this installation of the web service. */
export const isSlotKnown = (slot: WebSlot, side: Side): boolean => slot === WebSlot.Local || ownAddress(slot, side) !== ''

/** Provides the address of the web service's API, which administrators can change. */
export class ApiBaseUrlProvider {
  #last: string

  constructor(
    private readonly production = config.apiAddress,
    /** Returns the API address that an administrator has chosen. The main process read it at its start. */
    private readonly chosen = () => machine.atStart['get-http-client-endpoint'] as string | undefined,
  ) {
    this.#last = production
  }

  /** Returns the address of the web service's API; it ends with "/". */
  get(): string {
    const address = serviceAddress(this.chosen() ?? '', this.production)
    if (address !== this.#last) console.log(`changing endpoint: ${this.#last} -> ${address}`)
    this.#last = address
    return address
  }
}

export const isPort = (text?: string | null): text is string => /^[1-9]\d{0,4}$/.test(text ?? '') && Number(text) <= 65_535

const { apiAddress, webAddress, testApiAddress, testWebAddress, devApiAddress, devWebAddress, betaApiAddress, betaWebAddress } = config
const production = { api: apiAddress, web: webAddress }
const test = { api: testApiAddress, web: testWebAddress }
const dev = { api: devApiAddress, web: devWebAddress }
const beta = { api: betaApiAddress, web: betaWebAddress }

/** Returns the address of this installation of the web service, or of the one for members when this build has none for it. */
const address = (slot: WebSlot, side: Side): string => ownAddress(slot, side) || production[side]

function ownAddress(slot: WebSlot, side: Side): string {
  const group = slot === WebSlot.AppGwTest ? test : slot > 100 ? dev : slot > 0 ? beta : production
  return group[side].replace('{}', String(slot % 100).padStart(2, '0'))
}

function slotOf(url: string | undefined, side: Side): WebSlot {
  if (!url || !URL.canParse(url)) return WebSlot.Prod
  const { host, hostname } = new URL(url)
  // In a development build, the members' installation may have an address on the developer's own computer. So compare the known addresses
  // first, and take only other addresses with "localhost" for `Local`.
  const slots = [WebSlot.Prod, ...Object.values(WebSlot).filter((slot) => slot !== WebSlot.Local)]
  const found = slots.find((slot) => new URL(address(slot, side)).host === host)
  return found ?? (hostname === 'localhost' ? WebSlot.Local : WebSlot.Prod)
}
