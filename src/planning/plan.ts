import { modelOf, type PlainModel } from '../db/model'
import { customPlanPhase, type PlanCategory, plan } from '../db/tables/plans'

export class PlanEntity extends modelOf(plan) {
  declare readonly planCategory?: PlainModel<PlanCategory> | null
}

export class CustomPlanPhaseEntity extends modelOf(customPlanPhase) {
  declare readonly plan?: PlanEntity | null

  get planName(): string | undefined {
    return this.plan?.name
  }
}
