import * as catalogue from '../../../src/db/seed/catalogue'
import { levelsOf } from '../../../src/db/seed/workouts'
import type { WorkoutRow } from '../../../src/db/tables/workouts'
import type { Row, Store } from '../store'
import { newWorkouts } from './new-workouts'

/**
 * Offers all members the workouts that applications already contain. Their ids and times of change are the same as in the applications,
 * which therefore download only newer workouts.
 */
export function publishCatalogue(store: Store, withNewWorkouts = false) {
  const published = withNewWorkouts ? newWorkouts : []
  const texts = new Map([...catalogue.workoutTexts, ...published.map(({ row, text }) => [row.id, text] as const)])
  const workouts = [...catalogue.workouts, ...published.map(({ row }) => row)]
  const collections = {
    annotationColor: catalogue.annotationColors,
    annotationType: catalogue.annotationTypes,
    antManufacturer: catalogue.antManufacturers,
    deviceDetail: catalogue.deviceDetails,
    dynamicContent: catalogue.dynamicContents,
    plan: catalogue.plans.map(planRecord),
    planCategory: catalogue.planCategories,
    progression: catalogue.progressions.map(({ creatorId, ...row }) => ({ ...row, memberId: creatorId })),
    setting: settings,
    team: teams,
    trainer: catalogue.trainers,
    workout: workouts.map((row) => workoutRecord(row, texts.get(row.id)!)),
    workoutLevel: levelsOf(workouts),
    workoutProfile: catalogue.workoutProfiles,
  }
  store.together(() => {
    // Converts the rows to JSON and back, which turns times and durations into text, as the service sends them.
    for (const [name, rows] of Object.entries(collections)) store.publish(name, JSON.parse(JSON.stringify(rows)) as Row[])
  })
}

function workoutRecord({ alternateDescription, coursePoints, intervals, creatorId, ...row }: WorkoutRow, text: string) {
  return {
    ...row,
    workoutAlternateDescription: alternateDescription,
    memberId: creatorId,
    data: text,
    groupId: null,
    sortOrder: row.id,
  }
}

function planRecord({ categoryId, weeks, planActivities, totalDuration, ...row }: (typeof catalogue.plans)[number]) {
  return {
    ...row,
    lastUpdate: row.updated,
    planCategoryId: categoryId,
    weeks: weeks.map(({ id, ...week }) => ({ ...week, planWeekId: id })),
    planActivities: planActivities.map(({ id, type, _duration, ...activity }) => ({
      ...activity,
      planItemId: id,
      activityType: type,
      duration: _duration,
    })),
    totalDuration: totalDuration.toMillis(),
  }
}

const settingsDate = '2026-01-05T06:00:00.000Z'

/** Settings that apply to all installations. */
const settings = [
  { id: 'DayStatus.Intro.YouTubeUrl', value: '', updated: settingsDate },
  { id: 'NewSports.Intro.YouTubeUrl', value: '', updated: settingsDate },
]

const teams = [
  {
    id: 1,
    name: 'Cellar Riders',
    description: 'Three rides that the club does together in winter.',
    isPrivate: false,
    workouts: catalogue.workouts.slice(0, 3).map(({ id }) => ({ id })),
    updated: settingsDate,
  },
]
