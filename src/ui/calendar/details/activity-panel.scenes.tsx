import { DateTime, Duration } from 'luxon'
import { Activity } from '../../../domain/activities/activity'
import { ActivityMetricType, ActivityType, StressEstimateType } from '../../../enums/activity'
import { MemberRole } from '../../../enums/member'
import { sceneRun, sceneSwim } from '../../analysis/scene-activities'
import { Row } from '../../kit/gallery/layout'
import { ActivityDetails } from './activity-panel'
import { DetailsScene, type DetailsSceneProps } from './test-details'

const activity = (type: ActivityType, others: object, relations: object = {}) =>
  Object.defineProperties(
    new Activity({
      id: 'a',
      memberId: 7,
      dateTime: DateTime.utc(2024, 3, 5, 6),
      type,
      notes: null,
      stressType: StressEstimateType.Tss,
      ...others,
    } as never),
    Object.fromEntries(
      Object.entries({ metrics: [], values: [], matchedPlannedActivity: null, ...relations }).map(([key, value]) => [key, { value }]),
    ),
  )

const panelOf = (item: Activity, props: Omit<DetailsSceneProps, 'children'> = {}) => (
  <DetailsScene {...props}>
    <ActivityDetails item={item} />
  </DetailsScene>
)

const run = sceneRun()
const swim = sceneSwim()
const minutes = (count: number) => ({ type: ActivityMetricType.ActiveDuration, value: 60 * count })
const sets = [ActivityMetricType.WorkingSetsCore, ActivityMetricType.WorkingSetsUpperBody].map((type, at) => ({ type, value: 6 + at }))

export const Run = () =>
  panelOf(
    activity(
      ActivityType.Running,
      { duration: 2700, externalName: 'Along the Lode' },
      {
        runningActivity: {
          distance: 8.9,
          activeDuration: Duration.fromObject({ minutes: 44 }),
          duration: 2700,
          startLocation: null,
          stressEstimateType: 1,
          stressEstimateValue: 48,
        },
      },
    ),
    { file: { workoutData: run.workoutData, intervalData: run.intervals } as never },
  )

export const SwimAndStrength = () => (
  <Row>
    {panelOf(
      activity(ActivityType.Swimming, { stressValue: 22 }, { metrics: [minutes(25), { type: ActivityMetricType.Distance, value: 526 }] }),
      {
        fileModel: {
          workoutData: swim.workoutData,
          intervalData: run.intervals,
          intervalSummaries: swim.calculatedIntervals,
          activityType: ActivityType.Swimming,
          poolLengthUnit: 'Statute',
        },
      },
    )}
    {panelOf(activity(ActivityType.StrengthTraining, { duration: 2400, stressValue: 18 }, { metrics: [minutes(40), ...sets] }), {
      roles: [MemberRole.AppAllActivityTypes],
    })}
  </Row>
)
