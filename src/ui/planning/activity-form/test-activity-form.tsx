import type { Service } from '../../../core/services'
import { ActivityType, StressEstimateType } from '../../../enums/activity'
import { MemberRole } from '../../../enums/member'
import { PlannedActivity } from '../../../planning/planned-activity'
import { plannedRow } from '../../../planning/test-planning'
import { sceneToday, WithPlanning } from '../scene-services'
import { ActivityForm } from './form'

// Renders the form for activities without a workout, for the component gallery and tests.

interface FormProps {
  activity: Parameters<typeof plannedRow>[1]
  services?: readonly Service[]
}

export function FormOf({ activity, services }: FormProps) {
  const planned = new PlannedActivity(plannedRow('a', { date: sceneToday, ...activity }))
  return (
    <WithPlanning
      activities={[planned]}
      roles={[MemberRole.AppAllActivityTypes]}
      services={services}
      open={(panels) => panels.openSidePanel(ActivityForm, { activity: planned, collapse: false }, { size: 'medium' })}
    />
  )
}

export const effort = { stressEstimateType: StressEstimateType.Uir, stressEstimateValue: 6 }

export const run = { type: ActivityType.Running, name: 'Long Run', ...effort }
