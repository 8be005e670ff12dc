/*
 * Checks when a card shows a predicted effort and which answer it picks, by running planned
 * workouts through `factsOf`.
 */
import { expect, test } from 'vitest'
import { ActivityMetricType as Metric } from '../../../enums/activity'
import { RecommendationReason } from '../../../enums/planning'
import { ActivityCards } from './card-context'
import { scenePlan, sceneWorkout, tuesday } from './scene-items'

/**
 * Two days after the test's today, so the rule for today's rides can't produce the prediction and
 * only the recommendation reason counts.
 */
const adapted = { date: tuesday.plus({ days: 2 }), recommendationReason: RecommendationReason.BestMatch }
/**
 * Hard has the higher chance, 0.5 against 0.2, and is therefore the expected answer.
 */
const chances = { [Metric.RecommendationPredictionEasy]: 0.2, [Metric.RecommendationPredictionHard]: 0.5 }

test.each<[string, Parameters<typeof scenePlan>[0], object, boolean, string | null]>([
  ['that was chosen for the member', adapted, chances, true, 'Hard'],
  ['of which the service knows nothing', adapted, { [Metric.RecommendationPredictionEasy]: 0 }, true, null],
  ['of today', {}, chances, true, 'Hard'],
  ['that the member has chosen for another day', { ...adapted, recommendationReason: null }, chances, true, null],
  ['that is done', { ...adapted, isManualComplete: true }, chances, true, null],
  ['of a member without such workouts', adapted, chances, false, null],
])('predicted effort of a workout %s', (_, row, values, hasRole, expected) => {
  const members = { current: { hasRole: () => hasRole } as never, todaysDate: tuesday }
  // The empty objects suffice: without a ride, `factsOf` never reads the activity levels, and only
  // `canDrag` uses the planned activities.
  const cards = new ActivityCards(members, {} as never, {} as never, { isOnline: true })
  const metrics = Object.entries(values).map(([type, value]) => ({ type: Number(type), value }))
  expect(cards.factsOf(scenePlan({ workoutId: 7, ...row }, { workout: sceneWorkout(), metrics })).prediction).toBe(expected)
})
