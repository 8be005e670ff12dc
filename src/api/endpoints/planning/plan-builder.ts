import type { DateTime } from 'luxon'
import type { GetOptions, HttpClient } from '../../http/client'
import { ApiEndpoint } from '../sync-endpoint'
import { AnnotationsEndpoint, type WebAnnotation } from './annotations'
import { type CalendarChangeSet, midnight, replaceAnnotations, type WebRecord } from './calendar-changes'

/**
 * What the web service needs to create a custom plan: the member's answers in the plan builder, and the races that the plan prepares for.
 */
export interface PlanBody {
  input: object
  activities: object[]
  stageEvents: object[]
  existingEvents: object[]
  existingStageEvents: object[]
  /** When an existing plan is edited: the date from which on it changes. */
  editPhaseDate?: unknown
}

export interface PlanChanges extends CalendarChangeSet {
  Activities: { AddedOrModified: WebRecord[]; Deleted: string[] }
}

/** Creates and changes custom plans. */
export class PlanBuilderEndpoint extends ApiEndpoint {
  constructor(http: HttpClient) {
    super(http, 'v2/planbuilder')
  }

  async previewPlan(input: object): Promise<Record<string, any>> {
    return (await this.http.post(`${this.path}/preview`, input)).data
  }

  async savePlan(plan: PlanBody): Promise<CalendarChangeSet & { Activities: WebRecord[] }> {
    return replaceAnnotations(this.http, (await this.http.post(`${this.path}/custom-plan/`, plan)).data)
  }

  getCustomPlanVolume(): Promise<number> {
    return this.#get('recommended-volume')
  }

  getExistingEventsAfterAndIncludingDate(date: DateTime): Promise<{ Events: WebRecord[]; StageEventModels: Record<string, any>[] }> {
    return this.#get(`existing-events?startDate=${midnight(date)}`)
  }

  async getExistingVacations(date: DateTime): Promise<WebAnnotation[]> {
    const named: { Id: string }[] = await this.#get(`existing-vacations?startDate=${midnight(date)}`)
    if (!named.length) return []
    return (await new AnnotationsEndpoint(this.http).getBatch(named.map(({ Id }) => Id))).models
  }

  /** Returns true if a change of the calendar on these days would make it impossible to edit the custom plan later. */
  async checkCustomPlanModification(firstDay: DateTime, lastDay?: DateTime): Promise<boolean> {
    const end = lastDay ? `&endDate=${lastDay.toISODate()}` : ''
    return (await this.#get(`check-custom-plan-modification?afterAndIncluding=${firstDay.toISODate()}${end}`)).WouldDisableModification
  }

  fetchCustomPlan(customPlanId: string, options?: GetOptions): Promise<Record<string, any>> {
    return this.#get(`custom-plan?${planQuery(customPlanId)}`, options)
  }

  /** Returns a ready-made plan that the member has added to the calendar. `groupId` identifies its planned activities. */
  fetchAdHocPlan(groupId: string, options?: GetOptions): Promise<{ CustomPlanId: string; Input: Record<string, any> }> {
    return this.#get(`ad-hoc-plan?plannedActivityGroupId=${encodeURIComponent(groupId)}`, options)
  }

  updateAdHocPlan(customPlanId: string, input: object) {
    return this.#put(`ad-hoc-plan?${planQuery(customPlanId)}`, { input })
  }

  updateCustomPlan(customPlanId: string, plan: PlanBody) {
    return this.#put(`custom-plan?${planQuery(customPlanId)}`, plan)
  }

  updateMastersPlan(customPlanId: string, plan: PlanBody) {
    return this.#put(`toggle-masters?${planQuery(customPlanId)}`, plan)
  }

  updateTriPlan(customPlanId: string, plan: PlanBody) {
    return this.#put(`reapply-tri-masters-plan?${planQuery(customPlanId)}`, plan)
  }

  updateFtpEvaluationMode(customPlanId: string, input: object) {
    return this.#put(`ftp-evaluation-mode?${planQuery(customPlanId)}`, { input })
  }

  async updateCustomPlanName(customPlanId: string, updatedName: string): Promise<PlanChanges> {
    const { data } = await this.http.post(`${this.path}/custom-plan-name?${planQuery(customPlanId)}`, { updatedName })
    return replaceAnnotations(this.http, data)
  }

  addRaceToCustomPlan(plannedActivityId: string) {
    return this.#put(`add-race?plannedActivityId=${encodeURIComponent(plannedActivityId)}`, {})
  }

  async #get(path: string, options?: GetOptions): Promise<any> {
    return (await this.http.get(`${this.path}/${path}`, options)).data
  }

  async #put(path: string, body: object): Promise<PlanChanges> {
    return replaceAnnotations(this.http, (await this.http.put(`${this.path}/${path}`, body)).data)
  }
}

const planQuery = (customPlanId: string) => `customPlanId=${encodeURIComponent(customPlanId)}`
