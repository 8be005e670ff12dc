import { observable, runInAction } from 'mobx'
import type { EntityChangeManager } from '../../db/changes'
import type { SignedInMember } from '../../db/context'
import type { WorkoutTranslationRepository } from '../../db/repositories'
import { type WorkoutTranslation, workoutTranslation } from '../../db/tables/workouts'
import { Locale } from '../../enums/member'

/** Finds the texts of workouts in the member's language. */
export class WorkoutTranslations {
  /** Null where there are none. */
  readonly #found = observable.map<string, WorkoutTranslation | null>(undefined, { deep: false })
  readonly #running = new Set<string>()

  constructor(
    private readonly members: SignedInMember,
    private readonly repository: Pick<WorkoutTranslationRepository, 'findLocale'>,
    entityChangeManager: EntityChangeManager,
  ) {
    // The first sync brings them after the workouts, which the member may have opened by then.
    entityChangeManager.addEntitiesSavedListener(workoutTranslation.tableName, (ids) => this.#readAgain(ids as number[]))
  }

  /** Null in English, and until they have been read: derived values see them then. */
  find(workoutId: number): WorkoutTranslation | null {
    const locale = this.members.current?.locale
    if (!locale || locale === Locale.English) return null
    const key = keyOf(workoutId, locale)
    const found = this.#found.get(key)
    if (found === undefined && !this.#running.has(key)) void this.#read(workoutId, locale)
    return found ?? null
  }

  async #readAgain(workoutIds: readonly number[]) {
    for (const locale of Object.values(Locale)) {
      for (const id of workoutIds) if (this.#found.has(keyOf(id, locale))) await this.#read(id, locale)
    }
  }

  async #read(workoutId: number, locale: Locale) {
    const key = keyOf(workoutId, locale)
    this.#running.add(key)
    try {
      const translation = await this.repository.findLocale(workoutId, locale)
      runInAction(() => this.#found.set(key, translation))
    } catch (error) {
      console.error('Failed to load workout translation', error)
    }
    this.#running.delete(key)
  }
}

const keyOf = (workoutId: number, locale: Locale) => `${locale}:${workoutId}`
