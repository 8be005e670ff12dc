import { DateTime } from 'luxon'
import { type ReactNode, useState } from 'react'
import { PlannedActivitiesEndpoint } from '../../api/endpoints/planning/planned-activities'
import { WorkoutsEndpoint } from '../../api/endpoints/workouts'
import { DesktopLinkProvider } from '../../api/links'
import { RequestSender } from '../../api/request-sender'
import { fill, newContainer, ready, type Service, type Token } from '../../core/services'
import type { CalendarRecurrenceRow, PlannedActivityRow } from '../../db/tables/planning'
import { WorkoutStore } from '../../domain/workouts/stores'
import type { MemberRole } from '../../enums/member'
import { RequestStatus } from '../../enums/services'
import { MemberRoles } from '../../members/member'
import { MemberService } from '../../members/member-service'
import { CalendarRecurrence } from '../../planning/calendar-recurrence'
import { DayStatusService } from '../../planning/coaching/day-status'
import { AppDbContext } from '../../planning/context'
import { PlannedActivity } from '../../planning/planned-activity'
import { CalendarSchedulingService } from '../../planning/scheduling/calendar-scheduling-service'
import { INotices } from '../../planning/scheduling/calendar-writer'
import { plannedRow } from '../../planning/test-planning'
import { NavigationStore } from '../kit/side-panel/navigation-store'
import { SidePanel } from '../kit/side-panel/side-panel'
import { SidePanelContext } from '../kit/side-panel/side-panel-context'
import { ServicesContext } from '../shell/use-view-model'
import { PlanAdaptationsStore } from './adaptations/store'
import { RideTypeChanges } from './schedule/ride-type'
import { RideTypeSelection } from './schedule/selection'

// Services for forms in the component gallery and in tests: for the member, today is 5 March 2024, and the calendar accepts all changes.

export const sceneToday = DateTime.utc(2024, 3, 5)

/** Replaces a service in the component gallery and in tests by an object with only the parts that the forms use. */
export const standIn = <T,>(under: Token<T>, parts: object): Service => ready(parts as T, under)

/** Returns services for forms, with a calendar that holds only the given activities. */
function servicesWith(activities: readonly PlannedActivity[], roles: MemberRole[]): Service[] {
  const member = { id: 7, isMetric: true, roles, hasRole: (role: MemberRole) => roles.includes(role) }
  return [
    standIn(MemberService, {
      current: member,
      loggedInMember: member,
      roles: new MemberRoles(roles),
      todaysDate: sceneToday,
      timezoneId: 'UTC',
    }),
    standIn(AppDbContext, {
      plannedActivities: { get: async (id: string) => activities.find((activity) => activity.id === id), getAllFromCache: () => [] },
      calendarRecurrences: {
        newObject: (row: CalendarRecurrenceRow) => new CalendarRecurrence(row),
        get: async (id: string) => ({ plannedActivities: activities.filter(({ recurrenceId }) => recurrenceId === id) }),
      },
    }),
    standIn(CalendarSchedulingService, {
      addOrUpdatePlannedActivity: async (data: PlannedActivity) => ({ status: RequestStatus.Success, data }),
      newActivityFor: ({ id, name, duration }: PlannedActivityRow & { id: number }) =>
        new PlannedActivity(plannedRow('new', { workoutId: id, name, duration, date: sceneToday })),
      displaySuccessBanner() {},
      displayErrorBanner() {},
    }),
    standIn(RideTypeChanges, { preview: async (activity: PlannedActivity) => activity }),
    ready(new RideTypeSelection(), RideTypeSelection),
    standIn(WorkoutStore, { originalWorkoutGetter: () => null }),
    standIn(WorkoutsEndpoint, { getWorkoutProfilesByZone: async () => [] }),
    standIn(PlannedActivitiesEndpoint, {}),
    standIn(DesktopLinkProvider, { rsvpUrl: (code: string) => `https://example.com/rsvp/${code}` }),
    ready(new RequestSender(), RequestSender),
    standIn(PlanAdaptationsStore, { checkPlannedWorkout: async () => {} }),
    standIn(DayStatusService, { isDayStatusEnabled: true }),
    standIn(INotices, { show() {}, hide() {} }),
  ]
}

interface WithPlanningProps {
  activities?: readonly PlannedActivity[]
  roles?: MemberRole[]
  /** Services that replace the default ones. */
  services?: readonly Service[]
  open?: (panels: NavigationStore) => void
  children?: ReactNode
}

export function WithPlanning({ activities = [], roles = [], services = [], open, children }: WithPlanningProps) {
  const [{ container, panels }] = useState(() => {
    const panels = new NavigationStore()
    open?.(panels)
    const usual = servicesWith(activities, roles).filter(({ token }) => !services.some((service) => service.token === token))
    return { container: fill(newContainer(), [...usual, ...services, ready(panels, NavigationStore)]), panels }
  })
  return (
    <ServicesContext value={container}>
      <SidePanelContext value={panels}>
        {children}
        <SidePanel />
      </SidePanelContext>
    </ServicesContext>
  )
}
