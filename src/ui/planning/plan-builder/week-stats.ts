import { type DateTime, Duration } from 'luxon'
import { computed, makeObservable, observableRef, runInAction } from 'mobx'
import { swimDuration } from '../../../domain/helpers/stress'
import { ActivityType, StressEstimateType } from '../../../enums/activity'
import type { DayOfWeek } from '../../../enums/calendar'
import type { OpenType, PlanItemType } from '../../../enums/planning'
import { TrainingPhase } from '../../../enums/planning'
import { translate } from '../../../members/locale/catalog'
import type { PlannedEvent } from '../../../planning/web-records'
import { plannedTss } from '../intensity-input'
import { phaseMessages } from './messages'

/** The sports that the figures of a week tell apart. */
export const statsDisciplines = ['bicycle', 'run', 'swim', 'other'] as const
export type StatsDiscipline = (typeof statsDisciplines)[number]

export const weekdays = ['monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday', 'sunday'] as const

export interface TemplateWorkout {
  id: number
  name: string
  description: string
  activityType: ActivityType
  duration: Duration
  tss: number
  intensityFactor: number
  /** From 1 to 10. */
  intensityRating: number | null
  normalizedPower: number | null
  kJ: number | null
  /** In metres. */
  distance: number | null
  progression: unknown
  isOutside: boolean
}

/** What a plan has on a day. */
export interface PlanTemplateItem {
  type: PlanItemType
  timeOfDay: Duration | null
  openType: OpenType
  /** The day for which the plan itself has it. */
  planSettingDayOfWeek: DayOfWeek | undefined
  workout: TemplateWorkout
}

export type PlanTemplateWeek = { id: number; name: string; tips: string; description: string } & Record<
  (typeof weekdays)[number],
  readonly PlanTemplateItem[]
>

/** The week's place in its phase. */
export class WeekTemplate {
  constructor(
    readonly phase: TrainingPhase,
    /** From 0. */
    readonly weekNumber: number,
  ) {}

  get name(): string {
    return translate(phaseMessages.week, { number: this.weekNumber + 1, phase: TrainingPhase[this.phase] })
  }
}

/** A race, as far as its week's figures depend on it. */
export type WeekEvent = Pick<PlannedEvent, 'type' | 'duration' | 'distance' | 'stressEstimateType' | 'stressEstimateValue'> & {
  date: DateTime | null
  tss?: number | null
}

/** A week of a plan that isn't on the calendar yet, or is about to change there. Days are midnights in UTC. */
export class WeekStats<Event extends WeekEvent = WeekEvent> {
  /** The member's races of that week. */
  events: readonly Event[] = []

  constructor(
    readonly planId: number,
    readonly week: PlanTemplateWeek,
    readonly template: WeekTemplate,
    readonly planName: string,
    /** Its Monday. */
    readonly weekOf: DateTime,
    /** In the plan, from 1. */
    readonly weekNumber: number,
    readonly isRecoveryWeek: boolean,
    readonly isMasters: boolean,
    readonly isPolarized: boolean,
  ) {
    makeObservable(this, { events: observableRef, days: computed, weekStats: computed })
  }

  setEvents(events: readonly Event[]) {
    runInAction(() => (this.events = events))
  }

  get endOfWeek(): DateTime {
    return this.weekOf.plus({ days: 6 })
  }

  /** From Monday on. */
  get days(): readonly { items: readonly PlanTemplateItem[]; date: DateTime; events: readonly Event[] }[] {
    return weekdays.map((weekday, index) => {
      const date = this.weekOf.plus({ days: index })
      return { items: this.week[weekday], date, events: this.events.filter((event) => event.date && +event.date === +date) }
    })
  }

  /** How long the member trains. Swims count by their distance, which is what swimmers plan by. */
  get hours(): Duration {
    const seconds = this.days.flatMap(({ items, events }) => [
      ...items.map(({ workout }) => secondsOf(workout, workout.activityType === ActivityType.Swimming)),
      ...events.map((event) => secondsOf(event, event.type === ActivityType.Swimming && !!event.distance)),
    ])
    return Duration.fromObject({ seconds: sum(seconds) }).shiftTo('hours', 'minutes', 'seconds')
  }

  /** What is planned for each sport. Durations are in seconds. */
  get weekStats(): Readonly<Record<StatsDiscipline, { tss: number; duration: number }>> {
    const efforts = this.days.flatMap(({ items, events }) => [
      ...items.map(({ workout }) => ({ type: workout.activityType, tss: workoutTss(workout), duration: plannedSeconds(workout) })),
      ...events.map((event) => ({ type: event.type, tss: eventTss(event), duration: plannedSeconds(event) })),
    ])
    const stats = statsDisciplines.map((discipline) => {
      const own = efforts.filter(({ type }) => (disciplines[type] ?? 'bicycle') === discipline)
      return [discipline, { tss: sum(own.map(({ tss }) => tss)), duration: sum(own.map(({ duration }) => duration)) }]
    })
    return Object.fromEntries(stats)
  }

  get tss(): number {
    return this.planWorkoutTss + this.eventTss
  }

  get planWorkoutTss(): number {
    return sum(this.days.flatMap(({ items }) => items.map(({ workout }) => workoutTss(workout))))
  }

  get eventTss(): number {
    return sum(this.days.flatMap(({ events }) => events.map(eventTss)))
  }
}

/** Whatever else there is counts as cycling. */
const disciplines: Partial<Record<ActivityType, StatsDiscipline>> = {
  [ActivityType.Running]: 'run',
  [ActivityType.Swimming]: 'swim',
  [ActivityType.Other]: 'other',
}

type Timed = Pick<WeekEvent, 'duration' | 'distance'>

const secondsOf = ({ duration, distance }: Timed, byDistance: boolean) =>
  (byDistance ? swimDuration(distance ?? 0) : duration)?.as('seconds') ?? 0

/** Swims without a duration have that of their distance. */
function plannedSeconds(effort: Timed & ({ type: ActivityType } | { activityType: ActivityType })) {
  const type = 'type' in effort ? effort.type : effort.activityType
  return secondsOf(effort, type === ActivityType.Swimming && !effort.duration?.toMillis())
}

/** Plans tell of runs how they should feel. */
const workoutTss = ({ activityType, intensityRating, duration, tss }: TemplateWorkout) =>
  activityType === ActivityType.Running ? plannedTss(intensityRating ?? 0, duration) : tss

const eventTss = ({ stressEstimateType, stressEstimateValue, duration, tss }: WeekEvent) =>
  stressEstimateType === StressEstimateType.Uir ? plannedTss(stressEstimateValue, duration ?? Duration.fromMillis(0)) : (tss ?? 0)

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0)
