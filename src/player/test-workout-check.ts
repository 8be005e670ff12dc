import { Duration } from 'luxon'
import type { WorkoutComparison } from '../api/endpoints/workouts'
import { type Clock, systemClock } from '../core/clock'
import { workoutRow } from '../domain/workouts/test-workouts'
import { Workout } from '../domain/workouts/workout'
import { WorkoutType } from '../enums/activity'
import { ComparisonStatus, RelativeComparison } from '../enums/coaching'
import { ProgressionId } from '../enums/progression'
import { AiWorkoutCheckStore, type CheckServices } from './ai-workout-check'

const zone = { type: WorkoutType.Custom, progressionId: ProgressionId.Threshold }
const workouts = [
  workoutRow(2403, {
    ...zone,
    name: 'Threshold 3 x 12 min',
    progressionLevel: 5.2,
    tss: 78.4,
    intensityFactor: 0.883,
    coursePoints: '0,50;600,75;600,98;1320,98;1320,50;1560,50;1560,98;2280,98;2280,50;2520,50;2520,98;3240,98;3240,50;3600,40',
  }),
  workoutRow(2402, {
    ...zone,
    name: 'Threshold 4 x 6 min',
    progressionLevel: 3.9,
    tss: 61,
    intensityFactor: 0.78,
    duration: Duration.fromObject({ minutes: 50 }),
    coursePoints: '0,50;600,75;600,95;960,95;960,50;1140,50;1140,95;1500,95;1500,50;1680,50;1680,95;2040,95;2040,50;3000,40',
  }),
  workoutRow(385142, {
    name: 'Ramp Test',
    type: WorkoutType.Test,
    coursePoints: '0,50;300,50;1500,160;1500,40;1800,40',
    tss: 40,
    intensityFactor: 0.8,
    duration: Duration.fromObject({ minutes: 30 }),
  }),
].map((row) => new Workout(row))

export const tooHard: WorkoutComparison = {
  status: ComparisonStatus.Success,
  relativeComparison: RelativeComparison.TooHard,
  improvement: 0.25,
  idealWorkoutId: 2402,
  originalPrediction: { failed: 0.3 },
}

/** For demos and tests: checks whether there is a better workout than number 2403. `answer` returns what the simulated web service says. */
export function testCheck(answer: () => Promise<WorkoutComparison | null>, others: Partial<CheckServices> = {}, workoutId = 2403) {
  const accepted: unknown[] = []
  const published: any[] = []
  const services: CheckServices = {
    endpoint: { compare: answer },
    workouts: { fetchById: async (id) => workouts.find((workout) => workout.id === id) ?? null },
    settings: { value: () => true as any },
    online: { isOnline: true },
    clock: systemClock,
    messageBus: { publish: async (message: any) => void published.push(message.value) } as any,
    log: { logWithoutIndexing() {} } as any,
    ...others,
  }
  const check = new AiWorkoutCheckStore(workoutId, services, (...workout) => void accepted.push(workout))
  return { check, accepted, published }
}

/** For tests: a clock with which every waiting time ends at once. */
export const hastyClock: Clock = { ...systemClock, after: (_, work) => systemClock.after(0, work) }
