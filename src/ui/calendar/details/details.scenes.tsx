import { Duration } from 'luxon'
import { Fragment } from 'react'
import { ActivityType, WorkoutType } from '../../../enums/activity'
import { RacePriority } from '../../../enums/calendar'
import { MemberRole } from '../../../enums/member'
import { OpenType, RecommendationReason } from '../../../enums/planning'
import { ProgressionId, WorkoutTypeCategory } from '../../../enums/progression'
import { ExternalService } from '../../../enums/services'
import { insideRide, outsideRide } from '../../analysis/scene-activities'
import { Row } from '../../kit/gallery/layout'
import { kitElement } from '../../kit/kit-element'
import type { DetailsItem } from './models/factory'
import { ActivityDetailsPanel } from './panel'
import { DetailsScene, type DetailsSceneProps, hiddenPlan, scenePlan, sceneRide, sceneWorkout, today } from './test-details'

/** Shows two panels side by side in the component gallery. It widens the gallery's page, as they don't fit otherwise. */
const Pair = kitElement(Row)({ flexWrap: 'nowrap', marginBottom: 24, 'main:has(&)': { minWidth: 'max-content' } })

const panelOf = (item: DetailsItem, props: Omit<DetailsSceneProps, 'children'> = {}) => (
  <DetailsScene {...props}>
    <ActivityDetailsPanel item={item} />
  </DetailsScene>
)

const outside = {
  type: WorkoutType.Outside,
  name: 'Pettit Outside',
  description: 'Find a quiet road. Ride 10 minutes at {90} watts, five times, with 5 minutes at {50} watts in between.',
}
const hasOutside = { outsideWorkout: sceneWorkout(outside) }
const longName = 'Endurance with Sprints, Seated Accelerations and a Long Cooldown -3'
const onTheRoad = { isOutside: true, distance: 64.2, outsideSpeedAvg: 29.4, outsideSpeedMax: 61.3, outsideElevationGain: 1034 }
const tomorrow = today.plus({ days: 1 })

export const Workouts = () => (
  <Pair>
    {panelOf(sceneWorkout({}, hasOutside))}
    {panelOf(sceneWorkout(outside), { providers: [ExternalService.Wahoo] })}
  </Pair>
)

export const Planned = () => (
  <Pair>
    {panelOf(
      scenePlan(
        {
          timeOfDay: Duration.fromObject({ hours: 18 }),
          recommendationReason: RecommendationReason.BestMatch,
          notes: 'After work',
        },
        { workout: sceneWorkout({}, hasOutside) },
      ),
      { roles: [MemberRole.RpeModelRecommendation] },
    )}
    {panelOf(scenePlan({ date: tomorrow, racePriority: RacePriority.A, workoutId: null, name: 'Hill Climb' }, { workout: null }))}
  </Pair>
)

export const Hidden = () => (
  <Pair>
    {panelOf(hiddenPlan())}
    {panelOf(hiddenPlan({ profileId: WorkoutTypeCategory.OnOffs, progressionId: ProgressionId.VO2Max }), { height: 1200 })}
  </Pair>
)

const rest = { type: ActivityType.Rest, workoutId: null, name: 'Rest Day' }

export const Rest = () => (
  <Pair>
    {panelOf(scenePlan({ ...rest, recommendationReason: RecommendationReason.RedDayRest }, { workout: null }))}
    {panelOf(scenePlan(rest, { workout: null }))}
  </Pair>
)

export const OpenRideAndGroup = () => (
  <Pair>
    {panelOf(scenePlan({ openType: OpenType.GroupRide, originalDayOfWeek: 2, name: 'Group Ride', notes: 'Meet at the bridge' }))}
    {panelOf(scenePlan({ groupWorkoutRoomId: 'ABC234' }), { height: 800 })}
  </Pair>
)

export const Rides = () => (
  <Pair>
    {panelOf(sceneRide({ notes: 'The fan stopped in the second block.' }), { answer: 3 })}
    {panelOf(
      sceneRide(
        { ...onTheRoad, outsideWorkoutName: longName, workoutId: null, duration: Duration.fromObject({ hours: 26 }) },
        { workout: null },
      ),
      { file: outsideRide(180) },
    )}
  </Pair>
)

export const RideBeforeItsFileAndWithout = () => (
  <Pair>
    {panelOf(sceneRide(), { file: 'being read' })}
    {panelOf(sceneRide({ notes: 'Still here' }), { file: 'missing', roles: [MemberRole.WorkoutScoring] })}
  </Pair>
)

/** Details panels in German, high enough to need no scrolling. */
export const German = () => (
  <Pair>
    {[
      sceneWorkout({}, hasOutside),
      sceneWorkout(outside),
      scenePlan({ racePriority: RacePriority.B }, { workout: sceneWorkout({}, hasOutside) }),
      scenePlan({ groupWorkoutRoomId: 'ABC234' }),
      scenePlan({ openType: OpenType.SoloRide, name: 'Donnerstagabendtrainingsausfahrt', isManualComplete: true }),
      sceneRide({ ...onTheRoad, outsideWorkoutName: longName, notes: 'Gegenwind' }),
    ].map((item, at) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: the order never changes.
      <Fragment key={at}>
        {panelOf(item, { height: 1200, file: { ...insideRide(45), intervalData: [] }, providers: [ExternalService.Wahoo] })}
      </Fragment>
    ))}
  </Pair>
)
