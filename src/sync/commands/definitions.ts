// Describes how tables are synchronised that need no code of their own. The others have files in this folder.
import { WorkoutFavoritesEndpoint } from '../../api/endpoints/favorites'
import { SettingsEndpoint } from '../../api/endpoints/settings'
import { SurveyResponsesEndpoint } from '../../api/endpoints/surveys'
import { PrefetchedSyncEndpoint } from '../../api/endpoints/sync-endpoint'
import type { Keyed } from '../../db/repository'
import type { TableShape } from '../../db/shapes'
import { activityMetric, activityValue } from '../../db/tables/activities'
import { annotationColor, annotationType } from '../../db/tables/annotations'
import { antManufacturer, deviceDetail, dynamicContent, trainer } from '../../db/tables/devices'
import { fitnessThreshold } from '../../db/tables/member'
import { externalWorkoutSyncRecord, plannedActivityMetric } from '../../db/tables/planning'
import { customPlanPhase, plan, planCategory } from '../../db/tables/plans'
import { cyclingProgressionLevel, cyclingProgressionLevelsHistory, progression } from '../../db/tables/progression'
import { classification, type SurveyResponseRow, surveyResponse } from '../../db/tables/rides'
import { type GlobalSettingRow, globalSetting } from '../../db/tables/system'
import { type WorkoutFavoriteRow, workoutFavorite, workoutLevel, workoutProfile } from '../../db/tables/workouts'
import { into, moment, readRecord, same, unread, type WebFields, writeRecord } from '../../domain/web-records/fields'
import { planFields } from '../../domain/web-records/plans'
import type { SyncEntityDefinition } from './entity-definition'

type More<R extends Keyed> = Omit<SyncEntityDefinition<R>, 'table' | 'endpoint' | 'fields'>

const define = <R extends Keyed>(table: TableShape<R>, path: string, fields: WebFields, more?: More<R>): SyncEntityDefinition<R> => ({
  table,
  endpoint: { path, batch: { camelCase: true } },
  fields: { id: same, ...fields },
  ...more,
})

/** Fields that have the same name and value in the web service's records as in the table. */
const plain = (keys: string): WebFields => Object.fromEntries(keys.split(' ').map((key) => [key, same]))

// For tables whose rows come with the application, such as the catalogue of plans. Only changed rows are fetched.

const shipped = { pullFromEmbedded: true }

export const annotationColors = define(
  annotationColor,
  'v1/annotationcolors',
  { ...plain('annotationTypeId darkHex lightHex display'), updated: moment },
  shipped,
)

export const annotationTypes = define(annotationType, 'v1/annotationtypes', { name: same, updated: moment }, shipped)

export const antManufacturers = define(antManufacturer, 'v1/antmanufacturers', { name: same, updated: moment }, shipped)

export const deviceDetails = define(deviceDetail, 'v1/devicedetails', {
  ...plain('advertisingData antManufacturerId antModelId bestPracticesId name pairingHelpId sensorType supportsAnt supportsBluetooth'),
  updated: moment,
})

export const dynamicContents = define(dynamicContent, 'v1/dynamiccontent', { content: same, updated: moment }, shipped)

export const plans = define(plan, 'v2/plans', planFields, shipped)

export const planCategories = define(
  planCategory,
  'v1/plancategories',
  {
    ...plain('name shortName description forRidersWho color enduranceZone sustainedPowerZone thresholdZone highPowerZone'),
    ...plain('burstPowerZone duration parentId sortOrder isMasters'),
    v02MaxZone: into('vO2MaxZone'),
    updated: moment,
  },
  shipped,
)

export const progressions = define(progression, 'v1/progressions', { memberId: into('creatorId'), text: same, updated: moment })

export const trainers = define(
  trainer,
  'v1/trainers',
  { ...plain('coefficientA coefficientB coefficientC coefficientD description name parentId sortOrder type'), updated: moment },
  shipped,
)

export const workoutLevels = define(
  workoutLevel,
  'v3/workoutlevels',
  { ...plain('workoutId endurance tempo sweetSpot threshold vo2Max anaerobic primaryProgressionId'), updated: moment },
  {
    ...shipped,
    // Leaves out levels of workouts that only other members of this computer have. The web service doesn't list them for this member.
    leftOut: `SELECT id FROM WorkoutLevel
      WHERE workoutId IN (SELECT workoutId FROM MemberWorkout GROUP BY workoutId HAVING MAX(memberId = ?) = 0)`,
  },
)

export const workoutProfiles = define(workoutProfile, 'v1/workoutprofiles', { name: same, updated: moment }, shipped)

// The tables below hold what the web service finds out about the member, such as their levels.

export const classifications = define(classification, 'v2/classifications', {
  ...plain('isCutShort modelName modelVersion type workoutRecordId'),
  surveyElements: unread,
  surveyOptions: unread,
  updated: moment,
})

export const cyclingProgressionLevels = define(
  cyclingProgressionLevel,
  'v1/cyclingprogressionlevels',
  { ...plain('progressionLevel previousLevel reason workoutRecordId plannedActivityId'), changed: moment, updated: moment },
  { prime: { stubs: 'cyclingProgressionLevels' } },
)

export const progressionLevelsHistory = define(cyclingProgressionLevelsHistory, 'v1/cyclingprogressionlevels/history', {
  ...plain('progressionId progressionLevel workoutRecordId keepScore'),
  date: moment,
  updated: moment,
})

export const customPlanPhases = define(customPlanPhase, 'v1/customplanphases', {
  ...plain('type volume customPlanId planId'),
  start: moment,
  end: moment,
  updated: moment,
})

export const externalWorkoutSyncRecords = define(externalWorkoutSyncRecord, 'v2/externalworkoutsyncrecords', {
  ...plain('calendarRecurrenceId externalId plannedActivityId providerType syncSuccess workoutId'),
  scheduledDate: moment,
  updated: moment,
})

export const fitnessThresholds = define(fitnessThreshold, 'v1/fitnessthresholds', { ...plain('source value'), updated: moment })

export const activityMetrics = define(
  activityMetric,
  'v1/activitymetrics',
  { ...plain('activityId type value parameters'), updated: moment },
  { leftOut: 'SELECT id FROM ActivityMetric WHERE activityId IN (SELECT id FROM Activity WHERE memberId <> ?)' },
)

export const activityValues = define(
  activityValue,
  'v1/activityvalues',
  { ...plain('activityId key value'), updated: moment },
  { leftOut: 'SELECT id FROM ActivityValue WHERE activityId IN (SELECT id FROM Activity WHERE memberId <> ?)' },
)

export const plannedActivityMetrics = define(
  plannedActivityMetric,
  'v1/plannedactivitymetrics',
  { ...plain('plannedActivityId type value parameters'), created: moment, updated: moment },
  {
    leftOut: 'SELECT id FROM PlannedActivityMetric WHERE plannedActivityId IN (SELECT id FROM PlannedActivity WHERE memberId <> ?)',
  },
)

// Tables with what the member decides

const responseFields = {
  ...plain('id rpeSurveyElementId struggleReasonSurveyElementId text'),
  created: moment,
  updated: moment,
}

export const surveyResponses: SyncEntityDefinition<SurveyResponseRow> = {
  table: surveyResponse,
  endpoint: ({ httpClient }) => new SurveyResponsesEndpoint(httpClient),
  fields: responseFields,
  outbound: {
    isEligible: (response) => !response.isSynchronized,
    async push(response, { httpClient }, cancelToken) {
      const body = writeRecord(responseFields, response) as { id: string }
      return readRecord({ updated: moment }, await new SurveyResponsesEndpoint(httpClient).put(body, cancelToken))
    },
  },
}

export const workoutFavorites: SyncEntityDefinition<WorkoutFavoriteRow> = {
  table: workoutFavorite,
  endpoint: ({ httpClient }) => new WorkoutFavoritesEndpoint(httpClient),
  fields: { id: same, value: same, updated: moment },
  outbound: {
    isEligible: (favorite) => !favorite.isSynchronized,
    async push({ id, value, updated }, { httpClient }, cancelToken) {
      const favorites = new WorkoutFavoritesEndpoint(httpClient)
      // A favourite without a time comes from an older edition. The member may have removed it since, on another computer.
      const latest = updated ? undefined : await favorites.get(id, cancelToken)
      return readRecord({ value: same, updated: moment }, latest ?? (await favorites.put(id, value, cancelToken)))
    },
  },
}

const globalSettingIds = ['NewSports.Intro.YouTubeUrl', 'DayStatus.Intro.YouTubeUrl']

/**
 * Settings that the web service provides for all members. All other settings in this table belong to this computer and aren't synchronised.
 */
export const globalSettings: SyncEntityDefinition<GlobalSettingRow> = {
  table: globalSetting,
  endpoint({ httpClient }) {
    const settings = new SettingsEndpoint(httpClient)
    return new PrefetchedSyncEndpoint(settings, (cancelToken) => settings.get(globalSettingIds, cancelToken))
  },
  fields: {
    id: same,
    value: { read: (value) => (typeof value === 'string' ? value : JSON.stringify(value)) },
    updated: moment,
  },
  isEligible: ({ id }) => globalSettingIds.includes(id),
}
