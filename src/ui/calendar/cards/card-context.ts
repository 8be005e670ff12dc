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
  /** How hard the web service expects it to feel. */
  prediction: string | null
  /** Where it comes from, or the services that have it. */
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

  /** Costs as little as the item does: all that belongs to it is found by index. */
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

  #isRiddenHereToday({ plannedActivity, isOutside }: CardItem): boolean {
    return !isOutside && !!plannedActivity && +plannedActivity.date === +(this.members.todaysDate ?? 0)
  }

  #hasRole(role: MemberRole): boolean {
    return this.members.current?.hasRole?.(role) ?? false
  }
}

/** The likeliest of what the member may say after a workout that is still to be ridden. */
function predictionOf({ plannedActivity, workout, openType, isComplete, isSkipped, hidden }: CardItem): string | null {
  if (!workout || workout.isTest || openType || isComplete || isSkipped || hidden) return null
  const chances = (plannedActivity?.metrics ?? []).filter(({ type, value }) => type in predictions && value > 0)
  const [likeliest] = chances.toSorted((one, other) => other.value - one.value || one.type - other.type)
  return likeliest ? translate(predictions[likeliest.type as keyof typeof predictions]) : null
}

/** Workouts of these services are changed there. */
const isForeign = (workout?: Workout | null) =>
  [ExternalService.TrainingPeaks, ExternalService.FinalSurge].includes(workout?.externalProviderType as ExternalService)

function servicesOf({ workoutRecord, activity, plannedActivity }: CardItem): ExternalService[] {
  const source = workoutRecord?.outsideSource ?? activity?.externalSource ?? null
  if (source !== null || workoutRecord) return source === null ? [] : [source]
  return [...(plannedActivity?.providerSyncStatus ?? [])].flatMap(([service, isSynced]) => (isSynced ? service : []))
}
