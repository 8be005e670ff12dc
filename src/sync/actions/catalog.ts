import type { SyncEntityDefinition } from '../commands/entity-definition'
import { SyncCommand } from '../commands/sync-command'
import { SyncAction } from './action'
import type { RunContext } from './run'
import type { SyncContext } from './unit'

/** A table that needs only a definition to be synchronised, or a class with code of its own. */
export type CatalogEntry = SyncEntityDefinition | (new (context: RunContext) => SyncContext)

/** An action that is defined by the list of its units. */
export abstract class CatalogSyncAction extends SyncAction {
  protected abstract readonly catalog: readonly CatalogEntry[]

  protected getCommands(): readonly SyncContext[] {
    return this.catalog.map((entry) => this.toCommand(entry))
  }

  protected toCommand(entry: CatalogEntry): SyncContext {
    return typeof entry === 'function' ? new entry(this.context) : new SyncCommand(this.context, entry)
  }
}
