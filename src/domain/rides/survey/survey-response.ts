import { DateTime } from 'luxon'
import { observable, runInAction, when } from 'mobx'
import type { SurveyResponsesEndpoint } from '../../../api/endpoints/surveys'
import { awaitWithTimeout, type Clock, systemClock } from '../../../core/clock'
import { describeErrorMessage } from '../../../core/logging/errors'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import { modelOf } from '../../../db/model'
import { type SurveyResponseRow, surveyResponse } from '../../../db/tables/rides'
import { EntityStoreService } from '../../../members/entity-store'
import type { DomainDbContext } from '../../context'
import type { WorkoutRecord } from '../workout-record'

/** The member's answer to the survey after a ride. It has the same id as the ride. */
export class SurveyResponse extends modelOf(surveyResponse) {
  declare readonly workoutRecord?: WorkoutRecord | null
}

/**
 * Stores the member's answers to surveys after rides, and sends them to the web service. If sending fails, the next exchange of data
 * repeats it.
 */
export class SurveyResponseService extends EntityStoreService<SurveyResponseRow, SurveyResponse> {
  readonly #polling = observable.box(false)

  constructor(
    db: Pick<DomainDbContext, 'surveyResponses'>,
    private readonly endpoint: Pick<SurveyResponsesEndpoint, 'put'>,
    private readonly log: TaggedLogger,
    private readonly clock: Clock = systemClock,
  ) {
    super(db.surveyResponses)
  }

  /** True while `hasSyncedSurveyResponse` waits. */
  get isPolling(): boolean {
    return this.#polling.get()
  }

  /** Stores the answer to a survey and sends it. Resolves when the web service has it or can't be reached. */
  async saveSurveyResponse(...answer: Parameters<SurveyResponseService['saveSurveyResponseLocally']>): Promise<SurveyResponse> {
    const response = await this.saveSurveyResponseLocally(...answer)
    await this.syncSurveyResponse(response)
    return response
  }

  /**
   * Stores the answer to a survey without sending it. A member who struggled must also give a reason, and for the reason "Other" a text.
   */
  async saveSurveyResponseLocally(
    rideId: string,
    rpeSurveyElementId: number,
    struggleReasonSurveyElementId: number | null,
    text: string | null = null,
  ): Promise<SurveyResponse> {
    const { memberId } = this
    if (memberId === null) throw new Error('Member must be set before accessing DB')
    const now = DateTime.fromMillis(this.clock.now(), { zone: 'utc' })
    const answer = { rpeSurveyElementId, struggleReasonSurveyElementId, text }
    const row = { id: rideId, ...answer, memberId, isSynchronized: false, created: now, updated: now }
    this.log.logWithoutIndexing(`Saving Survey Response ${rideId} in the local db.`)
    await this.set.save(row)
    // If another member has signed in meanwhile, `get` doesn't find the stored answer. Return a copy of it then.
    return (await this.get(rideId)) ?? new SurveyResponse(row)
  }

  async syncSurveyResponse(response: SurveyResponse): Promise<void> {
    const { id, created, rpeSurveyElementId, struggleReasonSurveyElementId, text, updated } = response
    const sent = { id, created, rpeSurveyElementId, struggleReasonSurveyElementId, text, updated }
    let received: DateTime
    try {
      received = DateTime.fromISO((await this.endpoint.put(sent)).updated, { zone: 'utc' })
    } catch (error) {
      this.log.log(`Survey Response ${id} could not be PUT to the server upon saving. Error: ${describeErrorMessage(error)}`)
      return
    }
    this.log.log(`Survey Response ${id} successfully PUT to the server upon saving.`)
    // If the member has changed the answer to the survey during the upload, it has to be sent again.
    if (!response.updated.hasSame(updated, 'second')) return
    await this.set.update({ id, updated: received, isSynchronized: true })
  }

  async getSurveyResponse(rideId: string | null | undefined): Promise<SurveyResponse | null> {
    if (!rideId) return null
    await this.load()
    return this.entities.get(rideId) ?? null
  }

  /** Waits up to `timeout` milliseconds until the web service has the member's answer to the survey. Also true if there is none to send. */
  async hasSyncedSurveyResponse(rideId: string, timeout = 5000): Promise<boolean> {
    const response = this.entities.get(rideId)
    if (!response || response.isSynchronized) return true
    runInAction(() => this.#polling.set(true))
    const synced = when(() => response.isSynchronized)
    const isInTime = await awaitWithTimeout(synced, timeout, this.clock)
    synced.cancel()
    runInAction(() => this.#polling.set(false))
    return isInTime
  }
}
