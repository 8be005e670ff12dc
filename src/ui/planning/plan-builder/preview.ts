import type { DateTime } from 'luxon'
import { computed, makeObservable, observableRef, runInAction } from 'mobx'
import { AnnotationColorId, AnnotationType } from '../../../enums/calendar'
import { TrainingPhase } from '../../../enums/planning'
import { translate } from '../../../members/locale/catalog'
import type { PlanEventModel } from '../races/plan-event'
import { AnnotationGrid } from './annotation-grid'
import { phaseMessages as names } from './messages'
import type { PlanBuilderViewModel } from './model'
import { buildPlanDays, type PlanDayModel } from './plan-days'
import { type WeekStats, weekdays } from './week-stats'

// No screen uses this code for building training plans yet: members build their plans on hosted web pages.

export type PlanWeek = WeekStats<PlanEventModel>

/**
 * Each block of a training plan (some consecutive weeks) has a plan of its own, and the member can choose another one. The keys are the ids
 * of the blocks' current plans; the values list the plans to choose from. Only the web service knows all of their fields.
 */
export type PlanOptions = Readonly<Record<string, readonly Readonly<Record<string, any>>[]>>

/** A block of a training plan on the calendar: some consecutive weeks. */
export interface PlanBlock {
  id: number
  customPlanId: string
  volume: number
  planId: number
  planName: string
  start: DateTime
  end: DateTime
}

/** Counts the weeks, workouts and races of a training plan. */
export const planCounts = (weeks: readonly PlanWeek[], events: number | readonly unknown[]) => ({
  weeks: weeks.length,
  workouts: weeks.reduce((sum, { week }) => sum + weekdays.reduce((ofWeek, weekday) => ofWeek + week[weekday].length, 0), 0),
  events: typeof events === 'number' ? events : events.length,
})

/** Preview of the training plan that the web service would build from what the member has entered. */
export class PlanOverviewModel {
  constructor(
    /** Weeks of the training plan, sorted by date. */
    readonly planWeeks: readonly PlanWeek[],
    private readonly vm: PlanBuilderViewModel,
    readonly planOptions: PlanOptions = {},
    readonly planDescription = '',
    public planDays: readonly PlanDayModel[] | null = null,
    readonly planPhases: readonly PlanBlock[] | null = null,
  ) {
    for (const week of planWeeks) {
      week.setEvents(vm.allEvents.filter(({ date }) => date && week.weekOf <= date && date <= week.endOfWeek))
    }
    this.planDays ??= this.#newDays()
    makeObservable(this, { planDays: observableRef, planBlocks: computed })
  }

  get counts() {
    return planCounts(this.planWeeks, this.eventsCount)
  }

  /** Number of races in the training plan. A stage race counts once. */
  get eventsCount(): number {
    return this.vm.allEventCount + this.vm.allStageEventCount
  }

  get events() {
    return this.vm.allEvents
  }

  get aEvents() {
    return this.vm.aEvents
  }

  get bEvents() {
    return this.vm.bEvents
  }

  get cEvents() {
    return this.vm.cEvents
  }

  get startDate(): DateTime | null {
    return this.vm.isoStartDate
  }

  get endDate(): DateTime | null {
    return this.vm.isoEndDate
  }

  get firstWorkoutDate(): DateTime | undefined {
    const first = weekdays.findIndex((weekday) => this.planWeeks[0]?.week[weekday].length)
    return this.startDate?.startOf('week').plus({ days: Math.max(0, first) })
  }

  /** End of the training plan, including the week of rest after the last race of priority A. */
  get endOfPlanDate(): DateTime | undefined {
    const goal = this.aEvents.at(-1)?.date
    return goal ? goal.plus({ weeks: 1 }) : (this.endDate ?? this.startDate?.plus({ weeks: this.planWeeks.length }))
  }

  /** Blocks of the training plan. If it isn't saved yet, consecutive weeks of the same phase form a block. */
  get planBlocks(): readonly PlanPhaseModel[] {
    const blocks = this.planPhases?.map(({ start, end }) =>
      this.planWeeks.filter(({ weekOf }) => start.startOf('week') <= weekOf && weekOf <= end.startOf('week')),
    )
    return (blocks ?? byPhase(this.planWeeks)).map((weeks) => new PlanPhaseModel(weeks, this.planOptions, this.vm))
  }

  /** Calculates again how hard each weekday of the plan is, after the member has changed a setting on which that depends. */
  refreshIntensityLabels() {
    runInAction(() => (this.planDays = this.#newDays()))
  }

  updatePlanDays(planDays: readonly PlanDayModel[] | null) {
    runInAction(() => {
      this.planDays = planDays
      this.vm.planNeedsRefetch = true
    })
  }

  #newDays() {
    return buildPlanDays(this.planWeeks, null, this.vm.planDayOptions)
  }
}

/** A block of a training plan: consecutive weeks for which the member can choose other settings than for the rest. */
export class PlanPhaseModel {
  /** Monday of the block's first week. */
  readonly start: DateTime
  /** Sunday of the block's last week. */
  readonly end: DateTime
  readonly selectedBlockPlanId: number
  readonly planOptions: PlanOptions[string]
  readonly #first: PlanWeek
  readonly #ownDays: readonly PlanDayModel[]

  constructor(
    readonly weeks: readonly PlanWeek[],
    planOptions: PlanOptions,
    private readonly vm: PlanBuilderViewModel,
  ) {
    const [first] = weeks
    if (!first) throw new Error('Phase cannot have 0 weeks')
    this.#first = first
    this.start = first.weekOf
    this.end = weeks.at(-1)!.endOfWeek
    this.selectedBlockPlanId = first.planId
    this.planOptions = planOptions[first.planId] ?? []
    this.#ownDays = buildPlanDays(weeks, null, vm.planDayOptions)
  }

  get length(): number {
    return this.weeks.length
  }

  get volume(): number | null {
    return this.vm.volumeChanges.get(this.start.toSeconds())?.change ?? this.vm.selectedPlanVolumeOption
  }

  /** True if the member has chosen training days for this block of the plan alone. */
  get useCustomTrainingDays(): boolean {
    return this.vm.blockCustomTrainingDays.has(this.start.toSeconds())
  }

  get planDays(): readonly PlanDayModel[] {
    return this.vm.blockCustomTrainingDays.get(this.start.toSeconds())?.change ?? this.#ownDays
  }

  updatePlanDays(planDays: readonly PlanDayModel[]) {
    this.vm.addOrUpdateBlockDays(this.start, planDays)
  }

  get phase(): TrainingPhase {
    return this.#first.template.phase
  }

  /** True if the block consists of a single week for recovery. Longer blocks may end with such a week. */
  get isRecoveryWeek(): boolean {
    return this.#first.isRecoveryWeek && this.weeks.length === 1
  }

  get name(): string {
    return this.isRecoveryWeek ? translate(names.recovery) : this.#first.planName
  }

  /** Name of the block with a number among those of the same kind, for example "Base Phase 2". */
  get phaseName(): string {
    const blocks = this.vm.planOverviewModel?.planBlocks ?? []
    const place = blocks.filter((block) => block.#kind === this.#kind && block.start <= this.start).length
    return place ? `${translate(names[this.#kind])} ${place}` : ''
  }

  get #kind() {
    return this.isRecoveryWeek ? 'recovery' : kinds[this.phase]
  }

  get counts() {
    return planCounts(this.weeks, this.events)
  }

  get events(): readonly PlanEventModel[] {
    return this.weeks.flatMap(({ events }) => events)
  }

  /** Weeks of the block, each with the stage races and the time off that fall into it. */
  get weekWithAnnotations() {
    const races = this.vm.allStageRaces.map(({ name: title, startDate, endDate }) => ({
      startDate,
      endDate,
      title,
      typeId: AnnotationType.StageRace,
      colorId: AnnotationColorId.StageRace,
    }))
    return this.weeks.map((week) => {
      const touching = [...races, ...this.vm.allVacations].flatMap(({ startDate, endDate, ...shown }) =>
        startDate && startDate <= week.endOfWeek && (endDate ?? startDate) >= week.weekOf ? { startDate, endDate, ...shown } : [],
      )
      return { week, annotationVm: new AnnotationGrid(week.weekOf, touching) }
    })
  }
}

/** Kinds of training phases, by which blocks are numbered. All base phases are of the same kind. */
const kinds = {
  [TrainingPhase.Base1]: 'base',
  [TrainingPhase.Base2]: 'base',
  [TrainingPhase.Base3]: 'base',
  [TrainingPhase.Build]: 'build',
  [TrainingPhase.Specialty]: 'specialty',
} as const

function byPhase(weeks: readonly PlanWeek[]): PlanWeek[][] {
  const blocks: PlanWeek[][] = []
  for (const week of weeks) {
    const block = blocks.at(-1)
    if (block?.at(0)?.template.phase === week.template.phase) block.push(week)
    else blocks.push([week])
  }
  return blocks
}
