import { Duration } from 'luxon'
import { ActivityType, StressEstimateType } from '../../../enums/activity'
import { OpenType } from '../../../enums/planning'
import { effort, FormOf, run } from './test-activity-form'

const done = {
  isManualComplete: true,
  actualDuration: Duration.fromObject({ minutes: 48 }),
  actualNotes: 'Windy',
  actualStressEstimateType: StressEstimateType.Tss,
  actualStressEstimateValue: 55,
  notes: 'To the lighthouse and back',
}

export const Run = () => <FormOf activity={run} />
export const RunDone = () => <FormOf activity={{ ...run, ...done }} />
export const Swim = () => (
  <FormOf activity={{ type: ActivityType.Swimming, name: 'Lanes', distance: 1500, duration: Duration.fromMillis(0) }} />
)
export const Strength = () => <FormOf activity={{ type: ActivityType.StrengthTraining, name: 'Legs' }} />
export const Ride = () => <FormOf activity={{ openType: OpenType.GroupRide, name: 'Group Ride', ...effort }} />
export const Yoga = () => <FormOf activity={{ type: ActivityType.Yoga, name: 'Stretching' }} />
export const German = () => <FormOf activity={{ openType: OpenType.ZwiftRace, name: 'Rennen', ...effort, ...done }} />
