import { LocaleSyncEndpoint, type Stub } from '../../api/endpoints/sync-endpoint'
import type { DbConnection } from '../../db/connection'
import type { Filter } from '../../db/query-builder'
import { type DynamicContentTranslationRow, dynamicContentTranslation } from '../../db/tables/devices'
import { type WorkoutTranslationRow, workoutTranslation } from '../../db/tables/workouts'
import { moment, readRecord, same } from '../../domain/web-records/fields'
import { workoutTranslationFields, workoutTranslationFromRecord } from '../../domain/web-records/workouts'
import { Locale } from '../../enums/member'
import type { SyncEntityDefinition } from '../commands/entity-definition'
import { SyncCommand } from '../commands/sync-command'
import { type CatalogEntry, CatalogSyncAction } from './catalog'
import { SyncCategory } from './category'
import type { SyncContext } from './unit'

type Translation = DynamicContentTranslationRow | WorkoutTranslationRow

const translated = <R extends Translation>(
  definition: Pick<SyncEntityDefinition<R>, 'table' | 'fields' | 'map'> & { path: string },
): SyncEntityDefinition<R> => ({
  endpoint: ({ httpClient, member }) => new LocaleSyncEndpoint(httpClient, member.locale!, { path: definition.path }),
  map: (record, { member }) => ({ ...readRecord<R>(definition.fields, record), locale: member.locale! }),
  ...definition,
})

const dynamicContents = translated({
  table: dynamicContentTranslation,
  path: 'v1/dynamiccontent',
  fields: { id: same, content: same, updated: moment },
})

/** Translated texts of workouts. When a workout is deleted, so are its translations. */
const workouts = translated({
  table: workoutTranslation,
  path: 'v4/workouts',
  fields: workoutTranslationFields,
  map: (record, { member }) => workoutTranslationFromRecord(record, member.locale!),
})

/**
 * Synchronises translated texts in the member's language. A translation has the id of the row that it translates, so the same id occurs
 * once for each language.
 */
class TranslationSyncCommand extends SyncCommand<Translation> {
  protected override get scope(): Filter<Translation> {
    return { locale: this.member.locale! }
  }

  protected override getLocalEntities(stubs: readonly Stub[]) {
    return this.definition === workouts ? this.rows.take({ id: stubs.map(({ id }) => id as number) }) : super.getLocalEntities(stubs)
  }

  protected override async onDeleting(ids: readonly number[], transaction: DbConnection) {
    const { sql, values } = this.rows.repository.queryBuilder.toWhereClause({ ...this.scope, id: ids })
    await transaction.executeStatement(`DELETE FROM ${this.definition.table.tableName} ${sql}`, values)
    return []
  }
}

export class TranslationSyncAction extends CatalogSyncAction {
  readonly name = SyncCategory.Translations
  protected readonly catalog = [dynamicContents, workouts]

  protected override toCommand(entry: CatalogEntry): SyncContext {
    return new TranslationSyncCommand(this.context, entry as SyncEntityDefinition<Translation>)
  }

  /** Members who read English need no translations, as the original texts are English. */
  protected override async shouldRun() {
    const { locale } = this.context.member
    return locale !== null && locale !== Locale.English
  }
}
