import type { AnnotationsEndpoint } from '../../api/endpoints/planning/annotations'
import type { CalendarSchedulingEndpoint } from '../../api/endpoints/planning/calendar'
import type { PlannedActivitiesEndpoint, PlannedActivityGroupsEndpoint } from '../../api/endpoints/planning/planned-activities'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { RideUpdates } from '../../domain/rides/ride-updates'
import { RequestStatus } from '../../enums/services'
import type { MemberService } from '../../members/member-service'
import { RequestStatusState } from '../../members/request-status'
import type { SyncRequests } from '../../members/sync-requests'
import type { AppDbContext } from '../context'
import type { CalendarWriter, Notices } from './calendar-writer'
import type { PlanAdaptations } from './plan-adaptations'
import type { RecurrenceSchedulingService } from './recurrence-scheduling-service'

/** Clients for those parts of the web service that change the calendar. */
export interface CalendarClients {
  activities: Pick<
    PlannedActivitiesEndpoint,
    'delete' | 'get' | 'getBatch' | 'put' | 'toggleOpenType' | 'updateGroupWorkout' | 'updateNextWorkoutStatus'
  >
  annotations: Pick<AnnotationsEndpoint, 'delete' | 'deleteGroupedAnnotations' | 'put'>
  groups: Pick<PlannedActivityGroupsEndpoint, 'delete' | 'post'>
  weeks: Pick<CalendarSchedulingEndpoint, 'clear' | 'copyWeeks' | 'moveWeeks' | 'pullWeeks' | 'pushWeeks'>
}

export interface SchedulingServices {
  readonly db: AppDbContext
  readonly members: Pick<MemberService, 'loggedInMember' | 'todaysDate' | 'utcToday'>
  readonly clients: CalendarClients
  readonly writer: Pick<CalendarWriter, 'write'>
  readonly series: RecurrenceSchedulingService
  readonly plans: Pick<PlanAdaptations, 'adjustCustomPlan'>
  readonly notices: Notices
  readonly rides: Pick<RideUpdates, 'updateWorkoutRecordAndImages'>
  readonly sync: Pick<SyncRequests, 'resyncRide' | 'syncPlannedActivities'>
  readonly log: TaggedLogger
}

/**
 * Base class for code that changes the calendar. It tells observers whether a change is running, and shows the member a banner with the
 * result.
 */
export class CalendarChanges extends RequestStatusState {
  constructor(protected readonly services: SchedulingServices) {
    super()
  }

  displaySuccessBanner(text: string) {
    this.#show('create success', 'success', text)
  }

  displayDeletedBanner(text: string) {
    this.#show('delete success', 'success', text)
  }

  displayErrorBanner(text: string) {
    this.#show('operation failed', 'error', text)
  }

  /** Sets the observable status to `Pending` while `work` runs, and then to `Success` or `Error`. */
  protected change<T>(work: () => Promise<T>, onFailure: (error: unknown) => T): Promise<T> {
    this.setStatus(RequestStatus.Pending)
    return this.attempt(async () => {
      const result = await work()
      this.setStatus(RequestStatus.Success)
      return result
    }, onFailure)
  }

  protected async attempt<T>(work: () => Promise<T>, onFailure: (error: unknown) => T): Promise<T> {
    try {
      return await work()
    } catch (error) {
      this.services.log.logWithIndexing("The calendar wasn't changed:", error)
      this.setStatus(RequestStatus.Error)
      return onFailure(error)
    }
  }

  #show(id: string, type: 'success' | 'error', text: string) {
    const { notices } = this.services
    notices.show(id, { type, text, onClose: () => notices.hide() })
  }
}
