import type { DateTime } from 'luxon'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import { token } from '../../core/services'
import { AnnotationType, RacePriority } from '../../enums/calendar'
import { Locale } from '../../enums/member'
import { displayLanguage } from '../../members/locale/catalog'
import type { AppDbContext } from '../context'
import type { PlanBuilderInput } from '../plans'
import type { Notices } from './calendar-writer'
import { failed } from './messages'

/** Question to the member when a change to the calendar affects their plan. */
export interface PlanAdaptation {
  /** True when a part of the plan was changed or deleted; false when a new event could join the plan. */
  isDelete: boolean
  wouldExtendPlan: boolean
  /** Name of the plan; empty when it isn't known. */
  planName: string
  currentEnd: string
  newEnd: string
  /** Runs when the member answers "Yes". */
  primaryAction: () => unknown
  /** Runs when the member answers "No" or closes the dialog. */
  secondaryAction: () => void
}

export interface PlanDialogs {
  /** Shows the question, and returns a function that closes it. That function leaves a newer question open. */
  adaptPlan(adaptation: PlanAdaptation): () => void
}

export const IPlanDialogs = token<PlanDialogs>('IPlanDialogs')

/** Changes the plans that were built for the member. */
export interface PlanBuilder {
  fetchCustomPlan(customPlanId: string): Promise<{ planBuilderInput: PlanBuilderInput | null; stageEvents: readonly unknown[] } | null>
  /** Answers whether the web service accepted the change. */
  updateCustomPlan(change: { customPlanId: string; input: PlanBuilderInput }): Promise<boolean>
  /** Answers the id of the plan that now contains the race. */
  addRaceToCustomPlan(activityId: string): Promise<string | null>
}

export const IPlanBuilder = token<PlanBuilder>('IPlanBuilder')

/** Pages on which members change plans by hand. */
export interface PlanPages {
  /** Opens a plan in the application's window. */
  openFor(customPlanId: string, activityId: string): void
  /** Opens the plan's races in the browser. */
  openRaces(customPlanId: string): void
}

export const IPlanPages = token<PlanPages>('IPlanPages')

/** Offers to adapt the member's plan after a change to the calendar, and does so. */
export class PlanAdaptations {
  constructor(
    private readonly db: Pick<AppDbContext, 'annotations' | 'plannedActivities'>,
    private readonly dialogs: PlanDialogs,
    private readonly notices: Notices,
    private readonly builder: () => PlanBuilder,
    private readonly pages: () => PlanPages,
    private readonly log: TaggedLogger,
  ) {}

  /**
   * Asks whether to adapt a plan, if `customPlanId` names one. `activityId` is an event that could join the plan, `groupId` a stage race or
   * another plan that was deleted from the calendar.
   */
  async adjustCustomPlan(
    customPlanId: string | null | undefined,
    wouldExtendPlan = false,
    activityId?: string,
    groupId?: string,
  ): Promise<void> {
    if (!customPlanId || customPlanId === noPlan) return
    const adapt = async () => {
      if (activityId) return this.#addRace(customPlanId, activityId)
      return groupId ? this.#openRaces(customPlanId) : this.#reapply(customPlanId)
    }
    const texts = await this.#textsOf(customPlanId, activityId).catch((error) =>
      this.log.log('The plan to be adapted is not known:', error),
    )
    const primaryAction = async () => {
      if (await adapt()) close()
      else this.notices.show('operation failed', { type: 'error', text: failed.other, onClose: () => this.notices.hide() })
    }
    const close = this.dialogs.adaptPlan({
      // The plan's new end is known only when an event joins it.
      isDelete: !activityId,
      wouldExtendPlan: wouldExtendPlan && !!activityId,
      planName: '',
      currentEnd: '',
      newEnd: '',
      ...texts,
      primaryAction,
      secondaryAction: () => close(),
    })
  }

  // Each of these methods answers whether the plan was adapted. Members change plans with stage races by hand, on a page.

  async #addRace(customPlanId: string, activityId: string): Promise<boolean> {
    const plan = await this.builder().fetchCustomPlan(customPlanId)
    if (plan?.stageEvents.length) {
      this.pages().openFor(customPlanId, activityId)
      return true
    }
    const joined = await this.builder().addRaceToCustomPlan(activityId)
    const race = joined && (await this.db.plannedActivities.get(activityId))
    if (race) await this.db.plannedActivities.update({ id: activityId, customPlanId: joined })
    return !!joined
  }

  /** Sends the plan's input again, so that the web service adapts the plan to its changed races and days. */
  async #reapply(customPlanId: string): Promise<boolean> {
    const plan = await this.builder().fetchCustomPlan(customPlanId)
    if (!plan?.planBuilderInput) return false
    if (plan.stageEvents.length) return this.#openRaces(customPlanId)
    return this.builder().updateCustomPlan({ customPlanId, input: plan.planBuilderInput })
  }

  #openRaces(customPlanId: string): boolean {
    this.pages().openRaces(customPlanId)
    return true
  }

  async #textsOf(customPlanId: string, activityId?: string) {
    const { annotations, plannedActivities } = this.db
    const starts = await annotations.where((row) => row.typeId.is(AnnotationType.CustomPlanStart)).toArrayAsync()
    const plan = starts.find((start) => start.customPlanId === customPlanId)
    // A plan that was built on another computer may not be synchronised completely yet.
    const fetched = !plan && activityId ? await this.builder().fetchCustomPlan(customPlanId) : null
    const planName = plan?.title ?? fetched?.planBuilderInput?.name ?? ''
    if (!plan?.plannedActivityGroupId) return { planName }
    const ofPlan = await plannedActivities.where((row) => row.plannedActivityGroupId.is(plan.plannedActivityGroupId)).toArrayAsync()
    const last = ofPlan.reduce<DateTime | undefined>((latest, { date }) => (latest && latest > date ? latest : date), undefined)
    const event = activityId ? await plannedActivities.get(activityId) : undefined
    const end = event && (event.racePriority === RacePriority.A ? event.date.plus({ weeks: 1 }) : event.date).endOf('week')
    return { planName, currentEnd: textOf(last), newEnd: textOf(end) }
  }
}

/** Plan id in answers that concern no plan. */
const noPlan = '00000000-0000-0000-0000-000000000000'
/** Formats a date. Only English puts the month first. */
const textOf = (day: DateTime | undefined) =>
  (displayLanguage() === Locale.English
    ? day?.toFormat('MM-dd-yyyy')
    : day?.toLocaleString({ day: '2-digit', month: '2-digit', year: 'numeric' }, { locale: displayLanguage() })) ?? ''
