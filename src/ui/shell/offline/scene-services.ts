import { DateTime } from 'luxon'
import { observable } from 'mobx'
import { WebOnlineService } from '../../../api/web-online'
import { fill, newContainer, ready } from '../../../core/services'
import { WorkoutStore } from '../../../domain/workouts/stores'
import { ActivityType } from '../../../enums/activity'
import { MemberService } from '../../../members/member-service'
import { ISyncService } from '../../../members/sync-requests'
import { CalendarRecurrenceStore } from '../../../planning/calendar-recurrence'
import { PlannedActivityService } from '../../../planning/planned-activities'
import type { PlannedActivity } from '../../../planning/planned-activity'
import { WebViewService } from '../hosted-page/web-view-service'

const today = DateTime.utc(2026, 6, 10)

/** For scenes and tests: one day of a series, today if not said otherwise. */
export const dayOfSeries = (others: Partial<PlannedActivity> = {}) =>
  ({
    ...{ id: 'day', name: 'Before Work', date: today, type: ActivityType.Cycling, workoutId: 2101, workoutRecordId: null },
    ...{ isManualComplete: false, isOpenRide: false, isUnrevealed: false, stressEstimateValue: 40, adaptationReason: null },
    ...others,
  }) as PlannedActivity

/** For scenes and tests: what the screens without a connection ask for. */
export function offlineServices({ days = [] as PlannedActivity[], member = {} } = {}) {
  const load = async () => {}
  const web = observable({ isOnline: false })
  const current = observable({
    ...{ id: 7, avatarUrl: '', firstName: 'Annika', lastName: 'Fenn', username: 'annika', isMetric: true },
    ...{ ftp: 230, ftpUpdated: today, weightKg: 70, weightUpdated: null, signupDate: DateTime.utc(2024, 12, 1) },
    ...member,
  })
  const members = {
    ...{ current, todaysDate: today },
    updateFtp: async (_watts: number, _source: number) => {},
    update: async (_changes: object) => {},
  }
  const synced: string[] = []
  const services = newContainer()
  fill(services, [
    ready(web as WebOnlineService, WebOnlineService),
    ready({ invalidate: load } as unknown as WebViewService, WebViewService),
    ready({ syncFull: async () => synced.push('all') > 0 } as never, ISyncService),
    ready(members as unknown as MemberService, MemberService),
    ready({ load, entityList: [] } as unknown as PlannedActivityService, PlannedActivityService),
    ready({ load, plannedActivities: days } as unknown as CalendarRecurrenceStore, CalendarRecurrenceStore),
    ready({ load, getOrFetch: () => null } as unknown as WorkoutStore, WorkoutStore),
  ])
  return { services, web, members, synced }
}
