import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { ActivityType } from '../../../enums/activity'
import type { WorkoutRecommendation } from '../../../enums/progression'
import { translate } from '../../../members/locale/catalog'
import { importedKindOf } from '../../kit/activity-types'
import { WorkoutLevelBadge } from '../../kit/icons/workout-level-badge'
import { kitElement } from '../../kit/kit-element'
import { formatLevel, formatLevelChange, levelChangeColor } from '../../kit/levels/level-texts'
import { oneLine, Paragraph } from '../../kit/text'
import type { TranslatableStrings } from '../../kit/theme/strings'
import { currentTheme } from '../../kit/theme/theme'
import { paletteColorForMode, ThemeMode } from '../../kit/tokens'
import { CardOrientation, useWorkoutCardContext } from './card-shape'
import { WorkoutCardVariant } from './figures'
import { difficultyNames } from './messages'

export interface MetaProps {
  progressionName?: string | null
  progressionLevel?: number | null
  /** Difficulty level of the planned workout, shown beside the level that the ride achieved. */
  progressionLevelPlanned?: number | null
  activityType?: ActivityType | null
  /** Name of the sport as given by the device or service that recorded the activity. */
  sport?: string | null
  subSport?: string | null
  /** How hard a ride without a workout should be. */
  difficultyRating?: string | null
  /** Content that replaces the whole line. */
  children?: ReactNode
}

/** Line on a card that says what kind of training it is: for example the workout's training zone and difficulty level, or the sport. */
export function Meta({ children, ...item }: MetaProps) {
  const { variant, isCompleted } = useWorkoutCardContext()
  const { translatableStrings: names, locale } = currentTheme()
  const { progressionName, progressionLevel, progressionLevelPlanned } = item
  const kind = kindOf(variant, item, names)
  const zone =
    progressionName && typeof progressionLevel === 'number' ? `${progressionName} ${formatLevel(progressionLevel, locale)}` : null
  const isBike = variant === WorkoutCardVariant.Bike
  const hasPlanned = zone && !kind && !isBike && isCompleted && typeof progressionLevelPlanned === 'number'
  const text = children ?? kind ?? zone ?? (isBike ? names.bike : null)
  if (!text) return null
  return (
    <MetaText level="small">
      {text}
      {!children && hasPlanned && <small>{` / ${formatLevel(progressionLevelPlanned, locale)}`}</small>}
    </MetaText>
  )
}

/** Returns the name of the activity's kind, such as its sport. Null if the card shows the training zone instead. */
function kindOf(variant: WorkoutCardVariant, item: MetaProps, names: TranslatableStrings): string | null {
  const { activityType, sport, subSport, difficultyRating } = item
  const eBike = importedKindOf(ActivityType.Cycling, sport, subSport)
  if (eBike) return translate(eBike)
  if (variant === WorkoutCardVariant.Ski) return translate(importedKindOf(ActivityType.Skiing, sport, subSport) ?? names.skiing)
  if (variant === WorkoutCardVariant.Other) return activityType ? names[otherKinds[activityType] ?? 'activity'] : names.other
  if (variant === WorkoutCardVariant.GroupRide || variant === WorkoutCardVariant.SoloRide) return difficultyRating || names.bike
  const name = kinds[variant]
  return name ? names[name] : null
}

type Name = Exclude<keyof TranslatableStrings, 'progressionNames'>

const kinds: Partial<Record<WorkoutCardVariant, Name>> = {
  [WorkoutCardVariant.FitnessAssessment]: 'fitnessAssessment',
  [WorkoutCardVariant.Golf]: 'golf',
  [WorkoutCardVariant.Hike]: 'hiking',
  [WorkoutCardVariant.Kayak]: 'kayaking',
  [WorkoutCardVariant.Race]: 'race',
  [WorkoutCardVariant.Row]: 'rowing',
  [WorkoutCardVariant.Run]: 'run',
  [WorkoutCardVariant.StandUpPaddleboard]: 'standUpPaddleBoarding',
  [WorkoutCardVariant.StrengthTraining]: 'strengthTraining',
  [WorkoutCardVariant.Swim]: 'swim',
  [WorkoutCardVariant.Walk]: 'walking',
  [WorkoutCardVariant.Yoga]: 'yoga',
  [WorkoutCardVariant.ZwiftRace]: 'bike',
}

const otherKinds: Partial<Record<ActivityType, Name>> = {
  [ActivityType.Cycling]: 'ride',
  [ActivityType.Running]: 'run',
  [ActivityType.Swimming]: 'swim',
  [ActivityType.Walking]: 'walking',
  [ActivityType.Hiking]: 'hiking',
  [ActivityType.StrengthTraining]: 'strengthTraining',
  [ActivityType.Skiing]: 'skiing',
  [ActivityType.Golf]: 'golf',
  [ActivityType.Rowing]: 'rowing',
  [ActivityType.Yoga]: 'yoga',
  [ActivityType.StandUpPaddleBoarding]: 'standUpPaddleBoarding',
  [ActivityType.Kayaking]: 'kayaking',
  [ActivityType.Other]: 'other',
  [ActivityType.Transition]: 'transition',
}

interface DifficultyProps {
  rating: WorkoutRecommendation
  /** Text to show beside the icon for a workout's difficulty, in place of the difficulty's name. */
  label?: string
  /** Shows a bullet after the name of the workout's difficulty, to separate it from the next text. Only wide cards have it. */
  hasBullet?: boolean
  hasDifficultyName?: boolean
}

export const Difficulty = observer(({ rating, label, hasBullet = true, hasDifficultyName = true }: DifficultyProps) => {
  const { shape } = useWorkoutCardContext()
  return (
    <Rating>
      <WorkoutLevelBadge level={rating} size={shape.sign} />
      {hasDifficultyName && (
        <MetaText level="small">
          {label ?? translate(difficultyNames[rating])}
          {hasBullet && shape.isRow && ' •'}
        </MetaText>
      )}
    </Rating>
  )
})

/** Shows the name of the training zone that a completed workout has trained. */
export function ProgressionCompletedZone({ zone }: { zone?: string | null }) {
  const { isCompleted } = useWorkoutCardContext()
  return isCompleted && zone ? (
    <MetaText level="small" title={zone}>
      {zone}
    </MetaText>
  ) : null
}

export function ProgressionLevelDelta({ delta }: { delta: number }) {
  const { orientation } = useWorkoutCardContext()
  const { locale } = currentTheme()
  return (
    <Delta
      level={orientation === CardOrientation.Landscape ? 'medium' : 'small'}
      weight="semibold"
      color={levelChangeColor(delta, ThemeMode.Dark)}
    >
      {formatLevelChange(delta, locale)}
    </Delta>
  )
}

const MetaText = kitElement(Paragraph)(oneLine, ({ theme: { mode } }) => ({
  color: paletteColorForMode('grey7', 'grey10', mode),
  lineHeight: '1.8rem',
  '& small': { fontSize: '0.85em' },
}))

const Rating = kitElement('div')({ display: 'flex', alignItems: 'center', gap: 6, minWidth: 0 })

const Delta = kitElement(Paragraph)({ flex: 'none', fontVariantNumeric: 'tabular-nums' })
