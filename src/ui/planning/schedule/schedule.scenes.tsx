import { Duration } from 'luxon'
import { workoutRow } from '../../../domain/workouts/test-workouts'
import { Workout } from '../../../domain/workouts/workout'
import { MemberRole } from '../../../enums/member'
import { OpenType, PlannedActivityStatus } from '../../../enums/planning'
import { WithPlanning } from '../scene-services'
import { GroupWorkoutInvitePanel } from './invite'
import { everyWeek, planned, ScheduleForm } from './test-schedule'

const baxter = new Workout(workoutRow(1, { name: 'Baxter', duration: Duration.fromObject({ hours: 1 }), tss: 50 }))

export const New = () => <ScheduleForm workout={baxter} />
export const ForGroup = () => <ScheduleForm workout={baxter} isForGroup />

export const Repeating = () => <ScheduleForm activity={everyWeek()} />
export const German = () => <ScheduleForm activity={everyWeek()} />

export const OpenRide = () => <ScheduleForm activity={planned({ openType: OpenType.GroupRide, name: 'Sunday in the Hills' })} />

export const Hidden = () => {
  const activity = planned({ status: PlannedActivityStatus.Hidden })
  // Sets the activity's workout and status, which otherwise come from the database.
  const workout = new Workout(workoutRow(1, { profileId: 4, progressionId: 33 }))
  Object.defineProperties(activity, { workout: { value: workout }, calendarStatus: { value: PlannedActivityStatus.Hidden } })
  return <ScheduleForm activity={activity} roles={[MemberRole.RpeModelRecommendation]} />
}

export const Invitation = () => (
  <WithPlanning open={(panels) => panels.openSidePanel(GroupWorkoutInvitePanel, { roomCode: 'K7R-4QX' }, { size: 'medium' })} />
)
