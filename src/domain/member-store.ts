import { reaction, when } from 'mobx'
import type { MessageBus } from '../core/bus/message-bus'
import type { EntityChangeManager } from '../db/changes'
import type { Model } from '../db/model'
import type { Filter, Selection } from '../db/query-builder'
import type { Keyed, Repository } from '../db/repository'
import { type Credentials, EntityStoreService } from './entity-store'

/** The base of stores that hold the signed-in member's rows and nobody else's. */
export abstract class MemberStoreService<R extends Keyed & { memberId: number }, T extends Model<R>> extends EntityStoreService<R, T> {
  constructor(
    repository: Repository<R>,
    bus: MessageBus,
    protected override readonly credentials: Credentials & { readonly isInitialized: boolean },
    entityChangeManager: EntityChangeManager,
  ) {
    super(repository, bus, credentials, entityChangeManager)
    reaction(
      () => credentials.memberId,
      () => this.onMemberChanged(),
    )
  }

  protected onMemberChanged() {
    this.unloadService()
  }

  protected override get isMemberScoped() {
    return true
  }

  protected override canAddOrUpdateEntity(row: R): boolean {
    return row.memberId === this.memberId
  }

  override async fetch(selection: Selection<R> = {}): Promise<R[]> {
    const { memberId } = this
    if (memberId === null) return []
    return super.fetch({ ...selection, filter: { ...selection.filter, memberId } as Filter<R> })
  }

  override async reload(...how: Parameters<EntityStoreService<R, T>['reload']>): Promise<void> {
    await when(() => this.credentials.isInitialized)
    return super.reload(...how)
  }
}
