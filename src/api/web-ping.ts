import { machine } from '../platform/machine'
import type { HttpTransport } from './http/transport'
import type { DesktopLinkProvider } from './links'

export type PingResult = { success: true } | { success: false; reason: 'timeout' | 'other' | 'unknown' }

const headers = { 'Cache-Control': 'no-cache, no-store, must-revalidate', Pragma: 'no-cache', Expires: '0' }

/** Milliseconds to wait for an answer. It's long, because a busy service or a poor network answers slowly, but does answer. */
const patience = 20_000

/** Checks whether the web application, whose pages the main window shows, can be reached. */
export class PingService {
  constructor(
    private readonly links: Pick<DesktopLinkProvider, 'webUrl'>,
    private readonly http: HttpTransport = machine.http,
  ) {}

  /** Sends a single test request to the web application. Never throws. */
  async ping(): Promise<PingResult> {
    // Ask for a new address each time: a proxy may cache responses in spite of the headers, but not for an address that it hasn't seen
    // before.
    const unseen = Math.floor(Math.random() * Number.MAX_SAFE_INTEGER)
      .toString(16)
      .slice(-7)
    const url = `${this.links.webUrl}/app/embedded/ping?z=${unseen}`
    try {
      const { status } = await this.http.send(crypto.randomUUID(), { method: 'GET', url, headers, timeout: patience })
      if (status === 200 || status === 204) return { success: true }
      return { success: false, reason: status < 300 ? 'other' : 'unknown' }
    } catch (error) {
      return { success: false, reason: (error as { code?: string }).code === 'ECONNABORTED' ? 'timeout' : 'unknown' }
    }
  }
}
