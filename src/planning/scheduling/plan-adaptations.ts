import type { DateTime } from 'luxon'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import { token } from '../../core/services'
import { AnnotationType, RacePriority } from '../../enums/calendar'
import type { AppDbContext } from '../context'

/** What the member is asked when a change of the calendar touches their plan. */
export interface PlanAdaptation {
  /** Something of the plan has changed or gone. Otherwise a new event could join it. */
  isDelete: boolean
  wouldExtendPlan: boolean
  /** Empty when it isn't known. */
  planName: string
  currentEnd: string
  newEnd: string
  /** "Yes" */
  primaryAction: () => unknown
  /** "No", and whatever else closes the dialog. */
  secondaryAction: () => void
}

export interface PlanDialogs {
  adaptPlan(adaptation: PlanAdaptation): void
  close(): void
}

export const IPlanDialogs = token<PlanDialogs>('IPlanDialogs')

/** Offers to adapt the member's plan. */
export class PlanAdaptations {
  constructor(
    private readonly db: Pick<AppDbContext, 'annotations' | 'plannedActivities'>,
    private readonly dialogs: PlanDialogs,
    private readonly log: TaggedLogger,
  ) {}

  /** Asks nothing when no plan is named. `activityId` is an event that could join the plan. */
  async adjustCustomPlan(customPlanId: string | null | undefined, wouldExtendPlan = false, activityId?: string): Promise<void> {
    if (!customPlanId || customPlanId === noPlan) return
    const texts = await this.#textsOf(customPlanId, activityId).catch((error) =>
      this.log.log('The plan to be adapted is not known:', error),
    )
    const close = () => this.dialogs.close()
    this.dialogs.adaptPlan({
      ...{ isDelete: !activityId, wouldExtendPlan, planName: '', currentEnd: '', newEnd: '', ...texts },
      ...{ primaryAction: close, secondaryAction: close },
    })
  }

  async #textsOf(customPlanId: string, activityId?: string) {
    const { annotations, plannedActivities } = this.db
    const starts = await annotations.where((row) => row.typeId.is(AnnotationType.CustomPlanStart)).toArrayAsync()
    const plan = starts.find((start) => start.customPlanId === customPlanId)
    if (!plan?.plannedActivityGroupId) return { planName: plan?.title ?? '' }
    const ofPlan = await plannedActivities.where((row) => row.plannedActivityGroupId.is(plan.plannedActivityGroupId)).toArrayAsync()
    const last = ofPlan.reduce<DateTime | undefined>((latest, { date }) => (latest && latest > date ? latest : date), undefined)
    const event = activityId ? await plannedActivities.get(activityId) : undefined
    const end = event && (event.racePriority === RacePriority.A ? event.date.plus({ weeks: 1 }) : event.date).endOf('week')
    return { planName: plan.title, currentEnd: textOf(last), newEnd: textOf(end) }
  }
}

/** Some answers name no plan with this. */
const noPlan = '00000000-0000-0000-0000-000000000000'
const textOf = (day: DateTime | undefined) => day?.toFormat('MM-dd-yyyy') ?? ''
