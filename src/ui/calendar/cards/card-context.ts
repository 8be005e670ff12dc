import type { OnlineService } from '../../../api/online'
import { columnOfZone } from '../../../domain/progression/zone-levels'
import type { Workout } from '../../../domain/workouts/workout'
import { ActivityType } from '../../../enums/activity'
import { MemberRole } from '../../../enums/member'
import { OpenType } from '../../../enums/planning'
import type { ProgressionId } from '../../../enums/progression'
import { ExternalService } from '../../../enums/services'
import type { MemberService } from '../../../members/member-service'
import type { AppDbContext } from '../../../planning/context'
import type { PlannedActivityService } from '../../../planning/planned-activities'
import { PlannedActivity } from '../../../planning/planned-activity'
import {
  calendarItemActivityType,
  calendarItemDescriptor,
  type ItemDescriptor,
  isAiAdaptedReason,
  type WorkoutCardVariant,
} from './figures'
import type { CardItem } from './models/card-item'
import { type CardSource, cardItemOf } from './models/factory'

/** What a card shows of its item, and what its menu may offer. */
export interface ActivityCardFacts extends CardItem {
  item: CardSource
  isMetric: boolean
  variant: WorkoutCardVariant
  descriptor: ItemDescriptor
  /** What the workout trains. For members whose rides are scored, what the ride was worth. */
  zone: ProgressionId | null
  level: number | null
  /** The web service has chosen the workout for this member. */
  isAdapted: boolean
  /** Where it comes from, or the services that have it. */
  services: readonly ExternalService[]
  canEdit: boolean
  canCopy: boolean
}

export class ActivityCards {
  constructor(
    private readonly members: Pick<MemberService, 'current'>,
    private readonly db: Pick<AppDbContext, 'activityLevels'>,
    private readonly planned: Pick<PlannedActivityService, 'canDragPlannedActivityGroupItem'>,
    private readonly online: Pick<OnlineService, 'isOnline'>,
  ) {}

  /** Costs as little as the item does: all that belongs to it is found by index. */
  factsOf(item: CardSource): ActivityCardFacts {
    const { ftp = 0, isMetric = true } = this.members.current ?? {}
    const card = cardItemOf(item, { ftp, isMetric })
    const { workout, activity, plannedActivity, openType, recommendationReason } = card
    const isGroupWorkout = (plannedActivity?.groupWorkoutRoomId ?? null) !== null
    const isCycling = (plannedActivity?.type ?? ActivityType.Cycling) === ActivityType.Cycling
    return {
      ...card,
      ...{ item, isMetric, descriptor: calendarItemDescriptor(item) },
      variant: calendarItemActivityType({ ...card, hasProgressionData: workout?.progressionId != null, openRideType: openType }),
      ...(this.#achieved(card) ?? { zone: workout?.progressionId ?? null, level: workout?.progressionLevel ?? null }),
      isAdapted: this.#hasRole(MemberRole.RpeModelRecommendation) && isCycling && !openType && isAiAdaptedReason(recommendationReason),
      services: servicesOf(card),
      canEdit: !isForeign(workout),
      canCopy: !isForeign(workout) && !isGroupWorkout && activity?.type !== ActivityType.Running,
    }
  }

  /** Asked when somebody begins to drag: a plan may have hundreds of activities in a group, all of which have a say. */
  canDrag(item: CardSource): item is PlannedActivity {
    if (!(item instanceof PlannedActivity) || item.isComplete || item.groupWorkoutRoomId !== null || !this.online.isOnline) return false
    const { plannedActivityGroupId: group, workout } = item
    return !isForeign(workout) && (group === null || this.planned.canDragPlannedActivityGroupItem(group))
  }

  /** Null while it isn't known, and for members who see what was planned. */
  #achieved({ workoutRecord, workout, isOutside, openType }: CardItem): Pick<ActivityCardFacts, 'zone' | 'level'> | null {
    if (!workoutRecord || !workout || openType !== OpenType.None || !this.#hasRole(MemberRole.WorkoutScoring)) return null
    const isOnZwift = workoutRecord.outsideSource === ExternalService.Zwift && !workoutRecord.isManualMatch
    const levels = isOutside && !isOnZwift ? undefined : this.db.activityLevels.held?.find('activityId', workoutRecord.id)[0]
    const zone = levels?.primaryProgressionId ?? null
    const column = zone === null ? undefined : columnOfZone[zone]
    return levels && column ? { zone, level: levels[column] } : null
  }

  #hasRole(role: MemberRole): boolean {
    return this.members.current?.hasRole?.(role) ?? false
  }
}

/** Workouts of these services are changed there. */
const isForeign = (workout?: Workout | null) =>
  [ExternalService.TrainingPeaks, ExternalService.FinalSurge].includes(workout?.externalProviderType as ExternalService)

function servicesOf({ workoutRecord, activity, plannedActivity }: CardItem): ExternalService[] {
  const source = workoutRecord?.outsideSource ?? activity?.externalSource ?? null
  if (source !== null || workoutRecord) return source === null ? [] : [source]
  return [...(plannedActivity?.providerSyncStatus ?? [])].flatMap(([service, isSynced]) => (isSynced ? service : []))
}
