import { observable, reaction, runInAction } from 'mobx'
import { DisposerBag } from '../core/disposer-bag'
import type { Locale } from '../enums/member'
import type { Id } from './changes'
import { and } from './conditions'
import type { DbSet } from './sets'

const original = 'en-US' satisfies `${Locale.English}`

/** The texts of rows in the language of the signed-in member. */
export class Translations {
  readonly #rows = observable.map<Id, Record<string, unknown>>(undefined, { deep: false })
  readonly #disposers = new DisposerBag()

  /** `ids` answers the rows whose texts are wanted when the language changes. */
  constructor(
    private readonly dbSet: DbSet,
    ids: () => Id[],
  ) {
    const changes = dbSet.context.entityChangeManager
    const { tableName } = dbSet.table
    const reload = (changed: Id[]) => {
      const wanted = new Set(ids())
      return this.load(changed.filter((id) => wanted.has(id)))
    }
    this.#disposers.add(
      changes.addEntitiesSavedListener(tableName, reload),
      changes.addEntitiesDeletedListener(tableName, reload),
      reaction(
        () => this.#language,
        () => {
          this.#rows.clear()
          void this.load(ids())
        },
      ),
    )
  }

  of(id: Id): Record<string, unknown> | undefined {
    return this.#rows.get(id)
  }

  async load(ids: readonly Id[]): Promise<void> {
    const language = this.#language
    if (!language || !ids.length) return
    const rows = await this.dbSet.where((text) => and(text.id!.oneOf(ids), text.locale!.is(language))).select()
    if (language !== this.#language) return
    runInAction(() => {
      ids.forEach((id) => this.#rows.delete(id))
      for (const row of rows) this.#rows.set(row.id, row)
    })
  }

  dispose() {
    this.#disposers.dispose()
    runInAction(() => this.#rows.clear())
  }

  get #language(): Locale | undefined {
    const locale = this.dbSet.context.memberService.current?.locale
    return locale && locale !== original ? locale : undefined
  }
}
