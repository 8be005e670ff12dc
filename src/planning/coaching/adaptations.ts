import { type DateTime, Duration } from 'luxon'
import type { CustomPlansClient } from '../../api/endpoints/planning/custom-plans'
import type { PlanChanges } from '../../api/endpoints/planning/plan-builder'
import type { OnlineService } from '../../api/online'
import type { WorkoutRecordStatusService } from '../../api/ride-status'
import { describeErrorMessage } from '../../core/logging/errors'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { PlannedActivityRow } from '../../db/tables/planning'
import { parseDuration } from '../../domain/helpers/dates'
import type { SurveyResponseService } from '../../domain/rides/survey/survey-response'
import { moment, readRecord } from '../../domain/web-records/fields'
import { AdaptationType } from '../../enums/coaching'
import type { PlannedActivityGroup } from '../annotations'
import type { AppDbContext } from '../context'
import type { PlannedActivity } from '../planned-activity'
import { annotationFrom, type CalendarWriter, storeChanges } from '../scheduling/calendar-writer'
import { plannedActivityFields } from '../web-records'

/** Changes to a training plan that the web service proposes. The calendar doesn't contain them yet. */
export interface ProposedChanges {
  activities: PlannedActivity[]
  annotations: PlannedActivityGroup[]
  /** End of the plan's current phase. */
  phaseEndDate: DateTime | null
}

export interface AdaptationStatus extends ProposedChanges {
  /** Id of the plan to change; empty if no change is proposed. */
  customPlanId: string
  adaptationType: AdaptationType
  /** Ids of the planned activities that the proposal would change. */
  pendingActivities: string[]
  deletedPlannedActivitiesRampTestDays: unknown[]
}

/** A workout that the web service has proposed and the member has refused, and the planned one that they keep instead. */
export interface RefusedWorkout {
  originalWorkoutId: number
  suggestedWorkoutId: number
  workoutDate: DateTime
}

/** Adapts the member's training plan to what they did, what they missed and when they have no time. */
export class PlanAdaptationService {
  constructor(
    private readonly db: Pick<AppDbContext, 'annotations' | 'calendarRecurrences' | 'plannedActivities'>,
    private readonly client: CustomPlansClient,
    private readonly writer: Pick<CalendarWriter, 'write'>,
    private readonly online: Pick<OnlineService, 'isOnline'>,
    private readonly rideStatus: Pick<WorkoutRecordStatusService, 'getLatestWorkoutRecordStatus' | 'isPolling'>,
    private readonly surveys: Pick<SurveyResponseService, 'hasSyncedSurveyResponse' | 'isPolling'>,
    private readonly log: TaggedLogger,
  ) {}

  /**
   * Asks the web service which changes it proposes for the plan. Null means to ask again later: the service can't be reached, or doesn't
   * know yet how the last ride went.
   */
  async adaptStatus(): Promise<AdaptationStatus | null> {
    if (!this.online.isOnline || this.rideStatus.isPolling || this.surveys.isPolling) return null
    const { id, settled } = await this.rideStatus.getLatestWorkoutRecordStatus()
    if (!settled || !(await this.surveys.hasSyncedSurveyResponse(id))) return null
    const answer = await this.client.adaptStatus()
    const { Activities, AdaptationType: adaptationType, CustomPlanId, PendingActivities } = answer
    if (!Activities?.AddedOrModified.length && !Activities?.Deleted.length) return nothingToAdapt
    return {
      ...this.#proposed(answer),
      customPlanId: CustomPlanId ?? '',
      adaptationType,
      pendingActivities: PendingActivities,
      deletedPlannedActivitiesRampTestDays: answer.DeletedPlannedActivitiesRampTestDays,
    }
  }

  async adaptOverview(customPlanId: string): Promise<ProposedChanges> {
    return this.#proposed(await this.client.adaptOverview(customPlanId))
  }

  /** Lets the web service change the plan as it has proposed. Answers null when that failed. */
  async adaptCustomPlan(customPlanId: string, deletedWorkoutsToKeep: readonly string[]): Promise<PlanChanges | null> {
    try {
      return await this.#change(() => this.client.adaptCustomPlan(customPlanId, deletedWorkoutsToKeep))
    } catch (error) {
      this.log.log(`Error adapting custom plan: ${describeErrorMessage(error)}.`)
      return null
    }
  }

  async adaptMissedWorkoutsAndVacation(customPlanId: string, days: number): Promise<void> {
    await this.#change(() => this.client.adaptMissedWorkoutsAndVacation(customPlanId, days))
  }

  async testSkipPlanWeek(customPlanId: string): Promise<void> {
    await this.#change(() => this.client.testSkipPlanWeek(customPlanId))
  }

  async testSkipPlanDay(customPlanId: string): Promise<void> {
    await this.#change(() => this.client.testSkipPlanDay(customPlanId))
  }

  /**
   * Tells the web service that the member refuses one proposed workout or, without `refused`, all proposed changes. Never throws: after a
   * failure the service just proposes them again.
   */
  async dismissAdaptations(refused?: RefusedWorkout | null): Promise<void> {
    const proposal = refused ? { ...refused, workoutDate: refused.workoutDate.toFormat('yyyy/M/d') } : undefined
    try {
      await this.#send(() => this.client.dismissAdaptations(proposal))
    } catch (error) {
      this.log.log(`Error dismissing adaptations: ${describeErrorMessage(error)}.`)
    }
  }

  /** Adaptations that the newer model proposes. */
  getRpeModelAdaptations(): Promise<Record<string, any> | null> {
    return this.client.newAdaptStatus()
  }

  /** Replaces a planned workout by the one that the web service has proposed. Answers whether the service has accepted that. */
  async acceptRpeAdaptation(updatedPlannedActivityId: string, replacementWorkoutId: number): Promise<boolean> {
    try {
      await this.#send(() => this.client.acceptRpeAdaptation({ updatedPlannedActivityId, replacementWorkoutId }))
      return true
    } catch (error) {
      this.log.log(`Error accepting RPE adaptations: ${describeErrorMessage(error)}.`)
      return false
    }
  }

  /** Looks for a plan that has any day in this period, and answers its id. Null if there is none. */
  getOverlappingPlan(start: DateTime, end: DateTime): Promise<string | null> {
    return this.client.getOverlappingPlan(start, end)
  }

  #change(request: () => Promise<PlanChanges>): Promise<PlanChanges> {
    return this.writer.write(request, (answer) => storeChanges(this.db, withWholeDays(answer)))
  }

  #send(request: () => Promise<unknown>) {
    return this.writer.write(request, async () => {})
  }

  #proposed(answer: PlanChanges & { PhaseEndDate: string | null }): ProposedChanges {
    const { annotations, plannedActivities } = this.db
    const { Activities, Annotations } = withWholeDays(answer)
    const rows = (Activities?.AddedOrModified ?? []).map((record) => readRecord<PlannedActivityRow>(plannedActivityFields, record))
    return {
      activities: rows.map((row) => plannedActivities.newObject(row as PlannedActivityRow)),
      annotations: Annotations.AddedOrModified.map((record) => annotations.newObject(annotationFrom(record) as any)),
      phaseEndDate: (moment.read!(answer.PhaseEndDate) as DateTime | undefined) ?? null,
    }
  }
}

const nothingToAdapt: AdaptationStatus = {
  activities: [],
  annotations: [],
  customPlanId: '',
  adaptationType: AdaptationType.None,
  pendingActivities: [],
  phaseEndDate: null,
  deletedPlannedActivitiesRampTestDays: [],
}

/** Rounds the durations of time off to whole days. They are an hour too long or too short if summer time begins or ends meanwhile. */
function withWholeDays<Changes extends PlanChanges>(changes: Changes): Changes {
  const AddedOrModified = changes.Annotations.AddedOrModified.map((annotation) => {
    const days = Math.round(parseDuration(annotation.duration ?? '').as('days'))
    return days > 0 ? { ...annotation, duration: Duration.fromObject({ days }).toISO() } : annotation
  })
  return { ...changes, Annotations: { ...changes.Annotations, AddedOrModified } }
}
