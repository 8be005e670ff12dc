/*
 * Adds analysis tools and status commands to a calendar item's menu if the member is an
 * administrator. AdminEntries picks the entries by the kind of item: cycling rides and planned
 * cycling workouts have their own sets, and other items get nothing. Most entries open a modal and
 * give it a `load` callback, so the request to AnalysisService is left to the modal. Only the
 * status entries send their command directly from the menu.
 */
import { observer } from 'mobx-react-lite'
import { OfflineWriteBlocked } from '../../../api/request-sender'
import { describeErrorMessage } from '../../../core/logging/errors'
import { dateInZoneFromUtc } from '../../../domain/helpers/dates'
import { WorkoutRecord } from '../../../domain/rides/workout-record'
import { WorkoutStore } from '../../../domain/workouts/stores'
import { ActivityType } from '../../../enums/activity'
import { OpenType, PlannedActivityStatus as Status } from '../../../enums/planning'
import { MemberService } from '../../../members/member-service'
import { AnalysisService } from '../../../planning/coaching/analysis'
import { PlannedActivity } from '../../../planning/planned-activity'
import { INotices } from '../../../planning/scheduling/calendar-writer'
import { ActivityPredictionModal, ProgressionPredictionModal } from '../../analysis/admin/predictions'
import { AdminAnalysisModal, RpeComparisonModal } from '../../analysis/admin/tables'
import { MenuDivider, MenuItem } from '../../kit/menu'
import { ModalStore } from '../../kit/modal/modal-store'
import { useService } from '../../shell/use-view-model'
import type { CalendarItem } from '../calendar-data'

/** Menu entries for administrators only. They send commands about a ride or a planned workout to the web service. */
export const AdminEntries = observer(function AdminEntries({ item }: { item: CalendarItem }) {
  const { roles } = useService(MemberService)
  if (!roles.isAdmin) return null
  if (item instanceof WorkoutRecord) return item.activityType === ActivityType.Cycling && <RideEntries ride={item} />
  // Planned rides with an open type are left out, as the entries ask about a specific workout.
  const isPlannedRide = item instanceof PlannedActivity && item.type === ActivityType.Cycling && item.openType === OpenType.None
  return isPlannedRide && <PlanEntries plan={item} />
})

const RideEntries = observer(function RideEntries({ ride }: { ride: WorkoutRecord }) {
  const { memberId, timezoneId } = useService(MemberService)
  const analysis = useService(AnalysisService)
  const workouts = useService(WorkoutStore)
  const modals = useService(ModalStore)
  const predict = () => {
    // The ride's time is in UTC, but the query needs the member's calendar day. In a zone two
    // hours ahead of UTC, a ride at 23:30 UTC on Monday belongs to Tuesday.
    const query = { memberId: memberId!, workoutId: ride.workoutId, date: dateInZoneFromUtc(ride.dateTime, timezoneId).toISODate() }
    modals.openModal({
      component: ActivityPredictionModal,
      componentProps: { workouts, load: () => analysis.getWorkoutPrediction(query) },
    })
  }
  const analyze = () =>
    modals.openModal({
      component: AdminAnalysisModal,
      componentProps: { isPlanned: false, load: () => analysis.getRideAnalysis(ride.id) },
    })
  return (
    <>
      <MenuDivider />
      <MenuItem onClick={predict}>ML RPE Prediction Tool</MenuItem>
      <MenuItem onClick={analyze}>Analyze Ride</MenuItem>
    </>
  )
})

const PlanEntries = observer(function PlanEntries({ plan }: { plan: PlannedActivity }) {
  const { memberId, todaysDate } = useService(MemberService)
  const analysis = useService(AnalysisService)
  const workouts = useService(WorkoutStore)
  const modals = useService(ModalStore)
  const notices = useService(INotices)
  const { id, workoutId, workout, duration, status, isComplete } = plan
  // Shared by the requests that name the member. The analysis and the status change identify the
  // plan by its id alone.
  const owner = { memberId: memberId! }
  const predict = () => {
    const date = plan.date.toISODate()!
    // Without a workout, both ids are sent as null instead of being left undefined.
    const { profileId = null, progressionId = null } = workout ?? {}
    // Describes the wanted training rather than a specific workout: profile, progression, day and
    // length. The length goes out in minutes, so one and a half hours become 90.
    const ideal = { ...owner, profileId, progressionId, duration: duration.as('minutes'), date }
    modals.openModal({
      component: ProgressionPredictionModal,
      componentProps: {
        workouts,
        // The two loaders answer different questions for the same day: this one predicts for the
        // workout already planned, the next one for the profile, progression and duration in
        // `ideal`.
        loadCurrent: () => analysis.getWorkoutPrediction({ ...owner, workoutId, date }),
        loadBest: () => analysis.getProgressionPrediction(ideal),
      },
    })
  }
  const analyze = () =>
    modals.openModal({
      component: AdminAnalysisModal,
      componentProps: { isPlanned: true, load: () => analysis.getPlannedActivityAnalysis(id) },
    })
  const compare = () =>
    modals.openModal({
      component: RpeComparisonModal,
      componentProps: { load: () => analysis.getComparison({ ...owner, workoutId, activityId: id }) },
    })
  // Sends the new status and stays silent on success. It doesn't change `plan` itself, so the menu
  // goes on offering entries by the status that `plan` holds.
  const reveal = async (to: Status) => {
    try {
      // The `await` keeps a rejected request inside this `try`. Without it the error would skip
      // the notice, and the menu entry drops the returned promise.
      await analysis.setPlannedActivityStatus(id, to)
    } catch (error) {
      // While the computer is offline, a notice has already told the administrator why nothing was changed. So no second message is shown.
      if (error instanceof OfflineWriteBlocked) return
      notices.show('create failed', { type: 'error', text: `Not changed: ${describeErrorMessage(error)}`, onClose: notices.hide })
    }
  }
  // Today counts as well: if today is Tuesday, plans for Tuesday and Wednesday qualify, but
  // Monday's doesn't. While today's date is unknown, no status entries are offered.
  const canReveal = !isComplete && todaysDate !== null && plan.date >= todaysDate
  return (
    <>
      <MenuDivider />
      <MenuItem onClick={predict}>ML RPE Prediction Tool</MenuItem>
      <MenuItem onClick={analyze}>Analyze Planned Activity</MenuItem>
      {!isComplete && <MenuItem onClick={compare}>RPE Comparison</MenuItem>}
      {canReveal &&
        reveals
          .filter(([to]) => to !== status)
          .map(([to, text]) => (
            <MenuItem key={to} onClick={() => void reveal(to)}>
              {text}
            </MenuItem>
          ))}
    </>
  )
})

/**
 * Menu entries in the order in which they appear. PlanEntries leaves out the plan's current
 * status, so a hidden plan offers the two revealed ones. Each status may occur only once, because
 * it is also the React key.
 */
const reveals: readonly [Status, string][] = [
  [Status.Revealed, 'Mark as Revealed'],
  [Status.RevealedUnnotified, 'Mark as Revealed Unnotified'],
  [Status.Hidden, 'Mark as Hidden'],
]
