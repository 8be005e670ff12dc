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

/** What a dialog needs to ask the member whether their training plan should be adapted to a change of the calendar. */
export interface PlanAdaptation {
  /** True if a part of the training plan was changed or deleted; false if a new event could become part of the plan. */
  isDelete: boolean
  wouldExtendPlan: boolean
  /** Name of the training plan that would be adapted; empty if it isn't known. */
  planName: string
  currentEnd: string
  newEnd: string
  /** Runs when the member answers "Yes". */
  primaryAction: () => unknown
  /** Called when the member answers "No" or closes the dialog. */
  secondaryAction: () => void
}

export interface PlanDialogs {
  /**
   * Shows the dialog that asks whether to adapt the training plan. Returns a function that closes it, but not a newer dialog of this kind.
   */
  adaptPlan(adaptation: PlanAdaptation): () => void
}

export const IPlanDialogs = token<PlanDialogs>('IPlanDialogs')

/** Changes training plans that the web service has built for the member. */
export interface PlanBuilder {
  fetchCustomPlan(customPlanId: string): Promise<{ planBuilderInput: PlanBuilderInput | null; stageEvents: readonly unknown[] } | null>
  /** Sends other choices of the member for a training plan. Answers whether the web service has changed the plan. */
  updateCustomPlan(change: { customPlanId: string; input: PlanBuilderInput }): Promise<boolean>
  /** Makes a race on the calendar part of a training plan. Answers the id of that plan. */
  addRaceToCustomPlan(activityId: string): Promise<string | null>
}

export const IPlanBuilder = token<PlanBuilder>('IPlanBuilder')

/** Pages on which members can change a training plan by themselves. */
export interface PlanPages {
  /** Opens the page of a training plan inside the application. */
  openFor(customPlanId: string, activityId: string): void
  /** Opens the page with the races of a training plan in the browser. */
  openRaces(customPlanId: string): void
}

export const IPlanPages = token<PlanPages>('IPlanPages')

/** Asks the member after a change of the calendar whether their training plan should be adapted to it, and does so. */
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
   * Asks the member whether to adapt a training plan, if `customPlanId` names one. `activityId` is an event that could become part of the
   * plan; `groupId` is a stage race or another plan that was deleted from the calendar.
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
      // With a new event, the dialog also says when the training plan would end.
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

  // The methods below adapt a training plan, and answer whether that worked. A plan with stage races can't be adapted automatically, so
  // they open a page for the member.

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

  /**
   * Sends the member's choices for the training plan once more. The web service then builds the plan around the races and days as they are
   * now.
   */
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
    // A training plan that was built on another computer may not have been synchronised completely yet, so it's fetched.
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

/** Id of a training plan in those answers of the web service that concern no plan. */
const noPlan = '00000000-0000-0000-0000-000000000000'
/** Formats a date as text. Only English puts the month before the day. */
const textOf = (day: DateTime | undefined) =>
  (displayLanguage() === Locale.English
    ? day?.toFormat('MM-dd-yyyy')
    : day?.toLocaleString({ day: '2-digit', month: '2-digit', year: 'numeric' }, { locale: displayLanguage() })) ?? ''
