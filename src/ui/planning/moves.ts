import type { DateTime } from 'luxon'
import { RacePriority, type RecurrenceEditScope } from '../../enums/calendar'
import { RequestStatus } from '../../enums/services'
import { translate } from '../../members/locale/catalog'
import type { MemberService } from '../../members/member-service'
import type { AppDbContext } from '../../planning/context'
import type { PlannedActivity } from '../../planning/planned-activity'
import type { CalendarSchedulingService } from '../../planning/scheduling/calendar-scheduling-service'
import { saved } from '../../planning/scheduling/messages'
import { seriesFault } from '../../planning/scheduling/series-fault'
import type { PlanAdaptationsStore } from './adaptations/store'
import { dayFault } from './form-rules'
import { isTooNearToAnother } from './plan-rules'
import { raceRuleMessages } from './races/messages'
import type { EditScope } from './repeat/scope'

interface PlanningSurroundings {
  db: { plannedActivities: Pick<AppDbContext['plannedActivities'], 'getAllFromCache'> }
  members: Pick<MemberService, 'todaysDate'>
}

/**
 * The reason why a planned activity can't be saved on its day, to be translated; null when it can. Forms and dragging share it. `scope`
 * says how much of a series follows.
 */
export function planningFault(
  activity: PlannedActivity,
  scope: RecurrenceEditScope | undefined,
  { db, members }: PlanningSurroundings,
): string | null {
  const aRaces = db.plannedActivities.getAllFromCache('racePriority', RacePriority.A)
  return (
    dayFault(activity.date, members.todaysDate!) ??
    (isTooNearToAnother(activity, aRaces) ? raceRuleMessages.tooNear : null) ??
    seriesFault(activity, scope)
  )
}

/** Moves planned activities to other days by the rules of their forms. */
export class PlannedMoves {
  constructor(
    private readonly db: PlanningSurroundings['db'],
    private readonly members: PlanningSurroundings['members'],
    private readonly scheduling: Pick<
      CalendarSchedulingService,
      'addOrUpdatePlannedActivity' | 'displayErrorBanner' | 'displaySuccessBanner' | 'moveTriathlon'
    >,
    private readonly adaptations: Pick<PlanAdaptationsStore, 'checkPlannedWorkout'>,
  ) {}

  /** The member sees the activity there at once, and back on its old day if the web service refuses. They read how it went. */
  async move(activity: PlannedActivity, date: DateTime, scope?: EditScope): Promise<void> {
    const moved = activity.clone({ date })
    const fault = planningFault(moved, scope, { db: this.db, members: this.members })
    if (fault) return this.scheduling.displayErrorBanner(translate(fault))
    const { status, error } = await (activity.isTriathlonStage
      ? this.scheduling.moveTriathlon(activity, date)
      : this.scheduling.addOrUpdatePlannedActivity(moved, {
          scope,
          optimisticUpdate: true,
          hideBanner: true,
          metrics: activity.recurrenceMetrics,
        }))
    if (status === RequestStatus.Error) return this.scheduling.displayErrorBanner(String(error))
    this.scheduling.displaySuccessBanner(saved.updated)
    // Only the form of workouts asks this.
    if (activity.workoutId !== null) await this.adaptations.checkPlannedWorkout()
  }
}
