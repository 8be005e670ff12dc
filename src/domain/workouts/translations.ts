import { observable, runInAction } from 'mobx'
import type { SignedInMember } from '../../db/context'
import type { WorkoutTranslationRepository } from '../../db/repositories'
import type { WorkoutTranslation } from '../../db/tables/workouts'
import { Locale } from '../../members/enums/member'

/** Finds the texts of workouts in the member's language. */
export class WorkoutTranslations {
  /** Null where there are none. */
  readonly #found = observable.map<string, WorkoutTranslation | null>(undefined, { deep: false })
  readonly #running = new Set<string>()

  constructor(
    private readonly members: SignedInMember,
    private readonly repository: Pick<WorkoutTranslationRepository, 'findLocale'>,
  ) {}

  /** Null in English, and until they have been read: derived values see them then. */
  find(workoutId: number): WorkoutTranslation | null {
    const locale = this.members.current?.locale
    if (!locale || locale === Locale.English) return null
    const key = `${locale}:${workoutId}`
    const found = this.#found.get(key)
    if (found === undefined && !this.#running.has(key)) void this.#read(key, workoutId, locale)
    return found ?? null
  }

  async #read(key: string, workoutId: number, locale: Locale) {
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
