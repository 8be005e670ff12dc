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

/** Sports for which a week of a training plan has separate figures. */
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
  /** Effort rating from 1 to 10. */
  intensityRating: number | null
  normalizedPower: number | null
  kJ: number | null
  /** Distance in metres. */
  distance: number | null
  progression: unknown
  isOutside: boolean
}

/** What a training plan has on a day, such as a workout. */
export interface PlanTemplateItem {
  type: PlanItemType
  timeOfDay: Duration | null
  openType: OpenType
  /** The weekday on which the training plan originally has this workout. The member may have moved it. */
  planSettingDayOfWeek: DayOfWeek | undefined
  workout: TemplateWorkout
}

export type PlanTemplateWeek = { id: number; name: string; tips: string; description: string } & Record<
  (typeof weekdays)[number],
  readonly PlanTemplateItem[]
>

/** Phase of the training plan to which a week belongs, and the week's number in it. */
export class WeekTemplate {
  constructor(
    readonly phase: TrainingPhase,
    /** Number of the week in its phase of the plan, from 0. */
    readonly weekNumber: number,
  ) {}

  get name(): string {
    return translate(phaseMessages.week, { number: this.weekNumber + 1, phase: TrainingPhase[this.phase] })
  }
}

/** Fields of a race that are needed to calculate the training time and stress of its week. */
export type WeekEvent = Pick<PlannedEvent, 'type' | 'duration' | 'distance' | 'stressEstimateType' | 'stressEstimateValue'> & {
  date: DateTime | null
  tss?: number | null
}

/** A week of a training plan that isn't on the calendar yet, or whose changes aren't saved yet. Days are midnight UTC. */
export class WeekStats<Event extends WeekEvent = WeekEvent> {
  /** The member's races in that week. */
  events: readonly Event[] = []

  constructor(
    readonly planId: number,
    readonly week: PlanTemplateWeek,
    readonly template: WeekTemplate,
    readonly planName: string,
    /** Monday of the week. */
    readonly weekOf: DateTime,
    /** Number of the week in the training plan, from 1. */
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

  /** Days of the week, from Monday on. */
  get days(): readonly { items: readonly PlanTemplateItem[]; date: DateTime; events: readonly Event[] }[] {
    return weekdays.map((weekday, index) => {
      const date = this.weekOf.plus({ days: index })
      return { items: this.week[weekday], date, events: this.events.filter((event) => event.date && +event.date === +date) }
    })
  }

  /** Total training time of the week. The time of a swim is estimated from its distance, because swimmers plan by distance. */
  get hours(): Duration {
    const seconds = this.days.flatMap(({ items, events }) => [
      ...items.map(({ workout }) => secondsOf(workout, workout.activityType === ActivityType.Swimming)),
      ...events.map((event) => secondsOf(event, event.type === ActivityType.Swimming && !!event.distance)),
    ])
    return Duration.fromObject({ seconds: sum(seconds) }).shiftTo('hours', 'minutes', 'seconds')
  }

  /** Training stress score and duration in seconds for each sport, summed up over the week. */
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

/** Returns the sport to whose figures an activity is added. Types that aren't listed count as cycling. */
const disciplines: Partial<Record<ActivityType, StatsDiscipline>> = {
  [ActivityType.Running]: 'run',
  [ActivityType.Swimming]: 'swim',
  [ActivityType.Other]: 'other',
}

type Timed = Pick<WeekEvent, 'duration' | 'distance'>

const secondsOf = ({ duration, distance }: Timed, byDistance: boolean) =>
  (byDistance ? swimDuration(distance ?? 0) : duration)?.as('seconds') ?? 0

/** Returns the planned duration of a workout in seconds. For a swim without a duration, it's estimated from the distance. */
function plannedSeconds(effort: Timed & ({ type: ActivityType } | { activityType: ActivityType })) {
  const type = 'type' in effort ? effort.type : effort.activityType
  return secondsOf(effort, type === ActivityType.Swimming && !effort.duration?.toMillis())
}

/** Returns the training stress score of a workout. For runs, plans have only an effort rating, from which the score is calculated. */
const workoutTss = ({ activityType, intensityRating, duration, tss }: TemplateWorkout) =>
  activityType === ActivityType.Running ? plannedTss(intensityRating ?? 0, duration) : tss

const eventTss = ({ stressEstimateType, stressEstimateValue, duration, tss }: WeekEvent) =>
  stressEstimateType === StressEstimateType.Uir ? plannedTss(stressEstimateValue, duration ?? Duration.fromMillis(0)) : (tss ?? 0)

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0)
