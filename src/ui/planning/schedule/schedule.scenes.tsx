import { Duration } from 'luxon'
import { WorkoutsEndpoint } from '../../../api/endpoints/workouts'
import type { Service } from '../../../core/services'
import { workoutRow } from '../../../domain/workouts/test-workouts'
import { Workout } from '../../../domain/workouts/workout'
import { MemberRole } from '../../../enums/member'
import { OpenType, PlannedActivityStatus } from '../../../enums/planning'
import { CalendarRecurrence } from '../../../planning/calendar-recurrence'
import { PlannedActivity } from '../../../planning/planned-activity'
import { plannedRow, seriesRow } from '../../../planning/test-planning'
import { sceneToday, standIn, WithPlanning } from '../scene-services'
import { GroupWorkoutInvitePanel } from './invite'
import type { Scheduled } from './model'
import { ScheduleWorkoutPanel } from './panel'

const baxter = new Workout(workoutRow(1, { name: 'Baxter', duration: Duration.fromObject({ hours: 1 }), tss: 50 }))

const planned = (others: Parameters<typeof plannedRow>[1] = {}) =>
  new PlannedActivity(plannedRow('a', { workoutId: 1, name: 'Baxter', date: sceneToday, ...others }))

export const Form = ({ services = [], ...props }: Scheduled & { roles?: MemberRole[]; services?: readonly Service[] }) => (
  <WithPlanning
    roles={props.roles}
    activities={props.activity ? [props.activity] : []}
    services={[standIn(WorkoutsEndpoint, { getWorkoutProfilesByZone: async () => zones }), ...services]}
    open={(panels) => panels.openSidePanel(ScheduleWorkoutPanel, { collapse: false, backAction() {}, ...props }, { size: 'medium' })}
  />
)

const zones = [{ Id: 33, Name: 'Endurance', WorkoutProfileOptions: [{ Id: 4, Name: 'Waves', Durations: [30, 60, 90] }] }]

export const New = () => <Form workout={baxter} />
export const ForGroup = () => <Form workout={baxter} isForGroup />

const series = new CalendarRecurrence(seriesRow('s', { occurrences: 8 }))
const timeOfDay = Duration.fromObject({ hours: 7 })
export const everyWeek = () => planned({ timeOfDay }).clone({ calendarRecurrence: series, recurrenceIndex: 0 })
export const Repeating = () => <Form activity={everyWeek()} />
export const German = () => <Form activity={everyWeek()} />

export const OpenRide = () => <Form activity={planned({ openType: OpenType.GroupRide, name: 'Sunday in the Hills' })} />

export const Hidden = () => {
  const activity = planned({ status: PlannedActivityStatus.Hidden })
  // Related rows come from a database.
  const workout = new Workout(workoutRow(1, { profileId: 4, progressionId: 33 }))
  Object.defineProperties(activity, { workout: { value: workout }, calendarStatus: { value: PlannedActivityStatus.Hidden } })
  return <Form activity={activity} roles={[MemberRole.RpeModelRecommendation]} />
}

export const Invitation = () => (
  <WithPlanning open={(panels) => panels.openSidePanel(GroupWorkoutInvitePanel, { roomCode: 'K7R-4QX' }, { size: 'medium' })} />
)
