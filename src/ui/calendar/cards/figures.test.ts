import { describe, expect, onTestFinished, test } from 'vitest'
import { FtpTestWorkouts } from '../../../domain/ftp'
import { ActivityType } from '../../../enums/activity'
import { RacePriority } from '../../../enums/calendar'
import { Locale } from '../../../enums/member'
import { OpenType } from '../../../enums/planning'
import { i18n } from '../../../members/locale/catalog'
import { type CardFigures, calendarItemActivityType, cardMetaLines, UnitSystem, WorkoutCardVariant, workoutItemType } from './figures'

describe('The kind of a card', () => {
  const workout = { id: 2103 }
  const inside = { isOutside: false, isOutsideGfWorkout: false, groupWorkoutSessionId: null }
  const outside = { ...inside, isOutside: true }
  test.each<[keyof typeof WorkoutCardVariant, Partial<Parameters<typeof calendarItemActivityType>[0]>]>([
    ['Workout', { workout }],
    ['Bike', { workout, hasProgressionData: false }],
    ['OutsideWorkout', { workout, workoutRecord: { ...outside, isOutsideGfWorkout: true } }],
    ['Other', { workout, workoutRecord: outside }],
    ['GroupWorkout', { workout, workoutRecord: { ...inside, groupWorkoutSessionId: 'one' } }],
    ['FitnessAssessment', { workout: { id: FtpTestWorkouts.RampTest }, race: RacePriority.A }],
    ['GroupRide', { type: ActivityType.Cycling, openRideType: OpenType.GroupRide, race: RacePriority.B }],
    ['Race', { type: ActivityType.Cycling, race: RacePriority.C }],
    ['Run', { type: ActivityType.Running, race: RacePriority.None, openRideType: OpenType.None }],
    ['Other', { type: ActivityType.Rest }],
  ])('%s: %o', (kind, item) => {
    const variant = calendarItemActivityType({ type: workoutItemType, hasProgressionData: true, ...item })
    expect(WorkoutCardVariant[variant]).toBe(kind)
  })
})

describe('The figures of a card', () => {
  const hour = { hh: '01', mm: '00', ss: '00' }
  const none = { hh: '00', mm: '00', ss: '00' }
  const figures: CardFigures = { duration: hour, tss: 61, potentialTss: 60, intensityFactor: '0.78', distance: '10.00', isMetric: true }
  const shown = (changes: Partial<CardFigures>, type: ActivityType, dropsZeroTss?: boolean) =>
    cardMetaLines({ ...figures, ...changes }, type, dropsZeroTss).flatMap(({ type, value, originalValue }) => {
      const text = typeof value === 'object' ? Object.values(value).join(':') : value
      return value ? `${type} ${text}${originalValue ? ` / ${originalValue}` : ''}` : []
    })

  test.each([
    [shown({}, ActivityType.Cycling), ['duration 01:00:00', 'tss 61 / 60', 'if 0.78', 'distance 10 km']],
    [shown({ isMetric: false }, ActivityType.Walking), ['duration 01:00:00', 'tss 61 / 60', 'distance 10 mi']],
    [shown({ tss: 0, distance: 0 }, ActivityType.Cycling), ['duration 01:00:00', 'if 0.78']],
    [
      shown({ tss: 0, distance: 1500, poolLengthUnit: UnitSystem.Statute }, ActivityType.Swimming),
      ['duration 01:00:00', 'distance 1500 yd'],
    ],
    [shown({ sets: 12 }, ActivityType.StrengthTraining), ['duration 01:00:00', 'sets 12']],
    [shown({ sets: 12, duration: none }, ActivityType.StrengthTraining), ['sets 12']],
  ])('%o', (lines, expected) => {
    expect(lines).toEqual(expected)
  })

  test('German members see a decimal comma', () => {
    i18n.activate(Locale.German)
    onTestFinished(() => i18n.activate(Locale.English))
    expect(shown({ intensityFactor: '0.70', distance: '27.84' }, ActivityType.Cycling).slice(2)).toEqual(['if 0,70', 'distance 27,84 km'])
  })
})
