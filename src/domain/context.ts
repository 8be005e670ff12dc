import { DbContext } from '../db/context'
import { activity, activityLevel, activityMetric, activityValue, cyclingActivity, runningActivity } from '../db/tables/activities'
import {
  antManufacturer,
  cachedDevice,
  deviceCalibration,
  deviceDetail,
  deviceInrideSettings,
  deviceName,
  devicePairing,
  devicePowerMatch,
  deviceTrainerMode,
  deviceUseCadenceOnly,
  deviceUseHeartRateOnly,
  dynamicContent,
  dynamicContentTranslation,
  trainer,
} from '../db/tables/devices'
import { fitnessThreshold, member, memberBiometric, memberSetting, symptomTracking, team, teamMember } from '../db/tables/member'
import { plannedActivity } from '../db/tables/planning'
import { cyclingProgressionLevel, cyclingProgressionLevelsHistory, progression, progressionTranslation } from '../db/tables/progression'
import { classification, surveyResponse, workoutRecord } from '../db/tables/rides'
import { globalSetting, massUpdate, migration } from '../db/tables/system'
import {
  memberWorkout,
  workout,
  workoutFavorite,
  workoutLevel,
  workoutLevelView,
  workoutProfile,
  workoutProfileTranslation,
  workoutTranslation,
} from '../db/tables/workouts'
import { Activity, CyclingActivity, WorkoutData } from './activities/activity'
import { FitnessThreshold } from './ftp'
import { CyclingProgressionLevelsHistory } from './progression/history'
import { CyclingProgressionLevel } from './progression/levels'
import { SurveyResponse } from './rides/survey/survey-response'
import { WorkoutRecord } from './rides/workout-record'
import { Trainer } from './trainers'
import { OutsideWorkouts } from './workouts/outside-workouts'
import { MemberWorkout, WorkoutFavorite } from './workouts/services'
import { Workout } from './workouts/workout'
import { WorkoutLevels } from './workouts/workout-levels'

/** Database tables of members, workouts, rides and devices. Each table knows the class of its rows. */
export class DomainDbContext extends DbContext {
  readonly activities = this.dataSet(activity, {
    entityClass: Activity,
    navigation: {
      cyclingActivity: { table: cyclingActivity, type: 'LEFT' },
      runningActivity: { table: runningActivity, type: 'LEFT' },
      metrics: { table: activityMetric, pk: 'activityId' },
      values: { table: activityValue, pk: 'activityId' },
      matchedPlannedActivity: { table: plannedActivity, type: 'LEFT', pk: 'workoutRecordId' },
    },
  })
  readonly activityMetrics = this.dataSet(activityMetric)
  readonly activityValues = this.dataSet(activityValue)
  readonly activityLevels = this.dataSet(activityLevel)
  readonly antManufacturers = this.dataSet(antManufacturer)
  readonly cachedDevices = this.dataSet(cachedDevice)
  readonly classifications = this.dataSet(classification)
  readonly cyclingActivities = this.dataSet(cyclingActivity, {
    entityClass: CyclingActivity,
    navigation: {
      activity: { table: activity, type: 'INNER' },
      workout: { table: workout, type: 'LEFT', fk: 'workoutId' },
    },
  })
  readonly cyclingProgressionLevels = this.dataSet(cyclingProgressionLevel, { entityClass: CyclingProgressionLevel })
  readonly cyclingProgressionLevelsHistories = this.dataSet(cyclingProgressionLevelsHistory, {
    entityClass: CyclingProgressionLevelsHistory,
  })
  readonly deviceCalibrations = this.dataSet(deviceCalibration)
  readonly deviceDetails = this.dataSet(deviceDetail)
  readonly deviceInrideSettings = this.dataSet(deviceInrideSettings)
  readonly deviceNames = this.dataSet(deviceName)
  readonly devicePairings = this.dataSet(devicePairing)
  readonly devicePowerMatch = this.dataSet(devicePowerMatch)
  readonly deviceTrainerModes = this.dataSet(deviceTrainerMode)
  readonly deviceUseCadenceOnly = this.dataSet(deviceUseCadenceOnly)
  readonly deviceUseHeartRateOnly = this.dataSet(deviceUseHeartRateOnly)
  readonly dynamicContents = this.dataSet(dynamicContent, { translations: dynamicContentTranslation })
  readonly dynamicContentTranslations = this.translationSet(dynamicContentTranslation)
  readonly fitnessThresholds = this.dataSet(fitnessThreshold, { entityClass: FitnessThreshold })
  readonly globalSettings = this.dataSet(globalSetting)
  readonly massUpdates = this.dataSet(massUpdate)
  readonly members = this.dataSet(member)
  readonly memberBiometrics = this.dataSet(memberBiometric)
  readonly memberSettings = this.dataSet(memberSetting)
  readonly memberWorkouts = this.dataSet(memberWorkout, {
    entityClass: MemberWorkout,
    navigation: { workout: { table: workout, type: 'LEFT', fk: 'workoutId' } },
  })
  readonly workoutFavorites = this.dataSet(workoutFavorite, { entityClass: WorkoutFavorite })
  readonly workoutLevels = this.dataSet(workoutLevelView)
  readonly newWorkoutLevels = this.dataSet(workoutLevel, { entityClass: WorkoutLevels })
  readonly migrations = this.dataSet(migration)
  readonly progressions = this.dataSet(progression, { translations: progressionTranslation })
  readonly progressionTranslations = this.translationSet(progressionTranslation)
  readonly runningActivities = this.dataSet(runningActivity, {
    entityClass: WorkoutData,
    navigation: { activity: { table: activity, type: 'INNER' } },
  })
  readonly surveyResponses = this.dataSet(surveyResponse, {
    entityClass: SurveyResponse,
    navigation: { workoutRecord: { table: workoutRecord, type: 'LEFT' } },
  })
  readonly teamMembers = this.dataSet(teamMember)
  readonly teams = this.dataSet(team)
  readonly trainers = this.dataSet(trainer, {
    entityClass: Trainer,
    navigation: { parent: { table: trainer, type: 'LEFT', fk: 'parentId' } },
  })
  readonly workoutProfiles = this.dataSet(workoutProfile, { translations: workoutProfileTranslation })
  readonly workoutProfileTranslations = this.translationSet(workoutProfileTranslation)
  readonly workoutRecords = this.dataSet(workoutRecord, {
    entityClass: WorkoutRecord,
    repository: this.workoutRecordRepository,
    navigation: {
      workout: { table: workout, type: 'LEFT', fk: 'workoutId' },
      matchedActivity: { table: plannedActivity, type: 'LEFT', pk: 'workoutRecordId' },
    },
  })
  readonly workouts = this.dataSet(workout, {
    entityClass: Workout,
    translations: workoutTranslation,
    navigation: {
      measuredLevels: { table: workoutLevel, type: 'LEFT', pk: 'workoutId' },
      translation: { table: workoutTranslation, type: 'LEFT' },
      memberWorkout: { table: memberWorkout, type: 'INNER', pk: 'workoutId' },
      favorite: { table: workoutFavorite, type: 'LEFT' },
    },
  })
  readonly workoutTranslations = this.translationSet(workoutTranslation)
  readonly symptomTrackings = this.dataSet(symptomTracking)

  readonly outsideWorkouts = new OutsideWorkouts(this.workouts)
}
