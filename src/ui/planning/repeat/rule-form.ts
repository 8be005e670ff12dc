import { ValidateIf } from 'class-validator'
import type { DateTime } from 'luxon'
import { computed, makeObservable, observable, observableRef } from 'mobx'
import { RecurType, WeekDays } from '../../../enums/calendar'
import type { CalendarRecurrence } from '../../../planning/calendar-recurrence'
import { weekDayOf } from '../../../planning/occurrences'
import { FormModel } from '../../kit/form-model'
import { IsLastDay } from '../form-rules'
import type { repeatEnds, repeatUnits } from '../messages'

export type RepeatUnit = keyof typeof repeatUnits
export type RepeatEnd = keyof typeof repeatEnds

/** Data of the form in which the member edits how an activity repeats: how often, on which days and until when. */
export class CustomRecurrenceModel extends FormModel {
  readonly isCustom: boolean
  recurEvery: number
  recurType: RepeatUnit
  weekDays: WeekDays
  endCriteria: RepeatEnd
  occurrences: number

  @ValidateIf(({ endCriteria }: CustomRecurrenceModel) => endCriteria === 'onDate')
  @IsLastDay()
  endDate: DateTime | null

  constructor(
    private readonly recurrence: CalendarRecurrence,
    readonly today: DateTime,
  ) {
    super()
    const { isCustom, recurEvery, recurType, weekDays, endDate, occurrences } = recurrence
    this.isCustom = isCustom
    this.recurEvery = recurEvery
    // `Custom` without a unit, such as weeks, means that the member is only starting to set this up. The activity then repeats daily by
    // default.
    this.recurType = (recurType & ~RecurType.Custom || RecurType.Daily) as RepeatUnit
    this.weekDays = weekDays
    this.endDate = endDate
    this.occurrences = occurrences || 1
    this.endCriteria = occurrences ? 'afterOccurrences' : endDate ? 'onDate' : 'never'
    makeObservable(this, {
      recurEvery: observable,
      recurType: observable,
      weekDays: observable,
      endCriteria: observable,
      endDate: observableRef,
      occurrences: observable,
      showsWeekDays: computed,
    })
  }

  get startDate(): DateTime {
    return this.recurrence.startDate
  }

  get showsWeekDays(): boolean {
    return this.isCustom && this.recurType === RecurType.Weekly
  }

  changeUnit(unit: RepeatUnit) {
    this.updateModel('weekDays', unit === RecurType.Weekly ? weekDayOf(this.startDate) : WeekDays.None)
    this.updateModel('recurType', unit)
  }

  toggleDay(day: WeekDays) {
    this.updateModel('weekDays', this.weekDays ^ day)
  }

  changeEnd(end: RepeatEnd) {
    if (end === 'afterOccurrences') this.updateModel('occurrences', 1)
    this.updateModel('endCriteria', end)
  }

  /**
   * Returns how the activity repeats, as edited, without saving it. Numbers below 1 are corrected, because Enter may confirm a number that
   * is still being typed.
   */
  generateRecurrence(): CalendarRecurrence {
    const { endCriteria, recurType, isCustom } = this
    return this.recurrence.clone({
      recurEvery: atLeastOne(this.recurEvery),
      recurType: isCustom ? recurType | RecurType.Custom : recurType,
      weekDays: recurType === RecurType.Weekly ? this.weekDays || weekDayOf(this.startDate) : WeekDays.None,
      endDate: endCriteria === 'onDate' ? this.endDate : null,
      occurrences: endCriteria === 'afterOccurrences' ? atLeastOne(this.occurrences) : null,
    })
  }
}

export const atLeastOne = (typed: number) => Math.max(1, Math.floor(typed) || 1)
