import type { SystemInfoProvider } from '../core/system-info'
import { Activity, CyclingActivity, WorkoutData } from '../domain/activities/activity'
import { FitnessThreshold } from '../domain/ftp'
import { WorkoutEntity } from '../domain/workouts/workout'
import type { Locale } from '../members/enums/member'
import type { EntityChangeManager } from './changes'
import type { DbConnection } from './connection'
import { CustomPlanPhaseEntity, PlanEntity, PlannedActivityEntity } from './entities'
import type { Entity, PlainEntity } from './entity'
import type { Keyed, Repository } from './repository'
import { DbSet, MemberDbSet, type SetOptions } from './sets'
import type { TableShape } from './shapes'
import { activity, activityLevel, activityMetric, activityValue, cyclingActivity, runningActivity } from './tables/activities'
import { annotation, annotationColor, annotationColorTranslation, annotationType, annotationTypeTranslation } from './tables/annotations'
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
} from './tables/devices'
import { fitnessThreshold, member, memberBiometric, memberSetting, symptomTracking, team, teamMember } from './tables/member'
import {
  calendarRecurrence,
  externalWorkoutLedgerItem,
  externalWorkoutSyncRecord,
  plannedActivity,
  plannedActivityMetric,
} from './tables/planning'
import { customPlanPhase, plan, planCategory } from './tables/plans'
import { cyclingProgressionLevel, cyclingProgressionLevelsHistory, progression, progressionTranslation } from './tables/progression'
import { classification, surveyResponse, type WorkoutRecord, workoutRecord } from './tables/rides'
import { globalSetting, massUpdate, migration } from './tables/system'
import {
  memberWorkout,
  workout,
  workoutFavorite,
  workoutLevel,
  workoutLevelView,
  workoutProfile,
  workoutProfileTranslation,
  workoutTranslation,
} from './tables/workouts'

/** Whoever knows the signed-in member, as something that can be followed. */
export interface SignedInMember {
  readonly current: { readonly id: number; readonly locale: Locale | null } | null
}

/**
 * Holds a set for each table. Whoever shows rows on a screen calls `setIsManagedByScopedContainer` before the first
 * query and `dispose` at the end: in between, the sets follow every change.
 */
export class DbContext {
  readonly #sets = new Map<TableShape, DbSet>()
  #isManaged = false

  constructor(
    readonly connection: DbConnection,
    readonly memberService: SignedInMember,
    readonly entityChangeManager: EntityChangeManager,
    readonly systemInfoProvider: SystemInfoProvider,
    readonly translationService: { readonly selectedLanguage: string },
    readonly workoutRecordRepository?: Repository<WorkoutRecord>,
  ) {}

  set<R extends Keyed>(table: TableShape<R>): DbSet<R> | undefined {
    return this.#sets.get(table) as DbSet<R> | undefined
  }

  isManagedByScopedContainer(): boolean {
    return this.#isManaged
  }

  setIsManagedByScopedContainer() {
    this.#isManaged = true
  }

  /** Queries still work afterwards, but what they find doesn't change any more. */
  dispose = () => {
    for (const set of this.#sets.values()) set.dispose()
  }

  /** The set of a table with the column `memberId` has only the signed-in member's rows. */
  protected dataSet<R extends Keyed, E extends Entity<R> = PlainEntity<R>>(
    table: TableShape<R>,
    options: SetOptions<R, E> = {},
  ): DbSet<R, E> {
    const Type = 'memberId' in table.columns ? MemberDbSet : DbSet
    const set = new Type<R, E>(table, this, options)
    this.#sets.set(table, set)
    return set
  }
}

export class AppDbContext extends DbContext {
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
  readonly annotations = this.dataSet(annotation)
  readonly annotationColors = this.dataSet(annotationColor, { translations: annotationColorTranslation })
  readonly annotationTypes = this.dataSet(annotationType, { translations: annotationTypeTranslation })
  readonly antManufacturers = this.dataSet(antManufacturer)
  readonly cachedDevices = this.dataSet(cachedDevice)
  readonly calendarRecurrences = this.dataSet(calendarRecurrence)
  readonly classifications = this.dataSet(classification)
  readonly customPlanPhase = this.dataSet(customPlanPhase, {
    entityClass: CustomPlanPhaseEntity,
    navigation: { plan: { table: plan, type: 'INNER', fk: 'planId' } },
  })
  readonly cyclingActivities = this.dataSet(cyclingActivity, {
    entityClass: CyclingActivity,
    navigation: {
      activity: { table: activity, type: 'INNER' },
      workout: { table: workout, type: 'LEFT', fk: 'workoutId' },
    },
  })
  readonly cyclingProgressionLevels = this.dataSet(cyclingProgressionLevel)
  readonly cyclingProgressionLevelsHistories = this.dataSet(cyclingProgressionLevelsHistory)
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
  readonly dynamicContentTranslations = this.dataSet(dynamicContentTranslation)
  readonly externalWorkoutLedgerItems = this.dataSet(externalWorkoutLedgerItem)
  readonly externalWorkoutSyncRecords = this.dataSet(externalWorkoutSyncRecord)
  readonly fitnessThresholds = this.dataSet(fitnessThreshold, { entityClass: FitnessThreshold })
  readonly globalSettings = this.dataSet(globalSetting)
  readonly massUpdates = this.dataSet(massUpdate)
  readonly members = this.dataSet(member)
  readonly memberBiometrics = this.dataSet(memberBiometric)
  readonly memberSettings = this.dataSet(memberSetting)
  readonly memberWorkouts = this.dataSet(memberWorkout)
  readonly workoutFavorites = this.dataSet(workoutFavorite)
  readonly workoutLevels = this.dataSet(workoutLevelView)
  readonly newWorkoutLevels = this.dataSet(workoutLevel)
  readonly migrations = this.dataSet(migration)
  readonly planCategories = this.dataSet(planCategory)
  readonly plannedActivities = this.dataSet(plannedActivity, {
    entityClass: PlannedActivityEntity,
    navigation: {
      originalWorkout: { table: workout, type: 'LEFT', fk: 'originalWorkoutId' },
      workout: { table: workout, type: 'LEFT', fk: 'workoutId' },
      workoutRecord: { table: workoutRecord, type: 'LEFT', fk: 'workoutRecordId' },
      metrics: { table: plannedActivityMetric, pk: 'plannedActivityId' },
    },
  })
  readonly plannedActivityMetrics = this.dataSet(plannedActivityMetric)
  readonly plans = this.dataSet(plan, {
    entityClass: PlanEntity,
    navigation: { planCategory: { table: planCategory, type: 'INNER', fk: 'categoryId' } },
  })
  readonly progressions = this.dataSet(progression, { translations: progressionTranslation })
  readonly progressionTranslations = this.dataSet(progressionTranslation)
  readonly runningActivities = this.dataSet(runningActivity, {
    entityClass: WorkoutData,
    navigation: { activity: { table: activity, type: 'INNER' } },
  })
  readonly surveyResponses = this.dataSet(surveyResponse)
  readonly teamMembers = this.dataSet(teamMember)
  readonly teams = this.dataSet(team)
  readonly trainers = this.dataSet(trainer)
  readonly workoutProfiles = this.dataSet(workoutProfile, { translations: workoutProfileTranslation })
  readonly workoutProfileTranslations = this.dataSet(workoutProfileTranslation)
  readonly workoutRecords = this.dataSet(workoutRecord, { repository: this.workoutRecordRepository })
  readonly workouts = this.dataSet(workout, {
    entityClass: WorkoutEntity,
    translations: workoutTranslation,
    navigation: {
      memberWorkout: { table: memberWorkout, type: 'INNER', pk: 'workoutId' },
      favorite: { table: workoutFavorite, type: 'LEFT' },
    },
  })
  readonly workoutTranslations = this.dataSet(workoutTranslation)
  readonly symptomTrackings = this.dataSet(symptomTracking)
  readonly annotationTypeTranslations = this.dataSet(annotationTypeTranslation)
  readonly annotationColorTranslations = this.dataSet(annotationColorTranslation)
}

/** The reference rows that come with the application. */
export class EmbeddedAppDbContext extends AppDbContext {}
