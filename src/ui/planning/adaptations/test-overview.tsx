import { DateTime } from 'luxon'
import type { ReactNode } from 'react'
import { MessageBus } from '../../../core/bus/message-bus'
import type { PlannedActivityRow } from '../../../db/tables/planning'
import { ActivityType } from '../../../enums/activity'
import { DayColor } from '../../../enums/coaching'
import { OpenType } from '../../../enums/planning'
import { ProgressionId } from '../../../enums/progression'
import { MemberSettingService } from '../../../members/member-settings'
import { CustomPlansStore } from '../../../planning/coaching/custom-plans'
import { DayStatusService } from '../../../planning/coaching/day-status'
import { scenePlan, sceneWorkout, WithCards } from '../../calendar/cards/scene-items'
import { ModalStore } from '../../kit/modal/modal-store'
import { standIn } from '../../settings/devices/test-devices'
import { AppUpdateService } from '../../shell/updates'
import { AdaptationsStatus, type EventPair, PlanAdaptationsStore } from './store'

// Sample of proposed changes to a training plan, for the component gallery and tests. It covers the week of 5 March 2024 and the next one.

const on = (id: string, day: number, name: string, others: Partial<PlannedActivityRow> = {}) =>
  scenePlan(
    { id, date: DateTime.utc(2024, 3, day), workoutId: 7, ...others },
    {
      workout:
        others.workoutId === null
          ? null
          : sceneWorkout({ name, description: `<p>${name} has <b>three</b> blocks.</p>`, progressionId: ProgressionId.Threshold }),
    },
  )
const rest = (id: string, day: number) => on(id, day, '', { type: ActivityType.Rest, workoutId: null, name: 'Rest Day' })

const pair = (fromActivity: EventPair['fromActivity'], toActivity: EventPair['toActivity'] = null, isFromDeleted = false): EventPair => ({
  date: fromActivity.date,
  fromActivity,
  toActivity,
  isFromDeleted,
})

export const scenePairs: readonly EventPair[] = [
  pair(on('a', 5, 'Crow Ridge +2'), on('a', 5, 'Recess')),
  pair(on('b', 7, 'Long Valley Climb -1'), rest('b', 7)),
  pair(
    on('c', 9, 'Coffee Ride', {
      workoutId: null,
      name: 'Coffee Ride',
      openType: OpenType.GroupRide,
      customPlanId: 'plan',
      originalDayOfWeek: 5,
    }),
  ),
  pair(on('d', 10, 'Quarry Road'), on('d', 10, 'Quarry Road -3'), true),
  pair(rest('e', 11)),
  pair(on('f', 12, 'Mount Fern')),
]

const proposal: Partial<PlanAdaptationsStore> = {
  status: AdaptationsStatus.AdaptationsPending,
  eventPairs: scenePairs,
  adaptationFailed: false,
  isRpeRevealAnimating: false,
  needsAdaptation: ({ id }) => id === scenePairs[0]!.fromActivity.id,
}

interface WithProposalProps {
  store?: Partial<PlanAdaptationsStore>
  bus?: Partial<MessageBus>
  modals?: ModalStore
  children: ReactNode
}

/** Provides sample changes to a training plan. The first day is a red one, on which the member should rest. */
export const WithProposal = ({ store, bus, modals = new ModalStore(), children }: WithProposalProps) => (
  <WithCards
    services={[
      standIn(PlanAdaptationsStore, { ...proposal, ...store }),
      standIn(MemberSettingService, { value: () => true } as object),
      standIn(ModalStore, modals),
      standIn(CustomPlansStore, { styleOn: async () => ({ isMasters: false, isPolarized: false }) }),
      standIn(DayStatusService, { getDayStatus: ({ day }) => (day === 5 ? ({ color: DayColor.Red } as never) : null) }),
      standIn(MessageBus, { publish: async () => {}, ...bus } as object),
      standIn(AppUpdateService, { restart() {} }),
    ]}
  >
    {children}
  </WithCards>
)
