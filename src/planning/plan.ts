import { entityOf, type PlainEntity } from '../db/entity'
import { customPlanPhase, type PlanCategory, plan } from '../db/tables/plans'

export class PlanEntity extends entityOf(plan) {
  declare readonly planCategory?: PlainEntity<PlanCategory> | null
}

export class CustomPlanPhaseEntity extends entityOf(customPlanPhase) {
  declare readonly plan?: PlanEntity | null

  get planName(): string | undefined {
    return this.plan?.name
  }
}
