import { DateTime, Duration } from 'luxon'
import { modelOf } from '../db/model'
import { type CalendarRecurrenceRow, calendarRecurrence, type PlannedActivityRow, plannedActivity } from '../db/tables/planning'
import { parseDuration } from '../domain/helpers/dates'
import { WindowStore } from '../domain/window-store'
import { ActivityType, StressEstimateType } from '../enums/activity'
import { RacePriority, RecurType } from '../enums/calendar'
import { OpenType, PlannedActivityStatus } from '../enums/planning'
import type { MetricValues } from './activity-metrics'
import type { AppDbContext } from './context'
import type { ExternalWorkoutSyncRecord } from './external-sync-records'
import { occurrenceId, occurrencesOf } from './occurrences'
import type { PlannedActivity } from './planned-activity'

/** A series: a planned activity that is repeated, for example every Tuesday. */
export class CalendarRecurrence extends modelOf(calendarRecurrence) {
  declare readonly pushes?: readonly ExternalWorkoutSyncRecord[]

  /** Returns a copy of the series with `changes`. The copy isn't saved. */
  clone(changes: Partial<CalendarRecurrenceRow> = {}): CalendarRecurrence {
    return new CalendarRecurrence({ ...this.edited, ...changes }, this.dbSet)
  }

  get isCustom(): boolean {
    return (this.recurType & RecurType.Custom) !== 0
  }

  // The fields `dataTemplate` and `excludedIndices` may be missing in series that come from the web service.

  get dataTemplate(): CalendarRecurrenceRow['dataTemplate'] {
    return (this.read('dataTemplate') as CalendarRecurrenceRow['dataTemplate'] | null) ?? {}
  }

  get excludedIndices(): number[] {
    return (this.read('excludedIndices') as number[] | null) ?? []
  }

  /** Time of day at which the repeated activity begins, as a duration since midnight. Some series store it as `TimeOfDate`. */
  get timeOfDay(): Duration | null {
    return durationIn(this.dataTemplate.TimeOfDay ?? this.dataTemplate.TimeOfDate)
  }

  /** Numbers of strength training sets that are planned on each day of the series. */
  get metrics(): MetricValues | null {
    return this.dataTemplate.Metrics ?? null
  }

  /**
   * The days of the series, each as a planned activity that isn't stored. They are computed again when the series changes, but each keeps
   * its id.
   */
  get plannedActivities(): readonly PlannedActivity[] {
    const set = this.context?.set(plannedActivity) as AppDbContext['plannedActivities'] | undefined
    const today = this.context?.memberService.todaysDate
    if (!set || !today) return []
    const repeated = set.newObject(this.#repeated)
    const days = occurrencesOf(this, this.startDate.toJSDate(), lastDay, today.toJSDate())
    return days.map(({ index, date }) =>
      repeated.clone({
        id: occurrenceId(this.id, index),
        date: DateTime.fromJSDate(date, { zone: 'utc' }),
        calendarRecurrence: this,
        recurrenceIndex: index,
      }),
    )
  }

  /** The planned activity that the series repeats. Series store it in the web service's format, except for its duration. */
  get #repeated(): PlannedActivityRow {
    const template = this.dataTemplate
    return {
      id: '',
      actualDistance: template.ActualDistance ?? null,
      actualDuration: durationIn(template.ActualDuration),
      actualNotes: template.ActualNotes ?? null,
      actualStressEstimateType: template.ActualStressEstimateType ?? null,
      actualStressEstimateValue: template.ActualStressEstimateValue ?? null,
      created: template.Created ?? this.created,
      creatorId: template.CreatorId ?? this.creatorId,
      date: this.startDate,
      distance: template.Distance ?? null,
      duration: durationIn(template.Duration) ?? Duration.fromMillis(0),
      groupWorkoutRoomId: template.groupWorkoutRoomId ?? null,
      isManualComplete: false,
      memberId: this.memberId,
      name: template.Name ?? '',
      notes: template.Notes ?? null,
      openType: template.OpenType ?? OpenType.None,
      plannedActivityGroupId: template.PlannedActivityGroupId ?? null,
      racePriority: template.RacePriority ?? RacePriority.None,
      stressEstimateType: template.StressEstimateType ?? StressEstimateType.None,
      stressEstimateValue: template.StressEstimateValue ?? 0,
      timeOfDay: this.timeOfDay,
      type: template.Type ?? ActivityType.Cycling,
      updated: template.Updated ?? this.updated,
      // 0 stands for no workout.
      workoutId: template.WorkoutId || null,
      workoutRecordId: null,
      originalWorkoutId: template.OriginalWorkoutId || null,
      discipline: null,
      customPlanId: null,
      originalDayOfWeek: null,
      isRecoveryWeek: false,
      recommendationReason: null,
      adaptationReason: null,
      status: PlannedActivityStatus.Revealed,
    }
  }
}

/**
 * Reads a duration of a series. It's a number of seconds or a text if it comes from the web service, and can be a `Duration` object if it comes
 * from the database.
 */
function durationIn(value: Duration | string | number | null | undefined): Duration | null {
  if (typeof value === 'number') return Duration.fromMillis(value * 1000)
  return typeof value === 'string' ? parseDuration(value) : (value ?? null)
}

/** A date that is later than the end of any series. With it, all days of a series are computed. */
const lastDay = new Date('2200-01-02')

/** The member's series of planned activities, for the screens of the main window. */
export class CalendarRecurrenceStore extends WindowStore<CalendarRecurrenceRow, CalendarRecurrence> {
  constructor(db: Pick<AppDbContext, 'calendarRecurrences'>) {
    super(db.calendarRecurrences)
  }

  /** The days of all series, each as a planned activity. */
  get plannedActivities(): readonly PlannedActivity[] {
    return this.entityList.flatMap((series) => series.plannedActivities)
  }

  /**
   * Saves series. If a stored `CalendarRecurrence` was edited, only the edited fields are written. New series and plain rows are written
   * completely.
   */
  async save(...series: (CalendarRecurrence | CalendarRecurrenceRow)[]): Promise<void> {
    await this.set.saveBatch(series)
  }

  async remove(id: string): Promise<void> {
    await this.set.deleteById(id)
  }
}
