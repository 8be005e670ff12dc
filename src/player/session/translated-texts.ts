import { LocaleSyncEndpoint } from '../../api/endpoints/sync-endpoint'
import type { HttpClient } from '../../api/http/client'
import { awaitWithTimeout, type Clock, systemClock } from '../../core/clock'
import { describeError } from '../../core/logging/errors'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { Repository } from '../../db/repository'
import type { WorkoutTranslationRow } from '../../db/tables/workouts'
import { workoutTranslationFromRecord } from '../../domain/web-records/workouts'
import type { WorkoutDataRepository } from '../../domain/workouts/workout-data-repository'
import { Locale, SupportedLanguages } from '../../enums/member'
import type { MemberService } from '../../members/member-service'
import type { TranslatedTexts } from '../course/ridden-workout'

/**
 * The start of a ride waits this many milliseconds for the workout's translated texts. Those that arrive later are stored for the next
 * ride.
 */
const patience = 5000

/** Loads the texts of workouts in the member's language. */
export class WorkoutTranslatedTexts {
  constructor(
    private readonly http: HttpClient,
    private readonly members: Pick<MemberService, 'current'>,
    private readonly workouts: Pick<WorkoutDataRepository, 'find'>,
    private readonly translations: Pick<Repository<WorkoutTranslationRow>, 'all' | 'save'>,
    private readonly log: Pick<TaggedLogger, 'logWithoutIndexing'>,
    private readonly clock: Clock = systemClock,
  ) {}

  /**
   * Texts of a workout in the member's language, in the order of the original ones. Undefined for English or if there are none. Never
   * rejects.
   */
  async getTranslatedTextData(workoutId: number): Promise<TranslatedTexts | undefined> {
    const locale = this.members.current?.locale
    if (!locale || locale === Locale.English || !SupportedLanguages.includes(locale)) return undefined
    const name = `${workoutId}:${locale}`
    try {
      const [stored] = await this.translations.all({ filter: { id: workoutId, locale } })
      const translation =
        stored ?? ((await this.workouts.find(workoutId))?.hasText ? await this.#fetch(workoutId, locale, name) : undefined)
      return translation?.textData ? this.#parse(translation.textData, name) : undefined
    } catch (error) {
      this.log.logWithoutIndexing(`Workout translation can't be read for ${name} ${describeError(error)}`)
      return undefined
    }
  }

  async #fetch(id: number, locale: Locale, name: string): Promise<WorkoutTranslationRow | undefined> {
    let translation: WorkoutTranslationRow | undefined
    const fetching = async () => {
      try {
        const record = await new LocaleSyncEndpoint(this.http, locale, { path: 'v4/workouts' }).get(id)
        if (record?.id !== id) return
        const row = workoutTranslationFromRecord(record, locale)
        await this.translations.save(row)
        translation = row
      } catch (error) {
        this.log.logWithoutIndexing(`Workout translation fetch failed for ${name} ${describeError(error)}`)
      }
    }
    if (!(await awaitWithTimeout(fetching(), patience, this.clock))) {
      this.log.logWithoutIndexing(`Workout translation fetch timed out for ${name}`)
    }
    return translation
  }

  #parse(textData: string, name: string): TranslatedTexts | undefined {
    try {
      const texts = JSON.parse(textData)
      return Array.isArray(texts) ? texts : undefined
    } catch (error) {
      this.log.logWithoutIndexing(`Malformed workout translation textData for ${name} ${describeError(error)}`)
      return undefined
    }
  }
}
