import { Duration } from 'luxon'
import { ActivityType } from '../../enums/activity'
import type { PlanCategoryRow, PlanRow } from '../tables/plans'
import { catalogueDate } from './catalogue-date'
import { workouts } from './workouts'

const category = (
  id: number,
  name: string,
  forRidersWho: string,
  description: string,
  zones: readonly number[],
  isMasters = false,
): PlanCategoryRow => {
  const [enduranceZone = 0, sustainedPowerZone = 0, thresholdZone = 0, vO2MaxZone = 0, highPowerZone = 0, burstPowerZone = 0] = zones
  return {
    id,
    name,
    shortName: name,
    description,
    forRidersWho,
    color: null,
    enduranceZone,
    sustainedPowerZone,
    thresholdZone,
    vO2MaxZone,
    highPowerZone,
    burstPowerZone,
    duration: 4,
    parentId: null,
    sortOrder: id,
    updated: catalogueDate,
    isMasters,
  }
}

/**
 * The six numbers tell how much a category of plans trains each zone, from 0 to 5: endurance, sustained power, threshold, VO2 max, high
 * power, bursts.
 */
export const planCategories: PlanCategoryRow[] = [
  category(
    1,
    'Base',
    'begin a season or return after a break',
    'Endurance and sweet spot lay the ground for harder training.',
    [5, 4, 2, 1, 0, 0],
  ),
  category(2, 'Build', 'have trained regularly for at least six weeks', 'Threshold and VO2 max work raise your power.', [3, 3, 4, 4, 2, 1]),
  category(
    3,
    'Polarized',
    'can ride often and like clear differences',
    'Most days are easy, the others are very hard.',
    [5, 0, 1, 5, 1, 0],
  ),
  category(
    4,
    'Masters',
    'are over 45 or need more time to recover',
    'Two hard days a week, with enough rest between them.',
    [5, 3, 2, 2, 1, 0],
    true,
  ),
]

/** One week of a training plan, with the ids of its workouts from Monday to Sunday; 0 means no workout. */
type Week = readonly [name: string, tips: string, mon: number, tue: number, wed: number, thu: number, fri: number, sat: number, sun: number]

interface PlanText {
  id: number
  categoryId: number
  name: string
  shortName: string
  description: string
  mastersEquivalentId?: number
  weeks: readonly Week[]
}

function plan({ weeks, mastersEquivalentId, ...text }: PlanText): PlanRow {
  const days = weeks.flatMap(([, , ...ids], week) => ids.map((workoutId, dayOfWeek) => ({ workoutId, week: week + 1, dayOfWeek })))
  const ridden = days.filter(({ workoutId }) => workoutId)
  const catalogued = ridden.map(({ workoutId }) => {
    const found = workouts.find(({ id }) => id === workoutId)
    if (!found) throw new Error(`The plan "${text.name}" names workout ${workoutId}, which isn't in the catalogue.`)
    return found
  })
  return {
    ...text,
    color: null,
    sortOrder: text.id,
    updated: catalogueDate,
    isTriathlonPlan: false,
    weeks: weeks.map(([name, tips], at) => ({ id: text.id * 100 + at + 1, week: at + 1, name, description: '', tips })),
    workouts: ridden.map((day, at) => ({ planWorkoutId: text.id * 1000 + at + 1, ...day })),
    planActivities: weeks.map((_, at) => ({
      id: text.id * 100 + at + 1,
      type: ActivityType.StrengthTraining,
      name: 'Core Strength',
      description: 'Planks, bridges and squats without weights. Optional.',
      dayOfWeek: 0,
      distance: 0,
      _duration: 1200,
      intensityRating: 4,
      week: at + 1,
    })),
    totalTss: catalogued.reduce((sum, { tss }) => sum + tss, 0),
    totalDuration: Duration.fromMillis(catalogued.reduce((sum, { duration }) => sum + duration.toMillis(), 0)),
    mastersEquivalentId: mastersEquivalentId ?? null,
  }
}

export const plans: PlanRow[] = [
  plan({
    id: 101,
    categoryId: 1,
    name: 'Base with Three Rides a Week',
    shortName: 'Base 3',
    description: 'Four weeks of endurance, tempo and sweet spot in about three hours a week.',
    mastersEquivalentId: 401,
    weeks: [
      ['Test and Start', 'Do the test rested. All later targets depend on it.', 0, 385142, 0, 2201, 0, 2103, 0],
      ['Build', 'Eat something an hour before each ride.', 0, 2301, 0, 2202, 0, 2104, 0],
      ['Build More', 'If your legs are tired, move a ride by a day.', 0, 2302, 0, 2203, 0, 2105, 0],
      ['Recover', 'The easy week is when you get stronger.', 0, 2101, 0, 2803, 0, 2102, 0],
    ],
  }),
  plan({
    id: 102,
    categoryId: 1,
    name: 'Base with Five Rides a Week',
    shortName: 'Base 5',
    description: 'Four weeks of endurance, tempo and sweet spot in five to seven hours a week.',
    mastersEquivalentId: 401,
    weeks: [
      ['Test and Start', 'Do the test rested. All later targets depend on it.', 0, 385142, 2101, 2301, 0, 2202, 2104],
      ['Build', 'Keep the easy rides easy.', 0, 2302, 2102, 2203, 0, 2303, 2105],
      ['Build More', 'Sleep matters most this week.', 0, 2304, 2102, 2204, 0, 2305, 2106],
      ['Recover', 'The easy week is when you get stronger.', 0, 2101, 2803, 2201, 0, 2102, 2103],
    ],
  }),
  plan({
    id: 201,
    categoryId: 2,
    name: 'Build with Three Rides a Week',
    shortName: 'Build 3',
    description: 'Four weeks of threshold and VO2 max work in about three and a half hours a week.',
    mastersEquivalentId: 401,
    weeks: [
      ['Test and Start', 'Do the test rested. All later targets depend on it.', 0, 385142, 0, 2401, 0, 2304, 0],
      ['Build', 'Leave a day between the hard ones.', 0, 2502, 0, 2402, 0, 2304, 0],
      ['Build More', 'Drink enough: hard rides indoors are hot.', 0, 2503, 0, 2403, 0, 2305, 0],
      ['Recover', 'Short and easy. You have earned it.', 0, 2101, 0, 2803, 0, 2102, 0],
    ],
  }),
  plan({
    id: 202,
    categoryId: 2,
    name: 'Build with Five Rides a Week',
    shortName: 'Build 5',
    description: 'Four weeks with three hard rides each, in five to seven hours a week.',
    mastersEquivalentId: 401,
    weeks: [
      ['Test and Start', 'Do the test rested. All later targets depend on it.', 0, 385142, 2102, 2402, 0, 2303, 2104],
      ['Build', 'Eat carbohydrates on the evening before a hard ride.', 0, 2503, 2102, 2403, 0, 2304, 2105],
      ['Build More', 'The hardest week. Skip a ride rather than sleep.', 0, 2504, 2102, 2404, 0, 2305, 2105],
      ['Recover', 'Short and easy. You have earned it.', 0, 2101, 2803, 2201, 0, 2102, 2103],
    ],
  }),
  plan({
    id: 252,
    categoryId: 3,
    name: 'Polarized with Five Rides a Week',
    shortName: 'Polarized 5',
    description: 'Four weeks with two very hard rides each. All others stay at endurance.',
    weeks: [
      ['Test and Start', 'Do the test rested. All later targets depend on it.', 0, 385142, 2102, 2103, 2501, 0, 2105],
      ['Build', 'Ride the easy days easier than you want to.', 0, 2502, 2102, 2104, 2503, 0, 2106],
      ['Build More', 'Two hard days are enough.', 0, 2504, 2102, 2104, 2505, 0, 2106],
      ['Recover', 'Only easy rides this week.', 0, 2101, 2803, 2102, 0, 2102, 2104],
    ],
  }),
  plan({
    id: 401,
    categoryId: 4,
    name: 'Masters with Four Rides a Week',
    shortName: 'Masters 4',
    description: 'Four weeks with two hard rides each and two days between them, in about four hours a week.',
    weeks: [
      ['Test and Start', 'Do the test rested. All later targets depend on it.', 0, 385142, 2101, 0, 2201, 0, 2104],
      ['Build', 'Add ten minutes of stretching after each ride.', 0, 2302, 2102, 0, 2401, 0, 2104],
      ['Build More', 'Take an extra day of rest whenever you need it.', 0, 2303, 2102, 0, 2502, 0, 2105],
      ['Recover', 'The easy week is when you get stronger.', 0, 2101, 2803, 0, 2102, 0, 2103],
    ],
  }),
]
