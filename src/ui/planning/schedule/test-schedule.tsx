import { Duration } from 'luxon'
import { WorkoutsEndpoint } from '../../../api/endpoints/workouts'
import type { Service } from '../../../core/services'
import type { MemberRole } from '../../../enums/member'
import { CalendarRecurrence } from '../../../planning/calendar-recurrence'
import { PlannedActivity } from '../../../planning/planned-activity'
import { plannedRow, seriesRow } from '../../../planning/test-planning'
import { sceneToday, standIn, WithPlanning } from '../scene-services'
import type { Scheduled } from './model'
import { ScheduleWorkoutPanel } from './panel'

// Renders the form that puts a workout on the calendar, for the component gallery and tests.

interface ScheduleFormProps extends Scheduled {
  roles?: MemberRole[]
  services?: readonly Service[]
}

export const ScheduleForm = ({ services = [], ...props }: ScheduleFormProps) => (
  <WithPlanning
    roles={props.roles}
    activities={props.activity ? [props.activity] : []}
    services={[standIn(WorkoutsEndpoint, { getWorkoutProfilesByZone: async () => zones }), ...services]}
    open={(panels) => panels.openSidePanel(ScheduleWorkoutPanel, { collapse: false, backAction() {}, ...props }, { size: 'medium' })}
  />
)

const zones = [{ Id: 33, Name: 'Endurance', WorkoutProfileOptions: [{ Id: 4, Name: 'Waves', Durations: [30, 60, 90] }] }]

export const planned = (others: Parameters<typeof plannedRow>[1] = {}) =>
  new PlannedActivity(plannedRow('a', { workoutId: 1, name: 'Baxter', date: sceneToday, ...others }))

const series = new CalendarRecurrence(seriesRow('s', { occurrences: 8 }))
const timeOfDay = Duration.fromObject({ hours: 7 })
export const everyWeek = () => planned({ timeOfDay }).clone({ calendarRecurrence: series, recurrenceIndex: 0 })
