import type { DateTime } from 'luxon'
import type { PlanBody, PlanBuilderEndpoint } from '../../../api/endpoints/planning/plan-builder'
import type { OnlineService } from '../../../api/online'
import { describeError, describeErrorMessage } from '../../../core/logging/errors'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import type { AnnotationRow } from '../../../db/tables/annotations'
import { readRecord } from '../../../domain/web-records/fields'
import { RequestStatus } from '../../../enums/services'
import type { MemberService } from '../../../members/member-service'
import { RequestStatusState } from '../../../members/request-status'
import type { SyncRequests } from '../../../members/sync-requests'
import { annotationToVacation, type Vacation } from '../../../planning/annotations'
import type { PlanService } from '../../../planning/coaching/current-plans'
import { type PlanBuilderInput, planInputToRecord, planToRecord } from '../../../planning/plans'
import type { CalendarSchedulingService } from '../../../planning/scheduling/calendar-scheduling-service'
import type { CalendarWriter } from '../../../planning/scheduling/calendar-writer'
import { annotationFields, type PlannedEvent, type StageRace } from '../../../planning/web-records'
import type { PlanEventModel } from '../races/plan-event'
import type { StageEventModel } from '../races/stage-event'
import {
  type CustomPlan,
  customPlanFrom,
  eventFrom,
  type PlanPreview,
  planInputFrom,
  previewFrom,
  type RaceFrame,
  stageRaceFrom,
} from './mappers'

/** Races for which a training plan is built: new ones, and those that are on the calendar already. */
export interface BuilderRaces {
  activities: readonly PlanEventModel[]
  stageEvents: readonly StageEventModel[]
  existingEvents: readonly PlanEventModel[]
  existingStageEvents: readonly StageEventModel[]
}

export interface PlanUpdate extends Partial<BuilderRaces> {
  customPlanId: string
  input: PlanBuilderInput
  isTriPlan?: boolean
  /** Applies the plan's setting for masters (older riders) to each of its blocks, which are some consecutive weeks each. */
  flattenMastersSettingPerPhase?: boolean
  /** First day on which the changed training plan differs. */
  editPhaseDate?: DateTime
}

/**
 * Builds and changes the member's training plans at the web service, and stores the changed calendar on this computer. A change counts as
 * made once the service has accepted it: the next sync brings what couldn't be stored.
 */
export class PlanBuilderService extends RequestStatusState {
  /** True if the last attempt to save a new plan failed. The web service may have saved it nevertheless, if only its answer was lost. */
  #isUnsure = false

  constructor(
    private readonly client: PlanBuilderEndpoint,
    private readonly writer: Pick<CalendarWriter, 'write'>,
    private readonly online: Pick<OnlineService, 'isOnline'>,
    private readonly members: Pick<MemberService, 'loggedInMember' | 'memberId' | 'current' | 'todaysDate' | 'utcToday'>,
    private readonly scheduling: Pick<CalendarSchedulingService, 'deletePlanFromCalendar'>,
    private readonly plans: Pick<PlanService, 'memberPlans' | 'refresh'>,
    private readonly sync: Pick<SyncRequests, 'syncFull'>,
    private readonly log: TaggedLogger,
  ) {
    super()
  }

  // Previews and recommendations

  /** Returns a preview of the training plan. It has no weeks if the request fails. */
  async previewPlan(input: PlanBuilderInput): Promise<PlanPreview> {
    return (await this.#preview(input, previewFrom)) ?? previewFrom({})
  }

  /** Returns a preview of changes to a training plan on the calendar. Null if the request fails. */
  async previewCustomPlanChanges(input: PlanBuilderInput): Promise<CustomPlan | null> {
    return this.#preview(input, (answer) => customPlanFrom(answer, this.#racesFrom(input.startDate)))
  }

  async #preview<T>(input: PlanBuilderInput, read: (answer: Readonly<Record<string, any>>) => T): Promise<T | null> {
    const ask = async () => read(await this.client.previewPlan(planInputToRecord(input)))
    return this.online.isOnline ? this.#try(ask, texts.preview) : null
  }

  /** Returns how much the web service recommends the member to train. Null while offline, or if the request fails. */
  async getRecommendedVolume(): Promise<number | null> {
    return this.online.isOnline ? this.#try(() => this.client.getCustomPlanVolume(), texts.volume) : null
  }

  // Races and plans on the calendar

  /** Returns the races that are on the calendar already. Null if the request fails. */
  async getExistingEvents(startDate: DateTime, races = this.#racesFrom(startDate)) {
    const ask = async () => {
      const { Events, StageEventModels } = await this.client.getExistingEventsAfterAndIncludingDate(startDate)
      return {
        events: (Events ?? []).map((event) => eventFrom(event, races)),
        stageEvents: (StageEventModels ?? []).map((race) => stageRaceFrom(race, races)),
      }
    }
    return this.online.isOnline ? this.#try(ask, texts.events) : null
  }

  async getExistingVacations(startDate: DateTime): Promise<Vacation[]> {
    const answer = this.online.isOnline ? await this.#try(() => this.client.getExistingVacations(startDate), texts.vacations) : null
    return (answer ?? []).map((record) => annotationToVacation(readRecord<AnnotationRow>(annotationFields, record) as AnnotationRow))
  }

  /**
   * Loads a training plan from the web service, never from a cache: it may have been changed on the phone, and saving it replaces all of
   * it.
   */
  async fetchCustomPlan(customPlanId: string, races?: RaceFrame): Promise<CustomPlan | null> {
    if (!this.#isOnlineFor('fetch custom plan')) return null
    return this.#try(async () => {
      const answer = await this.client.fetchCustomPlan(customPlanId)
      const start = planInputFrom(answer.Input)?.startDate ?? this.members.todaysDate!
      return customPlanFrom(answer, races ?? this.#racesFrom(start))
    }, texts.plan(customPlanId))
  }

  /** Loads a ready-made training plan that the member has put on their calendar. */
  async fetchAdHocPlan(plannedActivityGroupId: string): Promise<{ customPlanId: string; input: PlanBuilderInput } | null> {
    if (!this.online.isOnline) return null
    const answer = await this.#try(() => this.client.fetchAdHocPlan(plannedActivityGroupId), texts.plan(plannedActivityGroupId))
    return answer && { customPlanId: answer.CustomPlanId, input: planInputFrom(answer.Input)! }
  }

  // Changing plans

  /** Saves a new training plan. Returns whether the web service accepted it. */
  async savePlan(input: PlanBuilderInput, races: BuilderRaces): Promise<boolean> {
    if (!this.#isOnlineFor('save plan')) return false
    const taken = this.#isUnsure && (await this.#findTaken(input))
    if (taken) return this.updateCustomPlan({ customPlanId: taken.id, input, ...races })
    const post = () => this.client.savePlan(this.#bodyOf(input, races))
    const isSaved = !!(await this.#change(() => this.writer.write(post), texts.save))
    this.#isUnsure = !isSaved
    return isSaved
  }

  /**
   * Finds a new plan that the web service has saved although its answer was lost. A member's plans don't overlap, so name and first week
   * are enough to identify it.
   */
  async #findTaken({ name, startDate }: PlanBuilderInput) {
    await this.plans.refresh()
    return this.plans.memberPlans.find((plan) => plan.name === name && plan.start.hasSame(startDate, 'week'))
  }

  /** Saves changes to a training plan. Returns whether the web service accepted them. */
  async updateCustomPlan({ customPlanId, input, isTriPlan, flattenMastersSettingPerPhase, editPhaseDate, ...races }: PlanUpdate) {
    const body = this.#bodyOf(input, races)
    const put = () => {
      if (isTriPlan) return this.client.updateTriPlan(customPlanId, body)
      if (flattenMastersSettingPerPhase) return this.client.updateMastersPlan(customPlanId, body)
      return this.client.updateCustomPlan(customPlanId, { ...body, editPhaseDate })
    }
    return !!(await this.#change(() => this.writer.write(put), texts.update(customPlanId)))
  }

  async updateFtpEvaluationMode(customPlanId: string, input: PlanBuilderInput): Promise<boolean> {
    const put = () => this.client.updateFtpEvaluationMode(customPlanId, planInputToRecord(input))
    return !!(await this.#change(() => this.writer.write(put), texts.update(customPlanId)))
  }

  async updateCustomPlanName(customPlanId: string, name: string): Promise<boolean> {
    const post = () => this.client.updateCustomPlanName(customPlanId, name)
    return !!(await this.#change(() => this.writer.write(post), texts.update(customPlanId)))
  }

  /** Adds a race to a training plan. Returns the id of the plan, or null if that failed. */
  async addRaceToCustomPlan(plannedActivityId: string): Promise<string | null> {
    const put = () => this.client.addRaceToCustomPlan(plannedActivityId)
    return (await this.#change(() => this.writer.write(put), texts.addRace))?.CustomPlanId ?? null
  }

  /** Deletes a training plan and tells the member whether that worked. */
  async deleteExistingPlan(plannedActivityGroupId: string): Promise<boolean> {
    if (!this.#isOnlineFor('delete plan')) return false
    this.setStatus(RequestStatus.Pending)
    const isDeleted = await this.scheduling.deletePlanFromCalendar(plannedActivityGroupId)
    if (isDeleted) await this.plans.refresh()
    this.setStatus(isDeleted ? RequestStatus.Success : RequestStatus.Error)
    return isDeleted
  }

  /**
   * Returns the body of a request that builds a plan. The type casts are safe: races without a day or a training stress don't pass
   * validation.
   */
  #bodyOf(input: PlanBuilderInput, { activities, stageEvents, ...existing }: Partial<BuilderRaces>): PlanBody {
    const races = {
      events: activities as readonly unknown[] as PlannedEvent[],
      stageRaces: stageEvents as readonly unknown[] as StageRace[],
      existingEvents: existing.existingEvents as readonly unknown[] as PlannedEvent[],
      existingStageRaces: existing.existingStageEvents as readonly unknown[] as StageRace[],
    }
    return planToRecord(input, races, this.members.loggedInMember.id, this.members.utcToday)
  }

  #racesFrom(planStartDate: DateTime): RaceFrame {
    return (isTri) => ({ planStartDate, members: this.members, isTri })
  }

  #isOnlineFor(what: string): boolean {
    if (this.online.isOnline) return true
    this.log.log(`Cannot ${what}: offline`)
    this.setStatus(RequestStatus.Error)
    return false
  }

  /**
   * Sends a change of a training plan, then refreshes the list of plans and starts a full sync. The web service's answer lacks changes that
   * other computers have made since the last sync; without these, old activities would stay beside the changed plan.
   */
  async #change<T>(request: () => Promise<T>, failure: FailureTexts): Promise<T | null> {
    const answer = await this.#try(request, failure)
    if (answer) {
      void this.plans.refresh()
      void this.sync.syncFull()
    }
    return answer
  }

  /**
   * Runs a request about training plans. Meanwhile and afterwards, the property `Status` says whether it's running, has succeeded or has
   * failed. Returns null if it fails.
   */
  async #try<T>(request: () => Promise<T>, failure: FailureTexts): Promise<T | null> {
    this.setStatus(RequestStatus.Pending)
    try {
      const answer = await request()
      this.setStatus(RequestStatus.Success)
      return answer
    } catch (error) {
      this.setStatus(RequestStatus.Error)
      this.log.logWithIndexing(`${failure.what} ${describeError(error)}`)
      const message = describeErrorMessage(error)
      const reason = (Object.keys(failure.reasons ?? {}) as (keyof typeof signs)[]).find((reason) => signs[reason].test(message))
      if (reason) this.log.logWithIndexing(failure.reasons![reason])
      return null
    }
  }
}

interface FailureTexts {
  what: string
  /** Texts that tell the member why a request failed. The reason is recognised by a pattern in the error's message. */
  reasons?: Partial<Record<keyof typeof signs, string>>
}

const signs = {
  missing: /404|Not Found/,
  forbidden: /403|Forbidden/,
  conflicting: /409|Conflict/,
  invalid: /422|validation/,
  unreachable: /network|timeout/i,
}

const texts = {
  preview: { what: 'Failed to preview plan:' },
  volume: { what: 'Failed to fetch the recommended volume:' },
  events: { what: 'Failed to fetch existing events:' },
  vacations: { what: 'Failed to fetch existing time off:' },
  addRace: { what: 'Failed to add a race to the plan:' },
  save: {
    what: 'Failed to save plan:',
    reasons: {
      forbidden: 'Access denied to save plan',
      invalid: 'Plan validation failed - check input data',
      unreachable: 'Network error while saving plan',
    },
  },
  plan: (id: string): FailureTexts => ({
    what: `Failed to fetch custom plan (ID: ${id}):`,
    reasons: {
      missing: `Custom plan with ID ${id} was not found`,
      forbidden: `Access denied to custom plan with ID ${id}`,
      unreachable: 'Network error while fetching custom plan',
    },
  }),
  update: (id: string): FailureTexts => ({
    what: `Failed to update custom plan (ID: ${id}):`,
    reasons: {
      missing: `Custom plan with ID ${id} was not found for update`,
      forbidden: `Access denied to update custom plan with ID ${id}`,
      conflicting: 'Conflict updating custom plan - plan may have been modified by another process',
      unreachable: 'Network error while updating custom plan',
    },
  }),
}
