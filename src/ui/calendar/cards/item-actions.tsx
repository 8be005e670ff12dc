import type { DateTime } from 'luxon'
import { utcDateOnly } from '../../../domain/helpers/dates'
import { WorkoutRecord } from '../../../domain/rides/workout-record'
import type { RideType } from '../../../enums/planning'
import { RequestStatus } from '../../../enums/services'
import { translate } from '../../../members/locale/catalog'
import { PlannedActivity } from '../../../planning/planned-activity'
import type { CalendarSchedulingService } from '../../../planning/scheduling/calendar-scheduling-service'
import type { ModalStore } from '../../kit/modal/modal-store'
import type { PlannedMoves } from '../../planning/moves'
import { type EditScope, RecurringEditConfirmation } from '../../planning/repeat/scope'
import type { RideTypeChanges } from '../../planning/schedule/ride-type'
import type { AnalyticsService } from '../../shell/analytics'
import type { CalendarItem } from '../calendar-data'
import { type CalendarDeletions, deleteActivity } from '../deletion'
import { markRecurringComplete } from '../details/mark-complete'
import { deleting } from '../details/messages'
import type { ActivityStore, MatchChanges } from '../edits'
import { actions } from './messages'

/**
 * Actions in a card's menu that don't open the activity's details, such as moving it. For a repeating activity, the member first chooses
 * how many of its days to change.
 */
export class ItemActions {
  constructor(
    private readonly scheduling: MatchChanges &
      Pick<CalendarSchedulingService, 'addOrUpdatePlannedActivity' | 'displayDeletedBanner' | 'displayErrorBanner'>,
    private readonly moves: Pick<PlannedMoves, 'move'>,
    private readonly rideTypes: Pick<RideTypeChanges, 'change'>,
    private readonly deletions: Pick<CalendarDeletions, 'deletePlanned' | 'deleteRide'>,
    private readonly activities: Pick<ActivityStore, 'deleteActivity'>,
    private readonly modals: Pick<ModalStore, 'closeModal' | 'openModal'>,
    private readonly analytics: Pick<AnalyticsService, 'click'>,
  ) {}

  moveTo(activity: PlannedActivity, day: DateTime) {
    const date = utcDateOnly(day)
    if (+date === +activity.date) return
    this.#forScope(activity, translate(actions.updateRepeating), (scope) => this.moves.move(activity, date, scope))
  }

  changeRideType(activity: PlannedActivity, to: RideType) {
    this.#forScope(activity, translate(actions.updateRepeating), async (scope) => {
      this.#tell(
        (await this.rideTypes.change(activity, to, scope)) ?? { status: RequestStatus.Error, error: translate(actions.noSuchVersion) },
      )
    })
  }

  async toggleComplete(activity: PlannedActivity) {
    await markRecurringComplete(!activity.isManualComplete, activity, this.scheduling)
  }

  delete(item: CalendarItem) {
    const isRide = item instanceof WorkoutRecord
    const remove = (scope?: EditScope): Promise<unknown> => {
      void this.analytics.click('delete')
      if (isRide) return this.deletions.deleteRide(item)
      if (item instanceof PlannedActivity) return this.deletions.deletePlanned(item, scope)
      return deleteActivity(item, this.activities, this.scheduling)
    }
    if (item instanceof PlannedActivity && item.isRecurring) {
      return this.#forScope(item, translate(deleting.repeating), remove, deleting.delete)
    }
    this.modals.openModal({
      basicModalProps: {
        title: translate(isRide ? deleting.ride : deleting.activity),
        text: translate(isRide ? deleting.rideText : deleting.activityText),
        primaryButton: { content: translate(deleting.delete), onClick: () => this.#closeAnd(remove) },
        secondaryButton: { content: translate(actions.cancel), onClick: () => this.#cancel() },
      },
    })
  }

  #forScope(activity: PlannedActivity, headline: string, act: (scope?: EditScope) => unknown, saveLabel?: string) {
    if (!activity.isRecurring) return void act()
    this.modals.openModal({
      component: RecurringEditConfirmation,
      componentProps: {
        isModal: true,
        headline,
        ...(saveLabel && { saveLabel: translate(saveLabel) }),
        onSave: (scope: EditScope) => this.#closeAnd(() => act(scope)),
        onBack: () => this.#cancel(),
      },
    })
  }

  #cancel() {
    void this.analytics.click('cancel')
    this.modals.closeModal()
  }

  #closeAnd(act: () => unknown) {
    this.modals.closeModal()
    void act()
  }

  /** Tells the member about errors only: `CalendarSchedulingService`, which changes the calendar, reports successes itself. */
  #tell({ status, error }: { status: RequestStatus; error?: unknown }) {
    if (status === RequestStatus.Error) this.scheduling.displayErrorBanner(String(error))
  }
}
