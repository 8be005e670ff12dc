import type { OnlineService } from '../../../api/online'
import { columnOfZone } from '../../../domain/progression/zone-levels'
import { ActivityType } from '../../../enums/activity'
import { MemberRole } from '../../../enums/member'
import { OpenType } from '../../../enums/planning'
import type { ProgressionId } from '../../../enums/progression'
import { ExternalService } from '../../../enums/services'
import type { MemberService } from '../../../members/member-service'
import type { AppDbContext } from '../../../planning/context'
import type { PlannedActivityService } from '../../../planning/planned-activities'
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
  canDrag: boolean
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
    const isForeign = foreign.includes(workout?.externalProviderType as ExternalService)
    const isGroupWorkout = (plannedActivity?.groupWorkoutRoomId ?? null) !== null
    const isCycling = (plannedActivity?.type ?? ActivityType.Cycling) === ActivityType.Cycling
    return {
      ...card,
      ...{ item, isMetric, descriptor: calendarItemDescriptor(item) },
      variant: calendarItemActivityType({ ...card, hasProgressionData: workout?.progressionId != null, openRideType: openType }),
      ...(this.#achieved(card) ?? { zone: workout?.progressionId ?? null, level: workout?.progressionLevel ?? null }),
      isAdapted: this.#hasRole(MemberRole.RpeModelRecommendation) && isCycling && !openType && isAiAdaptedReason(recommendationReason),
      services: servicesOf(card),
      canEdit: !isForeign,
      canCopy: !isForeign && !isGroupWorkout && activity?.type !== ActivityType.Running,
      canDrag: item === plannedActivity && !isForeign && !isGroupWorkout && this.#canMove(card),
    }
  }

  #canMove({ isComplete, plannedActivity }: CardItem): boolean {
    const group = plannedActivity!.plannedActivityGroupId
    return !isComplete && this.online.isOnline && (group === null || this.planned.canDragPlannedActivityGroupItem(group))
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

/** Their workouts are changed where they come from. */
const foreign = [ExternalService.TrainingPeaks, ExternalService.FinalSurge]

function servicesOf({ workoutRecord, activity, plannedActivity }: CardItem): ExternalService[] {
  const source = workoutRecord?.outsideSource ?? activity?.externalSource ?? null
  if (source !== null || workoutRecord) return source === null ? [] : [source]
  return [...(plannedActivity?.providerSyncStatus ?? [])].flatMap(([service, isSynced]) => (isSynced ? service : []))
}
