import type { OnlineService } from '../../../api/online'
import { columnOfZone } from '../../../domain/progression/zone-levels'
import type { Workout } from '../../../domain/workouts/workout'
import { ActivityType } from '../../../enums/activity'
import { MemberRole } from '../../../enums/member'
import { OpenType } from '../../../enums/planning'
import type { ProgressionId } from '../../../enums/progression'
import { ExternalService } from '../../../enums/services'
import { translate } from '../../../members/locale/catalog'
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
import { predictions } from './messages'
import type { CardItem } from './models/card-item'
import { type CardSource, cardItemOf } from './models/factory'

/** Everything that the card of a ride, workout or planned activity shows, and which actions its menu may offer. */
export interface ActivityCardFacts extends CardItem {
  item: CardSource
  isMetric: boolean
  variant: WorkoutCardVariant
  descriptor: ItemDescriptor
  /**
   * Training zone of the workout, and its difficulty level in that zone. For members with the role `WorkoutScoring`, zone and level that
   * the ride achieved.
   */
  zone: ProgressionId | null
  level: number | null
  /** True if the web service chose the workout for this member. */
  isAdapted: boolean
  /** How hard the web service expects the workout to feel, for example "Hard". */
  prediction: string | null
  /** External services from which the ride came or to which its workout was sent. */
  services: readonly ExternalService[]
  canEdit: boolean
  canCopy: boolean
}

export class ActivityCards {
  constructor(
    private readonly members: Pick<MemberService, 'current' | 'todaysDate'>,
    private readonly db: Pick<AppDbContext, 'activityLevels'>,
    private readonly planned: Pick<PlannedActivityService, 'canDragPlannedActivityGroupItem'>,
    private readonly online: Pick<OnlineService, 'isOnline'>,
  ) {}

  /**
   * Returns the data of an item's card. It's fast enough to be called on every render, because related database rows are found by index.
   */
  factsOf(item: CardSource): ActivityCardFacts {
    const { ftp = 0, isMetric = true } = this.members.current ?? {}
    const card = cardItemOf(item, { ftp, isMetric })
    const { workout, activity, plannedActivity, openType, recommendationReason } = card
    const isGroupWorkout = (plannedActivity?.groupWorkoutRoomId ?? null) !== null
    const isCycling = (plannedActivity?.type ?? ActivityType.Cycling) === ActivityType.Cycling
    const hasAi = this.#hasRole(MemberRole.RpeModelRecommendation)
    const isAdapted = hasAi && isCycling && !openType && isAiAdaptedReason(recommendationReason)
    return {
      ...card,
      item,
      isMetric,
      descriptor: calendarItemDescriptor(item),
      variant: calendarItemActivityType({ ...card, hasProgressionData: workout?.progressionId != null, openRideType: openType }),
      ...(this.#achieved(card) ?? { zone: workout?.progressionId ?? null, level: workout?.progressionLevel ?? null }),
      isAdapted,
      prediction: isAdapted || (hasAi && this.#isRiddenHereToday(card)) ? predictionOf(card) : null,
      services: servicesOf(card),
      canEdit: !isForeign(workout),
      canCopy: !isForeign(workout) && !isGroupWorkout && activity?.type !== ActivityType.Running,
    }
  }

  /**
   * True if the member can drag the item to another day. Call this only when a drag begins: it checks all activities of its plan, which may
   * be hundreds.
   */
  canDrag(item: CardSource): item is PlannedActivity {
    if (!(item instanceof PlannedActivity) || item.isComplete || item.groupWorkoutRoomId !== null || !this.online.isOnline) return false
    const { plannedActivityGroupId: group, workout } = item
    return !isForeign(workout) && (group === null || this.planned.canDragPlannedActivityGroupItem(group))
  }

  /**
   * Training zone and difficulty level that a ride achieved. Null while they are unknown, and for members who see those of the planned
   * workout instead.
   */
  #achieved({ workoutRecord, workout, isOutside, openType }: CardItem): Pick<ActivityCardFacts, 'zone' | 'level'> | null {
    if (!workoutRecord || !workout || openType !== OpenType.None || !this.#hasRole(MemberRole.WorkoutScoring)) return null
    const isOnZwift = workoutRecord.outsideSource === ExternalService.Zwift && !workoutRecord.isManualMatch
    const levels = isOutside && !isOnZwift ? undefined : this.db.activityLevels.held?.find('activityId', workoutRecord.id)[0]
    const zone = levels?.primaryProgressionId ?? null
    const column = zone === null ? undefined : columnOfZone[zone]
    return levels && column ? { zone, level: levels[column] } : null
  }

  #isRiddenHereToday({ plannedActivity, isOutside }: CardItem): boolean {
    return !isOutside && !!plannedActivity && +plannedActivity.date === +(this.members.todaysDate ?? 0)
  }

  #hasRole(role: MemberRole): boolean {
    return this.members.current?.hasRole?.(role) ?? false
  }
}

/**
 * Predicts how hard a workout will feel to the member: the most likely answer in the survey after the ride. Null once the workout is done
 * or skipped.
 */
function predictionOf({ plannedActivity, workout, openType, isComplete, isSkipped, hidden }: CardItem): string | null {
  if (!workout || workout.isTest || openType || isComplete || isSkipped || hidden) return null
  const chances = (plannedActivity?.metrics ?? []).filter(({ type, value }) => type in predictions && value > 0)
  const [likeliest] = chances.toSorted((one, other) => other.value - one.value || one.type - other.type)
  return likeliest ? translate(predictions[likeliest.type as keyof typeof predictions]) : null
}

/** True for workouts that come from another training service. They can only be edited there. */
const isForeign = (workout?: Workout | null) =>
  [ExternalService.TrainingPeaks, ExternalService.FinalSurge].includes(workout?.externalProviderType as ExternalService)

function servicesOf({ workoutRecord, activity, plannedActivity }: CardItem): ExternalService[] {
  const source = workoutRecord?.outsideSource ?? activity?.externalSource ?? null
  if (source !== null || workoutRecord) return source === null ? [] : [source]
  return [...(plannedActivity?.providerSyncStatus ?? [])].flatMap(([service, isSynced]) => (isSynced ? service : []))
}
