import { Duration } from 'luxon'
import type { Service } from '../../../core/services'
import { ActivityType, StressEstimateType } from '../../../enums/activity'
import { MemberRole } from '../../../enums/member'
import { OpenType } from '../../../enums/planning'
import { PlannedActivity } from '../../../planning/planned-activity'
import { plannedRow } from '../../../planning/test-planning'
import { sceneToday, WithPlanning } from '../scene-services'
import { ActivityForm } from './form'

interface FormProps {
  activity: Parameters<typeof plannedRow>[1]
  services?: readonly Service[]
}

export function Form({ activity, services }: FormProps) {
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

const effort = { stressEstimateType: StressEstimateType.Uir, stressEstimateValue: 6 }
const done = {
  ...{ isManualComplete: true, actualDuration: Duration.fromObject({ minutes: 48 }), actualNotes: 'Windy' },
  ...{ actualStressEstimateType: StressEstimateType.Tss, actualStressEstimateValue: 55, notes: 'To the lighthouse and back' },
}

export const run = { type: ActivityType.Running, name: 'Long Run', ...effort }

export const Run = () => <Form activity={run} />
export const RunDone = () => <Form activity={{ ...run, ...done }} />
export const Swim = () => (
  <Form activity={{ type: ActivityType.Swimming, name: 'Lanes', distance: 1500, duration: Duration.fromMillis(0) }} />
)
export const Strength = () => <Form activity={{ type: ActivityType.StrengthTraining, name: 'Legs' }} />
export const Ride = () => <Form activity={{ openType: OpenType.GroupRide, name: 'Group Ride', ...effort }} />
export const Yoga = () => <Form activity={{ type: ActivityType.Yoga, name: 'Stretching' }} />
export const German = () => <Form activity={{ openType: OpenType.ZwiftRace, name: 'Rennen', ...effort, ...done }} />
