import type { ReactNode } from 'react'
import type { EmbeddedPage } from '../../../src/ui/shell/hosted-page/embedded-pages'
import type { Member } from './service'

/** Everything that a page gets when it's shown. */
export interface Visit {
  member: Member
  /** Path below the page's own one, such as "/settings". */
  below: string
  query: URLSearchParams
  /** Loads the page again with the current data of the service. */
  refresh(): Promise<void>
  goTo(page: EmbeddedPage, search?: string): Promise<void>
  /** Shows a screen until the page's content has loaded. */
  meanwhile(screen: ReactNode): void
  /** A signal that is aborted when the member goes to another page. */
  signal: AbortSignal
}

/** Loads a page. Completes with its content once that can be shown as a whole. */
export type Page = (visit: Visit) => Promise<ReactNode>
