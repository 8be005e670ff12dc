import { computed, makeObservable, observableRef, reaction, runInAction, when } from 'mobx'
import type { CustomPlansClient } from '../../api/endpoints/planning/custom-plans'
import type { OnlineService } from '../../api/online'
import { describeError } from '../../core/logging/errors'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import { CustomPlanDiscipline } from '../../enums/calendar'
import type { MemberService } from '../../members/member-service'
import type { MemberSettingService } from '../../members/member-settings'
import { MemberSettingKey } from '../../members/setting-keys'
import { isTriathlon } from '../disciplines'
import { type PlanPhase, plansFrom, plansFromRecords } from '../plans'

/** The member's current and future plans. */
export class PlanService {
  private plans: readonly PlanPhase[] = []
  /** Number of requests for plans so far. With it, a late answer is recognised and doesn't replace the answer to a newer request. */
  #asked = 0
  #answered = 0

  constructor(
    private readonly members: Pick<MemberService, 'memberId' | 'todaysDate'>,
    private readonly online: Pick<OnlineService, 'isOnline'>,
    private readonly client: Pick<CustomPlansClient, 'getCurrent'>,
    private readonly settings: Pick<MemberSettingService, 'addOrUpdate'>,
    private readonly log: TaggedLogger,
  ) {
    makeObservable<this, 'plans'>(this, { plans: observableRef, memberPlans: computed, currentPlan: computed })
    const follow = (memberId: number | null) => {
      runInAction(() => (this.plans = []))
      if (memberId !== null) void this.fetchMemberPlans()
    }
    reaction(() => members.memberId, follow, { fireImmediately: true })
  }

  /** The member's plans, in the order in which the web service lists them. A plan that has ended is left out from midnight on. */
  get memberPlans(): readonly PlanPhase[] {
    const { todaysDate } = this.members
    return todaysDate ? plansFrom(todaysDate, this.plans) : []
  }

  getCurrent(): readonly PlanPhase[] {
    return this.memberPlans
  }

  get hasCurrentOrFuturePlans(): boolean {
    return this.memberPlans.length > 0
  }

  /** The plan that runs today. */
  get currentPlan(): PlanPhase | undefined {
    const { todaysDate } = this.members
    return this.memberPlans.find(({ start }) => start <= todaysDate!)
  }

  /** Whether the plan that applies today was taken from the catalogue without changes. */
  get isAdhocPlan(): boolean {
    return this.currentPlan?.discipline === CustomPlanDiscipline.AdHocPlan
  }

  /** Whether the member follows the plan with the number `id` in the catalogue, and has taken it from there without changes. */
  isAdhocPlanByPlanId(id: number): boolean {
    return this.memberPlans.find(({ adHocPlanId }) => adHocPlanId === id)?.discipline === CustomPlanDiscipline.AdHocPlan
  }

  isTriathlonPlanByCustomPlanId(id: string): boolean {
    const plan = this.memberPlans.find((plan) => plan.id === id)
    return !!plan && isTriathlon(plan.discipline)
  }

  /** Fetches the member's plans again, after one of them was changed. */
  refresh(): Promise<void> {
    return this.fetchMemberPlans(true)
  }

  /** Fetches the member's plans as soon as the web service can be reached. When that fails, the plans known so far stay. */
  async fetchMemberPlans(forceUpdate = false): Promise<void> {
    const { memberId } = this.members
    const question = ++this.#asked
    const isWanted = () => this.members.memberId === memberId && question > this.#answered
    await when(() => this.members.memberId !== memberId || (this.online.isOnline && this.members.todaysDate !== null))
    if (memberId === null || !isWanted()) return
    try {
      const plans = plansFromRecords(await this.client.getCurrent({ cache: true, forceUpdate }))
      if (!isWanted()) return
      this.#answered = question
      runInAction(() => (this.plans = plans))
      // A member without a plan has none that could need a change, so the setting that says so is switched off.
      if (!this.hasCurrentOrFuturePlans) {
        await this.settings.addOrUpdate(MemberSettingKey.NeedsAdaptation, false, { highPriority: true })
      }
    } catch (error) {
      this.log.log(`The member's plans could not be read. ${describeError(error)}`)
    }
  }
}
