import { DateTime } from 'luxon'
import { observable } from 'mobx'
import { OnlineService } from '../../../api/online'
import { WebOnlineService } from '../../../api/web-online'
import { MessageBus } from '../../../core/bus/message-bus'
import { fill, newContainer, one, ready } from '../../../core/services'
import type { WorkoutRecord } from '../../../domain/rides/workout-record'
import { WorkoutStore } from '../../../domain/workouts/stores'
import type { Workout } from '../../../domain/workouts/workout'
import { DayColor } from '../../../enums/coaching'
import { MemberService } from '../../../members/member-service'
import { ISyncService } from '../../../members/sync-requests'
import { CalendarRecurrenceStore } from '../../../planning/calendar-recurrence'
import { CustomPlansStore } from '../../../planning/coaching/custom-plans'
import { DayStatusService } from '../../../planning/coaching/day-status'
import { AppDbContext } from '../../../planning/context'
import { PlannedActivityService } from '../../../planning/planned-activities'
import type { PlannedActivity } from '../../../planning/planned-activity'
import { CalendarData } from '../../calendar/calendar-data'
import { ActivityCards } from '../../calendar/cards/card-context'
import { ActivityPictures } from '../../calendar/cards/pictures'
import { scenePlan, sceneWorkout } from '../../calendar/details/test-details'
import { ModalStore, modalStore } from '../../kit/modal/modal-store'
import { NavigationStore } from '../../kit/side-panel/navigation-store'
import { AdaptationsStatus, PlanAdaptationsStore } from '../../planning/adaptations/store'
import { standIn } from '../../settings/devices/test-devices'
import { WebViewService } from '../hosted-page/web-view-service'

const today = DateTime.utc(2026, 6, 10)

/** Creates a calendar with one planned workout for tests and sample screens. By default it's planned for today. */
export const plannedFor = (
  others: Parameters<typeof scenePlan>[0] = {},
  workout: Workout | null = sceneWorkout({ id: 2101, name: 'Before Work' }),
) => scenePlan({ id: 'day', name: 'Before Work', date: today, workoutId: 2101, ...others }, { workout })

/** Stubs for the services that the screens for offline use need, for tests and sample screens. */
export function offlineServices({
  days = [] as PlannedActivity[],
  rides = [] as WorkoutRecord[],
  member = {},
  color = null as DayColor | null,
  /** Whether the simulated web service can be reached. The pages of the web application can't be reached in any case. */
  isOnline = false,
  workouts = [] as Workout[],
  status = AdaptationsStatus.NoCheckRequired,
} = {}) {
  const load = async () => {}
  const web = observable({ isOnline: false })
  const current = observable({
    id: 7,
    avatarUrl: '',
    firstName: 'Annika',
    lastName: 'Fenn',
    username: 'annika',
    isMetric: true,
    ftp: 230,
    ftpUpdated: today,
    weightKg: 70,
    weightUpdated: null,
    signupDate: DateTime.utc(2024, 12, 1),
    ...member,
  })
  const members = {
    current,
    todaysDate: today,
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
    standIn(PlannedActivityService, { load, entityList: [], setNextWorkout() {} } as object),
    ready({ load, plannedActivities: days } as unknown as CalendarRecurrenceStore, CalendarRecurrenceStore),
    standIn(WorkoutStore, {
      load,
      getOrFetch: (id: number) => workouts.find((one) => one.id === id) ?? null,
      originalWorkoutGetter: () => workouts[0] ?? null,
    } as object),
    standIn(OnlineService, { isOnline }),
    standIn(CalendarData, { itemsOn: () => rides }),
    standIn(DayStatusService, {
      getDayStatus: () => color && { color },
      isRedDayToday: color === DayColor.Red,
      fetchPeriodStatuses: load,
    } as object),
    standIn(PlanAdaptationsStore, {
      status,
      adaptStatusCheck: load,
      needsAdaptation: () => status !== AdaptationsStatus.NoCheckRequired,
    } as object),
    ready(modalStore, ModalStore),
    standIn(MessageBus, { publish: load } as object),
    standIn(CustomPlansStore, { styleOn: async () => ({ isMasters: false, isPolarized: false }) }),
    standIn(AppDbContext, {} as object),
    one(ActivityCards, [MemberService, AppDbContext, PlannedActivityService, OnlineService]),
    standIn(ActivityPictures, { load: async () => null }),
    ready(new NavigationStore(), NavigationStore),
  ])
  return { services, web, members, synced }
}
