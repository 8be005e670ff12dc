import type { DateTime } from 'luxon'
import type { RideType } from '../../../enums/planning'
import type { CancellationToken } from '../../http/cancellation'
import type { HttpClient } from '../../http/client'
import { ApiEndpoint, SyncEndpoint } from '../sync-endpoint'
import { type CalendarChangeSet, midnight, replaceAnnotations, type WebRecord } from './calendar-changes'

export interface PlannedActivityChanges extends CalendarChangeSet {
  Activities: WebRecord[]
  PlannedActivityMetrics: WebRecord[]
  /** The ride that was matched with the activity. */
  UpdatedWorkoutRecord: WebRecord | null
  /** A race could become part of the plan in `CustomPlanId`. */
  CanAddToCustomPlan: boolean
  WouldExtendPlan: boolean
}

export class PlannedActivitiesEndpoint extends SyncEndpoint<WebRecord> {
  constructor(http: HttpClient) {
    super(http, { path: 'v3/plannedactivities' })
  }

  async put(activity: object, cancelToken?: CancellationToken): Promise<PlannedActivityChanges> {
    const { data } = await this.http.put(this.path, activity, { cancelToken })
    return replaceAnnotations(this.http, data, cancelToken)
  }

  async delete(id: string, memberId: number, cancelToken?: CancellationToken): Promise<CalendarChangeSet> {
    const changes = await this.deleteAt(`${this.path}?id=${encodeURIComponent(id)}&memberid=${memberId}`, { cancelToken })
    return replaceAnnotations(this.http, changes ?? {}, cancelToken)
  }

  /** Has another workout chosen, for so much time and such effort. */
  async updateAiProperties(
    choice: { PlannedActivityId: string; DurationInSeconds: number; Zone: number; ProfileId: number },
    cancelToken?: CancellationToken,
  ): Promise<{ NewWorkoutId: number }> {
    return (await this.http.put(`${this.path}/update-ai-properties`, choice, { cancelToken })).data
  }

  async updateGroupWorkout(roomId: string, start: DateTime, cancelToken?: CancellationToken): Promise<{ Activity: WebRecord }> {
    const body = { GroupWorkoutRoomId: roomId, ScheduledStartUtc: start }
    return (await this.http.put(`${this.path}/update-group-workout`, body, { cancelToken })).data
  }

  /** As a preview it answers what the activity would become. */
  async toggleOpenType(
    id: string,
    rideType: RideType,
    isPreview = false,
    cancelToken?: CancellationToken,
  ): Promise<{ Activity: WebRecord }> {
    return (await this.http.post(`${this.path}/${encodeURIComponent(id)}/toggle/${rideType}`, isPreview, { cancelToken })).data
  }

  /** Reveals the plan's next workout if it's time. */
  async updateNextWorkoutStatus(planId: string, cancelToken?: CancellationToken): Promise<{ Activities: WebRecord[] }> {
    return (await this.http.put(`${this.path}/update-next-workout-status`, { planId }, { cancelToken })).data
  }
}

/** Plans of the catalogue and stage races. */
export class PlannedActivityGroupsEndpoint extends ApiEndpoint {
  constructor(http: HttpClient) {
    super(http, 'v2/plannedactivitygroups')
  }

  /** Puts a plan on the calendar, from a week on. */
  async post(
    plan: {
      memberId: number
      planId: number
      startingWeek: DateTime
      trainingDays: unknown
      /** Plans around time off. */
      adaptForHiatus: boolean
      ftpEvaluationMode: number | null
    },
    now: DateTime,
    cancelToken?: CancellationToken,
  ): Promise<CalendarChangeSet & { Activities: WebRecord[] }> {
    const body = { ...plan, startingWeek: midnight(plan.startingWeek), created: now, updated: now }
    const { data } = await this.http.post(this.path, body, { cancelToken })
    return replaceAnnotations(this.http, data, cancelToken)
  }

  async delete(groupId: string, cancelToken?: CancellationToken): Promise<{ CustomPlanId?: string | null }> {
    return (await this.deleteAt(`${this.path}?groupId=${encodeURIComponent(groupId)}`, { cancelToken })) ?? {}
  }
}
