import type { SyncEntityDefinition } from '../commands/entity-definition'
import { SyncCommand } from '../commands/sync-command'
import { SyncAction } from './action'
import type { RunContext } from './run'
import type { SyncContext } from './unit'

/** What one step of a sync job does: synchronise a table by its definition, or run a class that has code of its own. */
export type CatalogEntry = SyncEntityDefinition | (new (context: RunContext) => SyncContext)

/** A sync job that is defined by the list of its steps. */
export abstract class CatalogSyncAction extends SyncAction {
  protected abstract readonly catalog: readonly CatalogEntry[]

  protected getCommands(): readonly SyncContext[] {
    return this.catalog.map((entry) => this.toCommand(entry))
  }

  protected toCommand(entry: CatalogEntry): SyncContext {
    return typeof entry === 'function' ? new entry(this.context) : new SyncCommand(this.context, entry)
  }
}
