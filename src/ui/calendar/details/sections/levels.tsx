import { observer } from 'mobx-react-lite'
import { use, useEffect, useState } from 'react'
import { ProgressionLevelLookup, type WebWorkoutLevel } from '../../../../api/level-lookups'
import { CyclingProgressionLevelsHistoryService, type ProgressionLevelChange } from '../../../../domain/progression/history'
import { CyclingProgressionLevelService } from '../../../../domain/progression/levels'
import { PostWorkoutProgressionLevelChangeService } from '../../../../domain/progression/projected-changes'
import { levelRowsFromScoring, levelRowsFromWorkoutLevels, roundLevel, trainingZoneNames } from '../../../../domain/progression/zones'
import type { WorkoutRecord } from '../../../../domain/rides/workout-record'
import { workoutRecommendation, workoutRecommendationLabel } from '../../../../domain/workouts/recommendation'
import type { Workout } from '../../../../domain/workouts/workout'
import { RacePriority } from '../../../../enums/calendar'
import { OpenType } from '../../../../enums/planning'
import { ProgressionId } from '../../../../enums/progression'
import { translate } from '../../../../members/locale/catalog'
import { ProgressionLevelsChart } from '../../../analysis/levels-chart'
import { WorkoutLevelBadge } from '../../../kit/icons/workout-level-badge'
import { kitElement } from '../../../kit/kit-element'
import { ProgressionDetails } from '../../../kit/levels/progression-details'
import { Paragraph } from '../../../kit/text'
import { colorPalette } from '../../../kit/tokens'
import { ScreenServicesContext } from '../../../kit/window-frame/screen-services'
import { useProgressionIds } from '../../../shell/hooks'
import { useService } from '../../../shell/use-view-model'
import { messages } from '../messages'
import type { ActivityViewModel } from '../models/ride'
import { DetailSection } from './section'

/** Shows how a ride changed the member's difficulty levels, which they have in each training zone. */
export const RideProgressionSection = observer(({ ride }: { ride: ActivityViewModel }) => {
  const { item, workout, plannedActivity, scoring } = ride
  if (ride.usesWorkoutScoring) {
    if (!hasScoredLevels(item)) return null
    const isOfRide = scoring?.levelSource === 1
    return (
      <ProgressionLevelsChart
        isRide
        hasWorkoutScoringRole
        data={levelRowsFromScoring(scoring)}
        showWorkoutTarget={isOfRide}
        showAchievedLevels={isOfRide}
        isLoading={!scoring}
      />
    )
  }
  if (!workout || [OpenType.SoloRide, OpenType.GroupRide].includes(plannedActivity?.openType ?? OpenType.None)) return null
  return workout.isTest ? <RampTestProgressionSection ride={item} /> : <ProgressionChangesSection workout={workout} ride={item} />
})

/**
 * True if the ride gets difficulty levels. Races, tests and planned rides without a workout get none. Unplanned rides get them only if they
 * were inside.
 */
function hasScoredLevels({ isFTPTest, hasPowerData, isOutside, matchedActivity }: WorkoutRecord): boolean {
  if (isFTPTest || !hasPowerData) return false
  if (!matchedActivity) return !isOutside
  return !matchedActivity.isOpenRide && matchedActivity.racePriority === RacePriority.None
}

const RampTestProgressionSection = observer(({ ride: { id } }: { ride: WorkoutRecord }) => {
  const history = useService(CyclingProgressionLevelsHistoryService)
  const zones = useProgressionIds()
  const changes = useAnswer(id, () => history.getRampTestProgressionChanges(id))
  if (!changes?.some(hasChanged)) return null
  return (
    <Progressions>
      {zones.flatMap((zone) => {
        const change = changes.find(({ progressionId }) => progressionId === zone)
        return change ? <Change key={zone} {...change} /> : []
      })}
    </Progressions>
  )
})

const ProgressionChangesSection = observer(({ workout, ride: { id } }: { workout: Workout; ride: WorkoutRecord }) => {
  const levels = useService(PostWorkoutProgressionLevelChangeService)
  const primary = useAnswer(id, () => levels.getPrimaryChange(id))
  const secondary = useAnswer(id, () => levels.getSecondaryChanges(id)) ?? []
  if (!primary) return null
  const difficulty = workoutRecommendation(workout.type, workout.progressionLevel, primary.fromProgressionLevel)
  const risen = secondary.filter((change) => change.fromProgressionLevel && change.toProgressionLevel && changeOf(change) > 0)
  return (
    <Progressions>
      <Caption>{translate(messages.difficulty)}</Caption>
      <Difficulty>
        <WorkoutLevelBadge level={difficulty} size={14} />
        <Paragraph tag="span" level="small">
          {workoutRecommendationLabel(difficulty)}
        </Paragraph>
      </Difficulty>
      <Caption>{translate(messages.primaryProgression)}</Caption>
      <Change {...primary} hasDelta />
      {risen.length > 0 && <Caption>{translate(messages.secondaryProgressions)}</Caption>}
      {risen.map((change) => (
        <Change key={change.progressionId} {...change} hasDelta />
      ))}
    </Progressions>
  )
})

const Progressions = observer(({ children }: { children: React.ReactNode }) => (
  <DetailSection headline={translate(messages.progressions)}>
    <Paragraph level="small">{translate(messages.progressionsText)}</Paragraph>
    {children}
  </DetailSection>
))

const changeOf = ({ fromProgressionLevel, toProgressionLevel }: ProgressionLevelChange) =>
  roundLevel(roundLevel(toProgressionLevel ?? 0) - roundLevel(fromProgressionLevel ?? 0))
const hasChanged = (change: ProgressionLevelChange) => changeOf(change) !== 0

const Change = ({ hasDelta, ...change }: ProgressionLevelChange & { hasDelta?: boolean }) => (
  <ProgressionDetails
    zoneName={trainingZoneNames(change.progressionId)}
    fromLevel={change.fromProgressionLevel}
    toLevel={change.toProgressionLevel}
    delta={hasDelta ? changeOf(change) : undefined}
  />
)

/** Compares the difficulty levels of a workout with the member's own level in each training zone. */
export const WorkoutLevelRows = observer(({ workout }: { workout: Workout }) => {
  const { entityList } = useService(CyclingProgressionLevelService)
  if (workout.isTest || workout.progressionId === null) return null
  return <ProgressionLevelsChart data={levelRowsFromWorkoutLevels(chartedZones, workout.levels ?? [], entityList)} />
})

export const chartedZones = [
  ProgressionId.Endurance,
  ProgressionId.Tempo,
  ProgressionId.SweetSpot,
  ProgressionId.Threshold,
  ProgressionId.VO2Max,
  ProgressionId.Anaerobic,
]

/** Shows the difficulty levels of a workout by a new method of calculation, for members who test it. */
export const WorkoutLevelsSection = ({ workoutId }: { workoutId: number }) => {
  const lookup = useService(ProgressionLevelLookup)
  const levels = useAnswer(workoutId, () => lookup.getWorkoutLevel(workoutId))
  if (!levels) return null
  const line = ({ zone, level }: WebWorkoutLevel['primary']) => (
    <ProgressionDetails key={zone} zoneName={trainingZoneNames(zone)} toLevel={level} />
  )
  return (
    <Provisional>
      <DetailSection headline="Workout Levels V2">
        <Caption>{translate(messages.primaryProgression)}</Caption>
        {line(levels.primary)}
        {levels.secondary.length > 0 && <Caption>{translate(messages.secondaryProgressions)}</Caption>}
        {levels.secondary.map(line)}
      </DetailSection>
    </Provisional>
  )
}

/**
 * Asks for data about the workout or ride with this `id`, and returns it. Null while it's loading or if that fails, so that data of an
 * earlier `id` is never shown.
 */
function useAnswer<T>(id: string | number, ask: () => Promise<T>): T | null {
  const { logger } = use(ScreenServicesContext)
  const [answer, setAnswer] = useState<{ id: string | number; value: T }>()
  // biome-ignore lint/correctness/useExhaustiveDependencies: `ask` is a new function on each render.
  useEffect(() => {
    let isGone = false
    ask().then(
      (value) => isGone || setAnswer({ id, value }),
      (error) => logger('WorkoutLevels').logWithIndexing('Error fetching workout levels:', error),
    )
    return () => void (isGone = true)
  }, [id])
  return answer?.id === id ? answer.value : null
}

const Caption = ({ children }: { children: string }) => (
  <Paragraph level="small" weight="bold">
    {children}
  </Paragraph>
)

const Difficulty = kitElement('div')({ display: 'flex', alignItems: 'center', gap: 10 })
const Provisional = kitElement('div')({ padding: 12, border: `1px solid ${colorPalette.temp}` })
