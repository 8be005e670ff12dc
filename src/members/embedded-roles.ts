import { makeObservable, observable, observableRef, runInAction } from 'mobx'
import type { MemberApi } from '../api/endpoints/members'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import type { MemberService } from './member-service'

/** Provides the member's roles that decide which pages of the web application the main window shows. */
export class EmbeddedRolesStore {
  embeddedRoles: ReadonlySet<string> = new Set()
  isLoaded = false

  constructor(
    private readonly members: Pick<MemberService, 'current'>,
    private readonly api: Pick<MemberApi, 'get'>,
    private readonly log: Pick<TaggedLogger, 'log'>,
  ) {
    makeObservable(this, { embeddedRoles: observableRef, isLoaded: observable })
  }

  /** Loads the member's roles from the web service, or from the database when the service can't be reached. Never throws. */
  async load(): Promise<void> {
    let roles: readonly string[] | undefined
    try {
      roles = (await this.api.get()).data.Roles
    } catch (error) {
      this.log.log('Failed to fetch member info for embedded roles from API, falling back to local DB', error)
      roles = this.members.current?.roles
    }
    this.setEmbeddedRoles((roles ?? []).filter((role) => role.startsWith('Embedded')))
  }

  setEmbeddedRoles(roles: Iterable<string>) {
    runInAction(() => {
      this.embeddedRoles = new Set(roles)
      this.isLoaded = true
    })
  }

  hasRole(role: string): boolean {
    return this.embeddedRoles.has(role)
  }

  hasAnyRole(): boolean {
    return this.embeddedRoles.size > 0
  }
}
