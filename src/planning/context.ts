/*
 * Binds the planning tables to data sets, through which other code queries and stores rows, as in
 * `db.plans.include('planCategory')`. A set can name the class of its rows, the table with its
 * translations and the relations that a query may include. The field initialisers call methods of
 * DomainDbContext, which works because the base constructor has run by then. EmbeddedAppDbContext
 * inherits all of it unchanged.
 */
import {
  annotation,
  annotationColor,
  annotationColorTranslation,
  annotationType,
  annotationTypeTranslation,
} from '../db/tables/annotations'
import {
  calendarRecurrence,
  externalWorkoutLedgerItem,
  externalWorkoutSyncRecord,
  plannedActivity,
  plannedActivityMetric,
} from '../db/tables/planning'
import { customPlanPhase, plan, planCategory } from '../db/tables/plans'
import { workoutRecord } from '../db/tables/rides'
import { workout } from '../db/tables/workouts'
import { DomainDbContext } from '../domain/context'
import { PlannedActivityGroup } from './annotations'
import { CalendarRecurrence } from './calendar-recurrence'
import { ExternalWorkoutSyncRecord } from './external-sync-records'
import { PlannedActivity } from './planned-activity'
import { CustomPlanPhaseEntity, PlanEntity } from './plans'

/** All tables of the database. */
export class AppDbContext extends DomainDbContext {
  readonly annotations = this.dataSet(annotation, { entityClass: PlannedActivityGroup })
  readonly annotationColors = this.dataSet(annotationColor, { translations: annotationColorTranslation })
  readonly annotationTypes = this.dataSet(annotationType, { translations: annotationTypeTranslation })
  /**
   * With `pk`, the named column is in the other table and points back here, so one recurrence can
   * have many records.
   */
  readonly calendarRecurrences = this.dataSet(calendarRecurrence, {
    entityClass: CalendarRecurrence,
    navigation: { pushes: { table: externalWorkoutSyncRecord, pk: 'calendarRecurrenceId' } },
  })
  /**
   * With `fk`, the column is in this table. The inner join leaves out a phase whose plan doesn't
   * exist.
   */
  readonly customPlanPhase = this.dataSet(customPlanPhase, {
    entityClass: CustomPlanPhaseEntity,
    navigation: { plan: { table: plan, type: 'INNER', fk: 'planId' } },
  })
  readonly externalWorkoutLedgerItems = this.dataSet(externalWorkoutLedgerItem)
  /**
   * The names match the properties declared in ExternalWorkoutSyncRecord. Left joins keep a record
   * when one of these is missing, and those properties can be null accordingly.
   */
  readonly externalWorkoutSyncRecords = this.dataSet(externalWorkoutSyncRecord, {
    entityClass: ExternalWorkoutSyncRecord,
    navigation: {
      calendarRecurrence: { table: calendarRecurrence, type: 'LEFT', fk: 'calendarRecurrenceId' },
      plannedActivity: { table: plannedActivity, type: 'LEFT', fk: 'plannedActivityId' },
      workout: { table: workout, type: 'LEFT', fk: 'workoutId' },
    },
  })
  readonly planCategories = this.dataSet(planCategory)
  /**
   * Two relations lead to the workout table through different columns, so an activity can refer to
   * two workouts at once.
   */
  readonly plannedActivities = this.dataSet(plannedActivity, {
    entityClass: PlannedActivity,
    navigation: {
      originalWorkout: { table: workout, type: 'LEFT', fk: 'originalWorkoutId' },
      workout: { table: workout, type: 'LEFT', fk: 'workoutId' },
      matchedRide: { table: workoutRecord, type: 'LEFT', fk: 'workoutRecordId' },
      metrics: { table: plannedActivityMetric, pk: 'plannedActivityId' },
      pushes: { table: externalWorkoutSyncRecord, pk: 'plannedActivityId' },
    },
  })
  readonly plannedActivityMetrics = this.dataSet(plannedActivityMetric)
  /**
   * planStyle reads `isMasters` through this relation.
   */
  readonly plans = this.dataSet(plan, {
    entityClass: PlanEntity,
    navigation: { planCategory: { table: planCategory, type: 'INNER', fk: 'categoryId' } },
  })
  /**
   * The sets above use the same tables for their translations; these two give access to the rows
   * themselves.
   */
  readonly annotationTypeTranslations = this.translationSet(annotationTypeTranslation)
  readonly annotationColorTranslations = this.translationSet(annotationColorTranslation)
}

/** Access to the database that comes with the application. It contains rows that are the same for all members, such as workouts. */
export class EmbeddedAppDbContext extends AppDbContext {}
