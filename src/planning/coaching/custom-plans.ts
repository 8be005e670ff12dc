import type { DateTime } from 'luxon'
import { reaction } from 'mobx'
import { utcDateOnly } from '../../domain/helpers/dates'
import type { SyncServiceProxy } from '../../sync/service/sync-service-proxy'
import type { AppDbContext } from '../context'
import { type PlanStyle, planStyle } from '../day-intensity'
import type { PlanPhase } from '../plans'
import type { PlanService } from './current-plans'

/**
 * The member's training plans, for the calendar. They are fetched again after each full sync, as the member may have another plan by then.
 */
export class CustomPlansStore {
  constructor(
    private readonly plans: Pick<PlanService, 'memberPlans' | 'refresh'>,
    private readonly db: Pick<AppDbContext, 'customPlanPhase' | 'plans'>,
    sync: Pick<SyncServiceProxy, 'isFullSyncInProgress'>,
  ) {
    reaction(
      () => sync.isFullSyncInProgress,
      (isSyncing) => isSyncing || void plans.refresh(),
    )
  }

  get existingPlans(): readonly PlanPhase[] {
    return this.plans.memberPlans
  }

  /** Finds the plan that applies on this day, and answers how it distributes its hard days over the week. */
  async styleOn(shownDay: DateTime): Promise<PlanStyle> {
    const day = utcDateOnly(shownDay)
    const isThen = ({ start, end }: { start: DateTime; end: DateTime }) => start <= day && day <= end
    const plan = this.existingPlans.find(isThen)
    const planId = plan && (plan.adHocPlanId ?? (await this.db.customPlanPhase.toArrayAsync()).find(isThen)?.planId)
    return planId === undefined ? { isMasters: false, isPolarized: false } : planStyle(this.db, planId)
  }
}
