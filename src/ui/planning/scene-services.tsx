import { DateTime } from 'luxon'
import { type ReactNode, useState } from 'react'
import { fill, newContainer, ready, type Service } from '../../core/services'
import type { CalendarRecurrence as CalendarRecurrenceRow, PlannedActivity as PlannedActivityRow } from '../../db/tables/planning'
import type { MemberRole } from '../../enums/member'
import { MemberRoles } from '../../members/member'
import { MemberService } from '../../members/member-service'
import { CalendarRecurrence } from '../../planning/calendar-recurrence'
import { AppDbContext } from '../../planning/context'
import { PlannedActivity } from '../../planning/planned-activity'
import type { NavigationStore } from '../kit/side-panel/navigation-store'
import { WithStore } from '../kit/side-panel/test-side-panel'
import { ServicesContext } from '../shell/use-view-model'

// For scenes and tests of the forms: a member whose today is 5 March 2024, and a calendar that keeps nothing.

export const sceneToday = DateTime.utc(2024, 3, 5)

const calendar = {
  calendarRecurrences: { newObject: (row: CalendarRecurrenceRow) => new CalendarRecurrence(row) },
  plannedActivities: { newObject: (row: PlannedActivityRow) => new PlannedActivity(row) },
}

interface WithPlanningProps {
  roles?: MemberRole[]
  services?: readonly Service[]
  open?: (panels: NavigationStore) => void
  children?: ReactNode
}

export function WithPlanning({ roles = [], services = [], open, children }: WithPlanningProps) {
  const [container] = useState(() => {
    const member = { id: 7, isMetric: true, roles, hasRole: (role: MemberRole) => roles.includes(role), canDoGroupWorkout: true }
    const members = { current: member, loggedInMember: member, roles: new MemberRoles(roles), todaysDate: sceneToday, timezoneId: 'UTC' }
    return fill(newContainer(), [ready(members as never, MemberService), ready(calendar as never, AppDbContext), ...services])
  })
  return (
    <ServicesContext value={container}>
      <WithStore open={open}>{children}</WithStore>
    </ServicesContext>
  )
}
