import type { ReactNode } from 'react'
import type { PlannedActivityRow } from '../../db/tables/planning'
import { ISyncService } from '../../members/sync-requests'
import type { PlannedActivity } from '../../planning/planned-activity'
import { CalendarSchedulingService } from '../../planning/scheduling/calendar-scheduling-service'
import { CalendarData } from '../calendar/calendar-data'
import { scenePlan, sceneWorkout, WithCards } from '../calendar/cards/scene-items'
import { Column } from '../kit/gallery/layout'
import { NavigationStore } from '../kit/side-panel/navigation-store'
import { standIn } from '../settings/devices/test-devices'
import { ModalService } from '../shell/service-modal/modal-service'

const workout = sceneWorkout()
export const plannedRide = (id: string, others: Partial<PlannedActivityRow> = {}) => scenePlan({ id, workoutId: 7, ...others }, { workout })

interface WithDayProps {
  /** Activities that are planned for the sample day. */
  planned: readonly PlannedActivity[]
  scheduling?: Partial<CalendarSchedulingService>
  modals?: Partial<ModalService>
  panels?: NavigationStore
  children: ReactNode
}

/** Provides a day with planned activities, so that the component gallery and tests can choose which of them a ride has completed. */
export const WithDay = ({ planned, scheduling = {}, modals = {}, panels = new NavigationStore(), children }: WithDayProps) => (
  <WithCards
    services={[
      standIn(CalendarData, { plannedOn: () => planned }),
      standIn(CalendarSchedulingService, scheduling),
      standIn(ISyncService, { resyncRide: async () => true }),
      standIn(ModalService, modals),
      standIn(NavigationStore, panels),
    ]}
  >
    <Column style={{ width: 'min(440px, 100%)', alignItems: 'stretch', gap: 32 }}>{children}</Column>
  </WithCards>
)
