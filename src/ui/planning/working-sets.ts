import { totalOf, type WorkingSets } from '../../planning/activity-metrics'
import { StepperAction } from '../kit/fields/form/stepper'
import type { WorkingSetsInputProps } from '../kit/fields/form/working-sets-input'
import { isNumberOfSets } from './form-rules'

/**
 * Returns the props of the input for sets in strength training. `change` gets all sets after one was changed. Errors are shown only once
 * the member has tried to save.
 */
export function workingSetsProps(sets: WorkingSets, change: (sets: WorkingSets) => void, isChecked = false): WorkingSetsInputProps {
  const { core, full, lower, upper } = sets
  const setterOf = (region: keyof WorkingSets) => (action: StepperAction, text?: string) => {
    const step = action === StepperAction.Increment ? 1 : -1
    change({ ...sets, [region]: action === StepperAction.Set ? Number(text) : sets[region] + step })
  }
  const isWrong = (region: keyof WorkingSets) => isChecked && !isNumberOfSets(sets[region])
  return {
    coreSets: core,
    fullSets: full,
    lowerSets: lower,
    upperSets: upper,
    totalWorkingSets: totalOf(sets),
    setCoreSets: setterOf('core'),
    setFullSets: setterOf('full'),
    setLowerSets: setterOf('lower'),
    setUpperSets: setterOf('upper'),
    errors: {
      invalidCoreSets: isWrong('core'),
      invalidFullSets: isWrong('full'),
      invalidLowerSets: isWrong('lower'),
      invalidUpperSets: isWrong('upper'),
    },
  }
}
