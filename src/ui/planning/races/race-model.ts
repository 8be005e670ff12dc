import type { DateTime, Duration } from 'luxon'
import type { StressEstimateType } from '../../../enums/activity'
import { FormModel } from '../../kit/form-model'
import type { ExistingPlan } from '../plan-rules'

/** What a race is validated against, such as other plans. It's read at each check. */
export interface RaceSurroundings {
  /** First day on which the race is allowed. */
  planStartDate: DateTime
  members: { readonly todaysDate: DateTime | null; readonly current: { readonly isMetric: boolean } | null }
  /** Plans with which the race must not overlap. */
  existingPlans?: readonly ExistingPlan[]
  /** True if the race is a triathlon or one of its legs. */
  isTri?: boolean
}

/** Form field for a value of a race. */
export interface RaceField<Value> {
  label: string
  placeholder?: string
  value: Value
  /** Name of the model's field: that of the planned value, or of what was done. */
  fieldName: string
  onChange: (value: Value) => void
}

export type StressEstimate = Record<'tss' | 'stressEstimateValue', number | null> & { stressEstimateType: StressEstimateType }

export interface RaceFields {
  notes: RaceField<string>
  stressEstimateType: RaceField<StressEstimateType>
  stressEstimateValue: RaceField<number>
  tss: RaceField<number | null>
  /** `duration` and `distance` are missing for stage races as a whole. */
  duration?: RaceField<Duration | null>
  distance?: RaceField<number | null>
}

/** Base class for the models of single races and stage races. */
export abstract class RaceModel extends FormModel {
  abstract readonly updateStressEstimateValues: (estimate: StressEstimate) => void

  constructor(protected readonly surroundings: RaceSurroundings) {
    super()
  }

  /** Today's date in the member's time zone. */
  get today(): DateTime {
    return this.surroundings.members.todaysDate!
  }

  get planStartDate(): DateTime {
    return this.surroundings.planStartDate
  }

  get existingPlans(): readonly ExistingPlan[] {
    return this.surroundings.existingPlans ?? []
  }

  /** Returns the fields for rating and stress score. Each of them changes both values. */
  protected stressFields(type: StressEstimateType, value: number, tss: number | null): Omit<RaceFields, 'notes'> {
    const { updateStressEstimateValues } = this
    const estimate = { stressEstimateType: type, stressEstimateValue: value, tss }
    return {
      stressEstimateType: { label: '', value: type, fieldName: '', onChange: () => {} },
      stressEstimateValue: {
        label: '',
        value,
        fieldName: '',
        onChange: (stressEstimateValue) => updateStressEstimateValues({ ...estimate, stressEstimateValue }),
      },
      tss: { label: '', value: tss, fieldName: '', onChange: (tss) => updateStressEstimateValues({ ...estimate, tss }) },
    }
  }
}
