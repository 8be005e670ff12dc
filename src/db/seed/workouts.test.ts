import { expect, test } from 'vitest'
import { readWorkoutText, splitWorkoutText } from '../../domain/workouts/workout-text'
import { WorkoutType } from '../../enums/activity'
import { workouts, workoutTexts } from './workouts'

test('Every workout has a valid course', () => {
  expect(new Set(workouts.map(({ id }) => id)).size).toBe(50)
  for (const { id, name, duration, coursePoints } of workouts) {
    const text = workoutTexts.get(id)!
    const { sparsePoints, realIntervals } = readWorkoutText(splitWorkoutText(text))
    const end = duration.as('seconds')
    expect(text, name).toMatch(/^\[COURSE/)
    expect(coursePoints, name).toMatch(/^0,\d+(;\d+,\d+)+$/)
    expect(sparsePoints.at(-1)!.seconds, name).toBe(end)

    const [whole, ...parts] = realIntervals
    expect(whole, name).toMatchObject({ start: 0, end, name: 'Workout' })
    expect(
      parts.slice(1).map(({ start }) => start),
      name,
    ).toEqual(parts.slice(0, -1).map((part) => part.end))
    expect(parts.at(-1)!.end, name).toBeLessThanOrEqual(end)
  }
})

test('Within a zone, workouts become harder with each level', () => {
  const inZones = workouts.filter(({ type, progressionId }) => progressionId && type === WorkoutType.Custom)
  const zones = new Set(inZones.map(({ progressionId }) => progressionId))
  expect(zones.size).toBe(6)
  for (const zone of zones) {
    const stress = inZones
      .filter(({ progressionId }) => progressionId === zone)
      .sort((a, b) => a.progressionLevel! - b.progressionLevel!)
      .map(({ tss }) => tss)
    expect(stress).toEqual([...stress].sort((a, b) => a - b))
    expect(stress.length).toBeGreaterThanOrEqual(6)
  }
})

test('Each outside ride can replace an inside workout', () => {
  const outside = workouts.filter(({ type }) => type === WorkoutType.Outside)
  expect(outside.map(({ duration }) => duration.as('minutes'))).toEqual([60, 90, 120])
  for (const ride of outside) {
    const inside = workouts.find(({ outsideEquivalentId }) => outsideEquivalentId === ride.id)!
    expect({ progressionId: inside.progressionId, progressionLevel: inside.progressionLevel, profileId: inside.profileId }).toEqual({
      progressionId: ride.progressionId,
      progressionLevel: ride.progressionLevel,
      profileId: ride.profileId,
    })
  }
})
