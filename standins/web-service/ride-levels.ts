import { clamp, roundTo } from '../../src/domain/helpers/numbers'
import {
  WorkoutRecordMlClassificationType as Outcome,
  type ProgressionId,
  CyclingProgressionLevelChangeReasonSimplified as Reason,
} from '../../src/enums/progression'
import { newNumber } from './metrics'
import { firstLevels } from './seeds/members'
import { surveyOptions } from './seeds/survey'
import { everybody, type Row, type Store } from './store'

export interface Judgement {
  type: Outcome
  isCutShort: boolean
}

/** The data of a ride that applications send: the workout's targets and the values of each second. */
interface RidePackage {
  workoutFilePoints?: { t: number }[]
  dataList?: { watts: number | null; targetData: number | null }[]
}

/**
 * Rates a ride by how closely its power followed the workout's target. A ride counts as cut short if it ends before the last tenth of the
 * workout.
 */
export function judge({ workoutFilePoints = [], dataList = [] }: RidePackage, hasEnded: boolean): Judgement {
  const sum = (name: 'watts' | 'targetData') => dataList.reduce((total, second) => total + (second[name] ?? 0), 0)
  const target = sum('targetData')
  const share = target ? sum('watts') / target : 1
  const type = share >= 1.05 ? Outcome.SuperPass : share >= 0.95 ? Outcome.Pass : share >= 0.85 ? Outcome.Struggle : Outcome.Fail
  return { type, isCutShort: hasEnded && dataList.length < 0.9 * (workoutFilePoints.at(-1)?.t ?? 0) }
}

/** How much of the possible rise of the member's levels a ride brings, by its rating. */
const worth: Partial<Record<Outcome, number>> = { [Outcome.SuperPass]: 1.2, [Outcome.Pass]: 1, [Outcome.Struggle]: 0.5, [Outcome.Fail]: 0 }
/** The most by which one ride can raise a member's level, however hard its workout was. */
const highestGain = 1
/** How much of the possible rise of the levels a ride brings, by how hard it felt: from easy to maximum. */
const ease = [1, 0.9, 0.75, 0.4, 0.2]

/** The question after a ride how hard it was, with the member's new levels for each possible answer. */
function surveyAfter(store: Store, member: number, workout: Row | undefined, { type, isCutShort }: Judgement) {
  const zones = firstLevels.map(({ id }) => id)
  const levels = new Map(store.all('progressionLevel', member).map(({ id, progressionLevel }) => [id, progressionLevel]))
  const own = zones.indexOf(workout?.progressionId)
  const won = isCutShort ? 0 : (worth[type] ?? 0)
  const project = (value: (level: number, distance: number) => number) =>
    zones.map((id, index) => {
      const distance = own < 0 ? Number.POSITIVE_INFINITY : Math.abs(index - own)
      return { id, value: roundTo(Math.min(10, value(levels.get(id) ?? 1, distance)), 2) }
    })
  return surveyOptions.map((option, effort) => {
    /**
     * Possible rise of the member's level in a training zone. A ride raises the level of its workout's zone towards that of the workout,
     * and the levels of the neighbouring zones a little.
     */
    const reach = (level: number, distance: number) => [clamp(workout?.progressionLevel - level, 0.5, highestGain), 0.2][distance] ?? 0
    return {
      ...option,
      projections: project((level, distance) => level + Math.min(highestGain, reach(level, distance) * won * ease[effort]!)),
      keyLevelProjections: project((_, distance) => ([1, 0.4][distance] ?? 0) * Math.min(won, 1) * (workout?.progressionLevel ?? 0)),
    }
  })
}

export function classify(store: Store, member: number, id: Row['id'], workout: Row | undefined, judgement: Judgement) {
  const model = { modelName: 'stand-in', modelVersion: 1 }
  const surveyElements = surveyAfter(store, member, workout, judgement)
  return store.write('classification', member, { id, workoutRecordId: id, ...judgement, ...model, surveyElements })
}

/** The question after this ride how hard it was. If no application has asked for a rating of the ride, it's rated now. */
export function surveyOf(store: Store, member: number, { id, workoutId, data }: Row): ReturnType<typeof surveyAfter> {
  const classification = store.one('classification', member, id)
  if (classification) return classification.surveyElements
  const dataList = data?.workoutDataPoints?.map(({ w, a }: Row) => ({ watts: w, targetData: a }))
  const judgement = judge({ workoutFilePoints: data?.workoutFilePoints, dataList }, true)
  return classify(store, member, id, store.one('workout', everybody, workoutId ?? 0), judgement).surveyElements
}

/**
 * Stores the member's new levels that belong to the chosen answer. Answer and ride may arrive in either order, and the answer may change.
 */
export function storeLevels(store: Store, member: number, rideId: Row['id']) {
  const ride = store.one('ride', member, rideId)
  const answer = store.one('surveyResponse', member, rideId)
  if (!ride || !answer) return
  const { projections = [] } = surveyOf(store, member, ride).find(({ elementId }) => elementId === answer.rpeSurveyElementId) ?? {}
  const change = { workoutRecordId: ride.id, date: new Date(ride.dateTime).toISOString() }
  for (const { id: progressionId, value: progressionLevel } of projections)
    changeLevel(store, member, { progressionId, progressionLevel, ...change }, Reason.WorkoutOutcome)
}

interface LevelEntry {
  progressionId: ProgressionId
  progressionLevel: number
  workoutRecordId: Row['id'] | null
  date: string
}

/**
 * Adds a member's new level in a training zone to the history. The latest entry in the zone is the current level. A ride has one entry in
 * each zone.
 */
export function changeLevel(store: Store, member: number, entry: LevelEntry, reason: Reason) {
  const { progressionId, workoutRecordId, date } = entry
  const inZone = store.all('progressionLevelHistory', member).filter((other) => other.progressionId === progressionId)
  const before = inZone.find((other) => workoutRecordId && other.workoutRecordId === workoutRecordId)
  store.write('progressionLevelHistory', member, { id: before?.id ?? newNumber(), keepScore: true, ...entry })
  const others = inZone.filter((other) => other !== before).sort((a, b) => a.date.localeCompare(b.date))
  const last = others.at(-1)
  if (last && last.date > date) return
  const { progressionLevel } = entry
  const previousLevel = last?.progressionLevel ?? null
  const cause = { changed: date, reason, workoutRecordId, plannedActivityId: null }
  store.write('progressionLevel', member, { id: progressionId, progressionLevel, previousLevel, ...cause })
}
