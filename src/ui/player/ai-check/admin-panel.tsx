import { observer } from 'mobx-react-lite'
import { ComparisonStatus, RelativeComparison } from '../../../enums/coaching'
import type { AiWorkoutCheckStore, CheckOverrides } from '../../../player/ai-workout-check'
import { Button } from '../../kit/buttons'
import { Select } from '../../kit/fields/select/select'
import { TextInput } from '../../kit/fields/text-input'
import { kitElement } from '../../kit/kit-element'

/**
 * Debug panel for the check whether another workout suits the rider better. Administrators replace values of the web service's answer to
 * see every outcome.
 */
export const AiWorkoutCheckAdminPanel = observer(({ check }: { check: AiWorkoutCheckStore }) => {
  const { overrides } = check
  const number = (name: 'idealWorkoutId' | 'improvement', id: string, label: string) => (
    <TextInput
      id={id}
      label={label}
      placeholder={label}
      value={overrides[name] ?? ''}
      onChange={({ target }) => check.setOverrides({ [name]: wholeNumberIn(target.value) })}
    />
  )
  const choice = (name: 'relativeComparison' | 'status', label: string, labels: readonly string[]) => (
    <Select
      label={label}
      options={labels.map((text, value) => ({ value, label: text }))}
      value={overrides[name] ?? undefined}
      onChange={(value) => check.setOverrides({ [name]: value } satisfies Partial<CheckOverrides>)}
    />
  )
  return (
    <Column>
      <Button variant="secondary" onClick={() => void check.initAdmin()}>
        Restart Flow
      </Button>
      {number('idealWorkoutId', 'admin-idealworkoutid-input', 'Ideal Workout Id Override')}
      {number('improvement', 'admin-improvement-input', 'Improvement Override')}
      {choice('relativeComparison', 'Relative Comparison', comparisonLabels)}
      {choice('status', 'Status', statusLabels)}
      <Button variant="secondary" onClick={() => check.resetOverrides()}>
        Restart Overrides
      </Button>
    </Column>
  )
})

/** Parses a whole number, ignoring anything after its digits. Returns null if the text has no digits. */
function wholeNumberIn(text: string): number | null {
  const number = Number.parseInt(text, 10)
  return Number.isNaN(number) ? null : number
}

const labelsOf = <Value extends number>(labels: Record<Value, string>): readonly string[] => Object.values(labels)

const comparisonLabels = labelsOf<RelativeComparison>({
  [RelativeComparison.None]: 'None',
  [RelativeComparison.TooHard]: 'Too Hard',
  [RelativeComparison.TooEasy]: 'Too Easy',
  [RelativeComparison.Close]: 'Close',
  [RelativeComparison.Ideal]: 'Ideal',
})

const statusLabels = labelsOf<ComparisonStatus>({
  [ComparisonStatus.Success]: 'Success',
  [ComparisonStatus.Failure]: 'Failure',
  [ComparisonStatus.InvalidNotFound]: 'Invalid - Not Found',
  [ComparisonStatus.InvalidDob]: 'Invalid DOB',
  [ComparisonStatus.InvalidFtp]: 'Invalid FTP',
  [ComparisonStatus.InvalidWeightKg]: 'Invalid Weight',
  [ComparisonStatus.InvalidNoRecentActivities]: 'Invalid - No Recent Activities',
  [ComparisonStatus.InvalidWorkoutMissingProgressionId]: 'Invalid - Missing Progression Id',
  [ComparisonStatus.InvalidSprintWorkout]: 'Invalid - Spring Workout',
  [ComparisonStatus.InvalidWorkoutMissingProfileId]: 'Invalid - Missing Profile Id',
})

/** Column for the debug panel at the window's left edge. The text in the middle leaves room for it. */
const Column = kitElement('aside')({
  position: 'absolute',
  insetInlineStart: 16,
  top: 16,
  display: 'flex',
  flexDirection: 'column',
  gap: 12,
  width: 240,
  maxHeight: 'calc(100% - 32px)',
  overflow: 'auto',
  textAlign: 'start',
  '& ~ :not(button)': { marginInlineStart: 272 },
})
