import type { DateTime } from 'luxon'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import type { GetOptions, HttpClient } from '../../http/client'
import { ApiEndpoint } from '../sync-endpoint'
import { midnight, replaceAnnotations } from './calendar-changes'
import type { PlanChanges } from './plan-builder'

/** The web service's proposal how to adapt a training plan to the rides that the member did. */
export interface PlanAdaptations extends PlanChanges {
  CustomPlanId: string | null
  AdaptationType: number
  PendingActivities: string[]
  PhaseEndDate: string | null
  DeletedPlannedActivitiesRampTestDays: unknown[]
}

/** The member's custom plans. */
export class CustomPlansClient extends ApiEndpoint {
  constructor(
    http: HttpClient,
    private readonly log: Pick<TaggedLogger, 'log'>,
  ) {
    super(http, 'v1/customplans')
  }

  /** Returns the member's current training plans. Their field names are in camel case. */
  getCurrent(options?: GetOptions): Promise<Record<string, any>[]> {
    return this.#get('current', options)
  }

  /** Postpones the plan by a week. */
  testSkipPlanWeek(customPlanId: string) {
    return this.#put(`${encodeURIComponent(customPlanId)}/skip/7`)
  }

  testSkipPlanDay(customPlanId: string) {
    return this.#put(`${encodeURIComponent(customPlanId)}/skip/1`)
  }

  adaptCustomPlan(customPlanId: string, deletedWorkoutsToKeep: readonly string[]) {
    return this.#put(`${encodeURIComponent(customPlanId)}/adapt`, { deletedWorkoutsToKeep })
  }

  async acceptRpeAdaptation(choice: { updatedPlannedActivityId: string; replacementWorkoutId: number }): Promise<void> {
    await this.http.post(`${this.path}/accept-rpe-adaptation`, choice)
  }

  /** Rejects the web service's proposal to change the training plan. `workoutDate` is written like "2024/3/7". */
  dismissAdaptations(proposal?: { originalWorkoutId: number; suggestedWorkoutId: number; workoutDate: string }) {
    return this.#put('adapt/dismiss', proposal)
  }

  async adaptOverview(customPlanId: string): Promise<PlanChanges & { PhaseEndDate: string | null }> {
    return replaceAnnotations(this.http, await this.#get(`${encodeURIComponent(customPlanId)}/adapt/overview`))
  }

  adaptMissedWorkoutsAndVacation(customPlanId: string, days: number) {
    return this.#put(`${encodeURIComponent(customPlanId)}/adapt/multiple/${days}`)
  }

  async adaptStatus(): Promise<PlanAdaptations> {
    return replaceAnnotations(this.http, await this.#get('adapt/status', { uncached: true }))
  }

  /**
   * Returns the changes of the training plan that the web service's newer training model would propose. Their field names are in camel
   * case.
   */
  async newAdaptStatus(): Promise<Record<string, any> | null> {
    const path = 'adapt/new-status'
    try {
      return await this.#get(path, { camelCase: true })
    } catch (error) {
      this.log.log(`Error calling ${this.path}/${path}`, error)
      throw error
    }
  }

  getHistory(): Promise<unknown> {
    return this.#get('history')
  }

  getAdaptations(customPlanId: string): Promise<unknown> {
    return this.#get(`${encodeURIComponent(customPlanId)}/history`)
  }

  getPlannedActivityAdaptations(customPlanId: string, plannedActivityId: string): Promise<unknown> {
    return this.#get(`${encodeURIComponent(customPlanId)}/history/${encodeURIComponent(plannedActivityId)}`)
  }

  /** Returns the id of the training plan that includes any of these days, or null when there is none. */
  async getOverlappingPlan(start: DateTime, end: DateTime): Promise<string | null> {
    return (await this.#get(`overlapping-plan?startDate=${midnight(start)}&endDate=${midnight(end)}`)).CustomPlanId
  }

  async #get(path: string, options?: GetOptions): Promise<any> {
    return (await this.http.get(`${this.path}/${path}`, options)).data
  }

  async #put(path: string, body: object = {}): Promise<PlanChanges> {
    return replaceAnnotations(this.http, (await this.http.put(`${this.path}/${path}`, body)).data)
  }
}

/** Ready-made plans of the catalogue. */
export class PlansEndpoint extends ApiEndpoint {
  constructor(http: HttpClient) {
    super(http, 'v2/plans')
  }

  /**
   * Returns a plan of the catalogue together with the rides that the member's calendar now has for it. The field names are in camel case.
   */
  async getAdaptedAdHocPlan(planId: number): Promise<Record<string, any>> {
    return (await this.http.get(`${this.path}/adapted-ad-hoc-plan/${planId}`, { camelCase: true })).data
  }
}
