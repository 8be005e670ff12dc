import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { Site, Speaker } from '../../platform/main/site'
import { builtInNamespaces } from './namespace-registry'
import { type BridgePort, BridgePortHost, type ByeReason } from './port-host'
import type { FromBridgePage, ToBridgePage } from './start-script'

/** Channel between this process and a web page. The page's end is in its start script, which passes all messages on. */
class PagePort implements BridgePort {
  receive: (frame: unknown) => void = () => {}
  closed = () => {}

  constructor(
    private readonly page: Speaker,
    readonly number: number,
    nonce: string,
  ) {
    this.#tell({ port: number, nonce })
  }

  post(frame: object) {
    this.#tell({ port: this.number, frame })
  }

  start(receive: (frame: unknown) => void, closed: () => void) {
    this.receive = receive
    this.closed = closed
  }

  close() {
    this.#tell({ port: this.number, isClosed: true })
  }

  #tell(message: ToBridgePage) {
    this.page.tell(JSON.stringify(message, carried))
  }
}

/** Replacer for `JSON.stringify` that throws for functions, maps and other values that JSON would drop without an error. */
function carried(key: string, value: unknown) {
  const isLost = typeof value === 'function' || typeof value === 'symbol' || value instanceof Map || value instanceof Set
  if (isLost || (typeof value === 'number' && !Number.isFinite(value))) throw new TypeError(`A page can't get the value of "${key}"`)
  return value
}

/**
 * Connects web pages of the site `targetUrl` in this window to the main process. All pages in the window can send messages, so only those
 * of the connected page are accepted.
 */
export function handleBridgeConnect(
  window: { once(event: 'closed', listener: () => void): unknown },
  site: Pick<Site, 'on'>,
  targetUrl: string,
  hostVersion: string,
  log: Pick<TaggedLogger, 'log'>,
  registry = builtInNamespaces(),
) {
  const { origin } = new URL(targetUrl)
  let current: { host: BridgePortHost; port: PagePort; page: Speaker } | undefined
  let ports = 0

  const dispose = (reason: ByeReason) => {
    current?.host.dispose(reason)
    current = undefined
  }

  const connect = (page: Speaker | undefined, request: unknown) => {
    if (!page?.isTop || page.origin !== origin) {
      const speaker = page?.origin ?? 'a frame that is gone'
      return log.log(`Shell refused a gfBridge connect from ${speaker}: it serves ${targetUrl}'s main frame only.`)
    }
    const { nonce, protocols } = Object(request)
    if (typeof nonce !== 'string' || !nonce || !Array.isArray(protocols))
      return log.log('Shell refused a gfBridge connect that carries no nonce and list of protocols:', request)
    dispose('shutdown')
    const port = new PagePort(page, ++ports, nonce)
    const pageProtocols = protocols.filter((protocol) => typeof protocol === 'number')
    current = { host: new BridgePortHost({ port, registry, hostVersion, pageProtocols, log }), port, page }
  }

  site.on('message', (value, page) => {
    const message = value as FromBridgePage
    if (message?.channel === 'gf-bridge-connect') return connect(page, message.request)
    if (!current || current.page !== page || current.port.number !== message?.port) return
    if (message.channel === 'gf-bridge-frame') current.port.receive(message.frame)
    if (message.channel === 'gf-bridge-closed') current.port.closed()
  })
  site.on('gone', (page) => current?.page === page && dispose('navigated'))
  window.once('closed', () => dispose('shutdown'))
}
