import type { DateTime, Duration } from 'luxon'
import type { StressEstimateType } from '../../../enums/activity'
import { FormModel } from '../../kit/form-model'
import type { ExistingPlan } from '../plan-rules'

/** The data with which a race is validated, such as other training plans. It's read at each check. */
export interface RaceSurroundings {
  /** First day on which the race is allowed. */
  planStartDate: DateTime
  members: { readonly todaysDate: DateTime | null; readonly current: { readonly isMetric: boolean } | null }
  /** Training plans with which the race must not overlap. */
  existingPlans?: readonly ExistingPlan[]
  /** True if the race is a triathlon or one of its legs. */
  isTri?: boolean
}

/** Describes a field in the form of a race: its label, its value and what happens on a change. */
export interface RaceField<Value> {
  label: string
  placeholder?: string
  value: Value
  /**
   * Name of the property that the field changes, by which its validation errors are found. What was planned and what was done are different
   * properties, for example `duration` and `actualDuration`.
   */
  fieldName: string
  onChange: (value: Value) => void
}

export type StressEstimate = Record<'tss' | 'stressEstimateValue', number | null> & { stressEstimateType: StressEstimateType }

export interface RaceFields {
  notes: RaceField<string>
  stressEstimateType: RaceField<StressEstimateType>
  stressEstimateValue: RaceField<number>
  tss: RaceField<number | null>
  /** A stage race as a whole has no `duration` and `distance`, as these belong to its stages. */
  duration?: RaceField<Duration | null>
  distance?: RaceField<number | null>
}

/** Base class for the form data of single races and stage races. */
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

  /** Returns the form's fields for effort rating and training stress score. If the member changes one, the other changes, too. */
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
