import type { Duration } from 'luxon'
import { modelOf } from '../db/model'
import { type CalendarRecurrence as CalendarRecurrenceRow, calendarRecurrence } from '../db/tables/planning'
import { WindowStore } from '../domain/window-store'
import { RecurType, WeekDays } from '../enums/calendar'
import type { MetricValues } from './activity-metrics'
import type { AppDbContext } from './context'
import type { ExternalWorkoutSyncRecord } from './external-sync-records'
import type { PlannedActivity } from './planned-activity'

/** A series: it repeats a planned activity on the member's calendar. */
export class CalendarRecurrence extends modelOf(calendarRecurrence) {
  declare readonly pushes?: readonly ExternalWorkoutSyncRecord[]

  /** One that isn't saved, with these values in place of its own. */
  clone(changes: Partial<CalendarRecurrenceRow> = {}): CalendarRecurrence {
    return new CalendarRecurrence({ ...this.edited, ...changes }, this.dbSet)
  }

  get isCustom(): boolean {
    return (this.recurType & RecurType.Custom) !== 0
  }

  /** From Monday on. */
  get weekDaysArray(): WeekDays[] {
    return weekDays.filter((day) => this.weekDays & day)
  }

  get isValid(): boolean {
    return this.endDate === null || this.startDate <= this.endDate
  }

  /** When it begins on each of its days, since midnight. Templates from elsewhere have it under another name. */
  get timeOfDay(): Duration | null {
    return this.dataTemplate.TimeOfDay ?? this.dataTemplate.TimeOfDate ?? null
  }

  /** What each of its days has of strength training. */
  get metrics(): MetricValues | null {
    return this.dataTemplate.Metrics ?? null
  }

  /** Its days, as planned activities that aren't stored. */
  get plannedActivities(): readonly PlannedActivity[] {
    return []
  }
}

const weekDays = Object.values(WeekDays).filter((day): day is WeekDays => typeof day === 'number' && day !== WeekDays.None)

/** The member's series, for the screens of the main window. */
export class CalendarRecurrenceStore extends WindowStore<CalendarRecurrenceRow, CalendarRecurrence> {
  constructor(db: Pick<AppDbContext, 'calendarRecurrences'>) {
    super(db.calendarRecurrences)
  }

  /** The days of all series. */
  get plannedActivities(): readonly PlannedActivity[] {
    return this.entityList.flatMap((series) => series.plannedActivities)
  }

  /** Writes what was edited, and a new series or a record as a whole. */
  async save(...series: (CalendarRecurrence | CalendarRecurrenceRow)[]): Promise<void> {
    await this.set.saveBatch(series)
  }

  async remove(id: string): Promise<void> {
    await this.set.deleteById(id)
  }
}
