import type { DateTime, Duration } from 'luxon'
import type { StressEstimateType } from '../../../enums/activity'
import { FormModel } from '../../kit/form-model'
import type { ExistingPlan } from '../plan-rules'

/** What a race is planned into. It's read at each check. */
export interface RaceSurroundings {
  /** No race lies before it. */
  planStartDate: DateTime
  members: { readonly todaysDate: DateTime | null; readonly current: { readonly isMetric: boolean } | null }
  /** Those that the race has to keep away from. */
  existingPlans?: readonly ExistingPlan[]
  /** The race is a triathlon, or one of its legs. */
  isTri?: boolean
}

/** How a form shows one of the race's values, and where it puts a change. */
export interface RaceField<Value> {
  label: string
  placeholder?: string
  value: Value
  /** Which value it is: that of the plan, or of what was done. */
  fieldName: string
  onChange: (value: Value) => void
}

export type StressEstimate = Record<'tss' | 'stressEstimateValue', number | null> & { stressEstimateType: StressEstimateType }

export interface RaceFields {
  notes: RaceField<string>
  stressEstimateType: RaceField<StressEstimateType>
  stressEstimateValue: RaceField<number>
  tss: RaceField<number | null>
  /** Whole stage races have neither. */
  duration?: RaceField<Duration | null>
  distance?: RaceField<number | null>
}

/** What a single race and one of several stages have in common. */
export abstract class RaceModel extends FormModel {
  abstract readonly updateStressEstimateValues: (estimate: StressEstimate) => void

  constructor(protected readonly surroundings: RaceSurroundings) {
    super()
  }

  /** Where the member lives. */
  get today(): DateTime {
    return this.surroundings.members.todaysDate!
  }

  get planStartDate(): DateTime {
    return this.surroundings.planStartDate
  }

  get existingPlans(): readonly ExistingPlan[] {
    return this.surroundings.existingPlans ?? []
  }

  /** A rating and a score change together. */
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
