import { DateTime, Duration } from 'luxon'
import { expect, test } from 'vitest'
import { ActivityType, StressEstimateType } from '../../../enums/activity'
import { DayIntensity, OpenType, TrainingPhase } from '../../../enums/planning'
import type { TrainingSlot } from '../../../planning/plans'
import { AnnotationGrid } from './annotation-grid'
import { buildPlanDays, trainingDaysFromPlanDays } from './plan-days'
import { type PlanTemplateItem, type TemplateWorkout, type WeekEvent, WeekStats, WeekTemplate, weekdays } from './week-stats'

const { Cycling, Running, Swimming, Walking } = ActivityType
const minutes = (minutes: number) => Duration.fromObject({ minutes })
const monday = DateTime.utc(2026, 3, 2)

const item = (activityType: ActivityType, length: number, others: Partial<TemplateWorkout> = {}): PlanTemplateItem => ({
  type: 0,
  timeOfDay: null,
  openType: OpenType.None,
  planSettingDayOfWeek: 0,
  workout: {
    id: 1,
    name: '',
    description: '',
    activityType,
    duration: minutes(length),
    tss: 50,
    intensityFactor: 0.8,
    intensityRating: 7,
    normalizedPower: 0,
    kJ: 0,
    distance: 0,
    progression: null,
    isOutside: false,
    ...others,
  },
})

function week(days: Partial<Record<(typeof weekdays)[number], PlanTemplateItem[]>>, isMasters = false) {
  const all = Object.fromEntries(weekdays.map((weekday) => [weekday, days[weekday] ?? []])) as Record<
    (typeof weekdays)[number],
    PlanTemplateItem[]
  >
  const texts = { id: 1, name: '', tips: '', description: '' }
  return new WeekStats(1, { ...texts, ...all }, new WeekTemplate(TrainingPhase.Build, 2), 'Build', monday, 3, false, isMasters, false)
}

test('a week sums up what is planned for each sport, including races', () => {
  const stats = week({
    tuesday: [item(Cycling, 60), item(Walking, 30, { tss: 10 })],
    // The hours of the week count the time that a swim of 2000 m takes, not the plan's 45 minutes.
    friday: [item(Swimming, 45, { distance: 2000, tss: 40 }), item(Running, 60, { tss: 1 })],
  })
  const race: WeekEvent = {
    date: monday.plus({ days: 6 }),
    type: Cycling,
    duration: minutes(120),
    distance: null,
    tss: 150,
    stressEstimateType: StressEstimateType.Tss,
    stressEstimateValue: 0,
  }
  const rated = { ...race, type: Running, duration: null, stressEstimateType: StressEstimateType.Uir, stressEstimateValue: 8 }
  stats.setEvents([race, rated, { ...race, date: monday.plus({ weeks: 1 }) }])
  expect(stats.template.name).toBe('Week 3 (Build)')
  expect(stats.days.map(({ events }) => events.length)).toEqual([0, 0, 0, 0, 0, 0, 2])
  expect(stats.hours.as('minutes')).toBe(60 + 30 + 40 + 60 + 120)
  expect(stats.weekStats).toEqual({
    bicycle: { tss: 50 + 10 + 150, duration: 210 * 60 },
    run: { tss: 72, duration: 3600 },
    swim: { tss: 40, duration: 2700 },
    other: { tss: 0, duration: 0 },
  })
  expect({ planWorkoutTss: stats.planWorkoutTss, eventTss: stats.eventTss }).toEqual({ planWorkoutTss: 172, eventTss: 150 })
})

test('a weekday of a plan has one slot for each sport, with the shortest and the longest duration of all weeks', () => {
  const weeks = [
    week({ tuesday: [item(Cycling, 60), item(Running, 30, { intensityRating: 3 })], friday: [item(Cycling, 20, { id: 385142 })] }, true),
    week({ tuesday: [item(Cycling, 90, { intensityFactor: 0.9 })], thursday: [item(Cycling, 45)] }),
  ]
  const shown = (days = buildPlanDays(weeks, null)) =>
    days.map(({ plannedWorkouts }) =>
      plannedWorkouts.map(({ icon, minDuration, maxDuration, maxIntensityFactor, dayRating }) =>
        [icon, minDuration?.as('minutes'), maxDuration?.as('minutes'), maxIntensityFactor, dayRating].join(' '),
      ),
    )
  const { HardIntervals, Endurance, Difficult, Moderate, Easy } = DayIntensity
  const run = `run 30 30  ${Easy}`
  // Friday has only a test of the threshold power, which doesn't count.
  expect(shown()).toEqual([[], [`bicycle 60 90 0.8 ${HardIntervals}`, run], [], [`bicycle 45 45 0.8 ${HardIntervals}`], [], [], []])
  expect(shown(buildPlanDays(weeks, null, { isAlteringByBlock: true }))[3]).toEqual([`bicycle 45 45 0.8 ${Endurance}`])
  expect(shown(buildPlanDays(weeks, null, { isAlteringByBlock: true, isTriPlan: true })).flat()).toEqual([
    `bicycle 60 90 0.9 ${Difficult}`,
    run,
    `bicycle 45 45 0.8 ${Moderate}`,
  ])
})

test("the member's choices for a weekday are the same after saving and loading them", () => {
  const slot: TrainingSlot = {
    activityType: Cycling,
    day: 3,
    useOutsideAlternatives: true,
    timeOfDay: '18:30:00',
    preferredDuration: 75,
    openType: OpenType.GroupRide,
  }
  const chosen = [[], [slot], [], [], [], [], []]
  const days = buildPlanDays([week({ tuesday: [item(Cycling, 60)] })], chosen)
  expect(trainingDaysFromPlanDays(days)).toEqual(chosen)
})

test('annotations that share a day are in different rows', () => {
  const from = (start: number, end?: number) => ({
    startDate: monday.plus({ days: start }),
    endDate: end === undefined ? null : monday.plus({ days: end }),
  })
  const grid = new AnnotationGrid(monday, [from(-2, 1), from(1), from(4, 9), from(2)])
  const cells = grid.annotationGrid.map(({ cell }) => [cell.row, cell.columnStart, cell.columnEnd])
  expect(cells).toEqual([
    [1, 1, 3],
    [2, 2, 3],
    [1, 5, 8],
    [1, 3, 4],
  ])
  expect([grid.maxAnnotationCount, new AnnotationGrid(monday, []).maxAnnotationCount]).toEqual([2, 0])
})
