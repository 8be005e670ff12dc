/*
 * Sample views of the association box, with and without a match, for rides and for other
 * activities. `WithDay` supplies the planned activities that the menu offers, and each ride or
 * activity carries its own match.
 */
import { Duration } from 'luxon'
import { ActivityType } from '../../enums/activity'
import { OpenType } from '../../enums/planning'
import type { PlannedActivity } from '../../planning/planned-activity'
import { sceneActivity, scenePlan, sceneRide } from '../calendar/cards/scene-items'
import { ActivityAssociation, RideAssociationList } from './ride-association'
import { plannedRide, WithDay } from './test-day'

/**
 * Passing null gives a ride that has completed no planned activity.
 */
const matchedBy = (matchedActivity: PlannedActivity | null) => sceneRide({ isOutside: true }, { matchedActivity })
/**
 * With a duration of zero, a strength activity shows its number of sets but no estimated duration.
 */
const strength = scenePlan({
  id: 'strength',
  name: 'Core and Legs',
  type: ActivityType.StrengthTraining,
  duration: Duration.fromMillis(0),
  notes: 'Slowly, with a straight back.',
})
const run = scenePlan({ id: 'run', name: 'Easy Run along the Lake', type: ActivityType.Running })
const planned = [plannedRide('a'), run]

export const Matched = () => (
  <WithDay planned={planned}>
    <RideAssociationList ride={matchedBy(plannedRide('a', { notes: 'Steady, and no sprints at the signs.' }))} />
    <RideAssociationList ride={matchedBy(scenePlan({ name: 'Coffee Ride', openType: OpenType.GroupRide }))} />
    <ActivityAssociation activity={sceneActivity(ActivityType.Running, {}, { matchedPlannedActivity: run })} />
    <ActivityAssociation activity={sceneActivity(ActivityType.StrengthTraining, {}, { matchedPlannedActivity: strength })} />
  </WithDay>
)

/**
 * The second day has nothing planned, so its menu button is left out and just the text remains.
 */
export const Unmatched = () => (
  <>
    <WithDay planned={planned}>
      <RideAssociationList ride={matchedBy(null)} />
      <ActivityAssociation activity={sceneActivity(ActivityType.Running)} />
    </WithDay>
    <WithDay planned={[]}>
      <RideAssociationList ride={matchedBy(null)} />
    </WithDay>
  </>
)

/**
 * This is the same component under a second name, so changes to `Matched` show up here too.
 */
export const German = Matched
