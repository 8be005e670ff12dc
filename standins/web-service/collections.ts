import { readWorkoutText, splitWorkoutText } from '../../src/domain/workouts/workout-text'
import { field, type Resource, type Resources } from './resource'
import type { Row, Store } from './store'
import type { Switches } from './switches'

/**
 * Addresses at which applications download rows, each with the name of the stored rows. Without a query they return only ids and times of
 * change, with `?ids=` whole rows.
 */
const collections = {
  'v1/activitymetrics': 'activityMetric',
  'v1/activityvalues': 'activityValue',
  'v1/annotationcolors': 'annotationColor',
  'v1/annotationtypes': 'annotationType',
  'v1/antmanufacturers': 'antManufacturer',
  'v1/customplanphases': 'customPlanPhase',
  'v1/cyclingprogressionlevels': 'progressionLevel',
  'v1/cyclingprogressionlevels/history': 'progressionLevelHistory',
  'v1/devicedetails': 'deviceDetail',
  'v1/dynamiccontent': 'dynamicContent',
  'v1/fitnessthresholds': 'fitnessThreshold',
  'v1/membersettings': 'memberSetting',
  'v1/plancategories': 'planCategory',
  'v1/plannedactivitymetrics': 'plannedActivityMetric',
  'v1/progressions': 'progression',
  'v1/settings': 'setting',
  'v1/trainers': 'trainer',
  'v1/workoutprofiles': 'workoutProfile',
  'v2/calendarrecurrences': 'calendarRecurrence',
  'v2/classifications': 'classification',
  'v2/externalworkoutsyncrecords': 'externalWorkoutSync',
  'v2/plans': 'plan',
  'v2/surveyresponses': 'surveyResponse',
  'v3/plannedactivities': 'plannedActivity',
  'v3/workoutlevels': 'workoutLevel',
  'v4/annotations': 'annotation',
  'v4/workouts': 'workout',
}

export function collectionResources(store: Store, switches: () => Switches, now: () => number): Resources {
  const rows = (collection: string) => rowsOf(store, switches, [collection])
  return {
    ...Object.fromEntries(Object.entries(collections).map(([path, collection]) => [`GET ${path}`, rows(collection)])),
    'PUT v1/membersettings': ({ member, body }) => store.write('memberSetting', member, { ...body, id: field(body, 'id') }),

    'GET v2/workoutfavorites': rows('workoutFavorite'),
    // A request to mark a workout as favourite has no time. So a second click can't be told from a repeated request, and an equal value
    // changes nothing.
    'PUT v2/workoutfavorites/{id}': ({ member, path, body }) => {
      const value = field(body, 'value')
      const before = store.one('workoutFavorite', member, path.id!)
      return before?.value === value ? before : store.write('workoutFavorite', member, { id: Number(path.id), value })
    },

    // The service only has English texts of workouts. It puts the language's name in front of them, which shows that a change of language
    // has reached them.
    'GET v4/workouts/{locale}': (call) =>
      rowsOf(store, switches, ['workout'], ({ id, updated, description, goals, data }) => {
        const translated = (text: string) => `[${call.path.locale}] ${text}`
        const texts = readWorkoutText(splitWorkoutText(data)).workoutTexts.map(({ text }) => ({ text: translated(text) }))
        return { id, updated, description: translated(description), goalDescription: translated(goals), textData: JSON.stringify(texts) }
      })(call),
    'GET v1/dynamiccontent/{locale}': () => [],
    // A member's teams are returned as whole rows, without a list of ids first.
    'GET v1/teams': ({ member }) => store.all('team', member),
    'GET v1/massupdates': () => [],
    'GET v1/prime': ({ member, query }) => {
      const today = now()
      const range = { start: day(today, -Number(query.p ?? 90)), end: day(today, Number(query.f ?? 30)) }
      return {
        range,
        annotations: store.stubs('annotation', member),
        calendarRecurrences: store.stubs('calendarRecurrence', member),
        cyclingProgressionLevels: store.stubs('progressionLevel', member),
        workoutRecords: store.stubs('ride', member, range),
        activities: [...store.stubs('ride', member, range), ...store.stubs('activity', member, range)],
        plannedActivities: store.stubs('plannedActivity', member, range),
        workouts: store.stubs('workout', member),
      }
    },
  }
}

/** Returns ids and times of change of all rows that the member may read, or the whole rows that `?ids=` names. */
export function rowsOf(store: Store, switches: () => Switches, collections: string[], shown = (row: Row): object => row): Resource {
  return ({ member, query }) => {
    if (query.ids === undefined) return collections.flatMap((collection) => store.stubs(collection, member))
    const found = collections.flatMap((collection) => store.read(collection, member, query.ids!.split(',')))
    return found.filter((_, index) => !switches().half || index % 2 === 0).map(shown)
  }
}

const day = (now: number, days: number) => new Date(now + days * 86_400_000).toISOString()
