import type { ReactNode } from 'react'
import type { EmbeddedPage } from '../../../src/ui/shell/hosted-page/embedded-pages'
import type { Member } from './service'

/** One look at a page. */
export interface Visit {
  member: Member
  /** What follows the page's own path, such as "/settings". */
  below: string
  query: URLSearchParams
  /** Shows the page with what the service knows now. */
  refresh(): Promise<void>
  goTo(page: EmbeddedPage, search?: string): Promise<void>
  /** Shows something until the page's content has come. */
  meanwhile(screen: ReactNode): void
  /** Aborted when the member has gone on. */
  signal: AbortSignal
}

/** Answers the screen once all of its content has come. */
export type Page = (visit: Visit) => Promise<ReactNode>
