import { MaxLength, ValidateIf } from 'class-validator'
import type { DateTime } from 'luxon'
import { type AnnotationsMap, computed, makeObservable, observable, observableRef, runInAction } from 'mobx'
import type { AnnotationRow } from '../../../db/tables/annotations'
import { CustomPlanDiscipline, RacePriority } from '../../../enums/calendar'
import type { MemberService } from '../../../members/member-service'
import { createAnnotation, type Vacation } from '../../../planning/annotations'
import type { PlanService } from '../../../planning/coaching/current-plans'
import { isTriathlon } from '../../../planning/disciplines'
import type { PlanPhase } from '../../../planning/plans'
import type { CalendarSchedulingService } from '../../../planning/scheduling/calendar-scheduling-service'
import { FormModel } from '../../kit/form-model'
import { fieldRule, HasText } from '../../kit/form-rule'
import { EndsAfterStart, EndsApartFromPlans, IsDay, IsFrom, IsUpTo, isTooNearToAnother, StartsApartFromPlans } from '../plan-rules'
import type { PlanEventModel } from '../races/plan-event'
import type { RaceSurroundings } from '../races/race-model'
import type { StageEventModel } from '../races/stage-event'
import { builderFaults as faults } from './messages'

export enum PlanBuilderError {
  None = 0,
  StartDate = 1,
  NoAEvents = 2,
  AEventInStartWeek = 3,
  FormError = 4,
  ServerError = 5,
}

export interface PlanGoalServices {
  members: Pick<MemberService, 'loggedInMember' | 'memberId' | 'current' | 'todaysDate'>
  plans: Pick<PlanService, 'memberPlans'>
  scheduling: Pick<CalendarSchedulingService, 'addOrUpdateAnnotation' | 'deleteAnnotation' | 'planDeleted'>
}

/** Without races a plan has a last day of its own. */
const endsByDate = ({ rawEndDate, planEvents, stageRaces, noGoalEvents, allEvents }: PlanGoals) =>
  !!rawEndDate && !planEvents.length && !stageRaces.size && (noGoalEvents || !allEvents.length)

const EndsWeeksAfterStart = (name: string, isTooFar: (end: DateTime, start: DateTime) => boolean, message: string) =>
  fieldRule<PlanGoals>(name, (end: DateTime | null, { startDate }) =>
    end?.isValid && startDate && isTooFar(end.startOf('week'), startDate.startOf('week')) ? message : null,
  )

const HasGoal = () =>
  fieldRule('hasAnAEvent', (events: readonly PlanEventModel[]) =>
    events.length && !byPriority(events, RacePriority.A).length ? faults.goalNeeded : null,
  )

/** What a plan is to be for: its name, its days, the member's races and time off. All days are midnights in UTC. */
export abstract class PlanGoals<Services extends PlanGoalServices = PlanGoalServices> extends FormModel {
  /** For the form of a race: it isn't shown over the calendar. */
  readonly isCalendarView = false
  readonly isCalendarUpdate = false

  @HasText(faults.nameNeeded)
  @MaxLength(100, { message: faults.nameTooLong })
  planName = ''

  @IsDay(faults.startNeeded)
  @IsUpTo(({ today }: PlanGoals) => today.plus({ years: 2 }), faults.startTooLate)
  @IsFrom(({ today }: PlanGoals) => today.plus({ weeks: 1 }).minus({ years: 2 }), faults.startTooEarly)
  @StartsApartFromPlans()
  startDate: DateTime | null = null

  /** As it was typed. */
  rawEndDate: string | null = null
  @ValidateIf(endsByDate)
  @IsDay(faults.endNeeded)
  @IsFrom(({ today }: PlanGoals) => today.plus({ weeks: 1 }), faults.endTooEarly)
  @EndsWeeksAfterStart('planTwoYearSpanRule', (end, start) => end > start.plus({ years: 2 }).startOf('week'), faults.planTooLong)
  @EndsAfterStart(faults.endBeforeStart)
  @EndsWeeksAfterStart('planStartWeekGapRule', (end, start) => end < start.plus({ weeks: 1 }), faults.endInStartWeek)
  @EndsApartFromPlans()
  endDate: DateTime | null = null

  noGoalEvents = false
  useOpeners = true
  /** That of the plan, unless a race tells it. */
  discipline = CustomPlanDiscipline.UNSPECIFIED_EVENT_TYPE
  goalDiscipline: CustomPlanDiscipline | null = null
  /** Of the plan that is edited. */
  customPlanId: string | null = null

  // Lists and maps are replaced when they change.
  planEvents: readonly PlanEventModel[] = []
  stageRaces: ReadonlyMap<string, StageEventModel> = new Map()
  vacations: readonly Vacation[] = []

  // What the calendar has already
  useExistingEvents = false
  existingEvents: readonly PlanEventModel[] = []
  existingStageRaces: ReadonlyMap<string, StageEventModel> = new Map()
  /** From when on they were asked for. */
  existingEventFetchStart: DateTime | null = null
  useExistingVacations = false
  existingVacations: readonly Vacation[] = []

  errorState = PlanBuilderError.None
  inputsValid = false
  /** The preview is older than what it was made from. */
  planNeedsRefetch = false
  readonly #blank: Partial<Record<keyof this, unknown>> = {}

  constructor(protected readonly services: Services) {
    super()
    this.beginWith(goalFields)
    makeObservable(this, { allEvents: computed, aEvents: computed })
  }

  /** Fields that are for every plan at first what they are now. */
  protected beginWith(fields: AnnotationsMap<this, never>) {
    for (const field of Object.keys(fields) as (keyof this)[]) this.#blank[field] = this[field]
    makeObservable(this, fields)
  }

  /** For another plan. */
  protected empty() {
    Object.assign(this, this.#blank)
    this.startDate = this.today
    this.endDate = this.defaultEndDate
    this.rawEndDate = this.defaultEndDate.toISODate()
    this.pristineForm()
  }

  /** Where the member lives. */
  get today(): DateTime {
    return this.services.members.todaysDate!
  }

  get existingPlans(): readonly PlanPhase[] {
    return [...this.services.plans.memberPlans].sort((one, other) => +one.start - +other.start)
  }

  get isEditMode(): boolean {
    return this.customPlanId !== null
  }

  get defaultEndDate(): DateTime {
    return (this.startDate ?? this.today).plus({ weeks: 28 })
  }

  get defaultTriEndDate(): DateTime {
    return (this.startDate ?? this.today).plus({ weeks: 24 })
  }

  /** No race lies in the plan's first week. */
  get minEventStartDate(): DateTime {
    const second = this.startDate?.startOf('week').plus({ weeks: 1 })
    return second && second > this.today ? second : this.today
  }

  // Races

  get #usedRaces() {
    return this.useExistingEvents ? this.existingEvents : []
  }

  /** New ones and those of the calendar. */
  get allStageRaces(): readonly StageEventModel[] {
    return [...this.stageRaces.values(), ...(this.useExistingEvents ? this.existingStageRaces.values() : [])]
  }

  /** With every stage. */
  @HasGoal()
  get allEvents(): readonly PlanEventModel[] {
    return byDate([...this.planEvents, ...this.#usedRaces, ...this.allStageRaces.flatMap(({ events }) => events)])
  }

  /** What the member sees: a stage race is one of them. */
  get viewEvents(): readonly (PlanEventModel | StageEventModel)[] {
    return byDate<PlanEventModel | StageEventModel>([...this.planEvents, ...this.#usedRaces, ...this.allStageRaces])
  }

  get aEvents(): readonly PlanEventModel[] {
    return byPriority(this.allEvents, RacePriority.A)
  }

  get bEvents(): readonly PlanEventModel[] {
    return byPriority(this.allEvents, RacePriority.B)
  }

  get cEvents(): readonly PlanEventModel[] {
    return byPriority(this.allEvents, RacePriority.C)
  }

  get allEventCount(): number {
    return this.planEvents.length + this.#usedRaces.length
  }

  get allStageEventCount(): number {
    return this.allStageRaces.length
  }

  get eventIdToStageRaceIdMapping(): ReadonlyMap<string, string> {
    return new Map(this.allStageRaces.flatMap((race) => race.events.map(({ id }) => [id, race.id])))
  }

  get planDiscipline(): CustomPlanDiscipline {
    return (this.noGoalEvents ? null : this.aEvents[0]?.discipline) ?? this.discipline
  }

  get isTriPlan(): boolean {
    return this.allEvents.some(({ isTri }) => isTri) || isTriathlon(this.discipline)
  }

  /** For the races of this plan. They must keep away from other plans, unless the calendar has them already. */
  surroundingsOf(isTri: boolean, isExisting = false): RaceSurroundings {
    const goals = this
    return {
      isTri,
      members: this.services.members,
      get planStartDate() {
        return goals.startDate ?? goals.today
      },
      get existingPlans() {
        return isExisting ? [] : goals.existingPlans.filter(({ id }) => id !== goals.customPlanId)
      },
    }
  }

  /** Takes the place of one with its id, also of a stage race that has become a single one. */
  addEvent(event: PlanEventModel) {
    this.#changeRaces(() => {
      const list = event.existingEvent ? 'existingEvents' : 'planEvents'
      this[list] = byDate([...this[list].filter(({ id }) => id !== event.id), event])
      this.stageRaces = without(this.stageRaces, event.id)
    })
  }

  removeEvent(id: string, isExisting: boolean) {
    const list = isExisting ? 'existingEvents' : 'planEvents'
    const others = this[list].filter((event) => event.id !== id)
    if (others.length < this[list].length) this.#changeRaces(() => (this[list] = others))
  }

  addStageRace(race: StageEventModel) {
    race.sortEventsByDate()
    this.#changeRaces(() => {
      const list = this.existingStageRaces.has(race.id) ? 'existingStageRaces' : 'stageRaces'
      this[list] = new Map([...this[list], [race.id, race]])
      this.planEvents = this.planEvents.filter(({ id }) => id !== race.id)
    })
  }

  removeStageRace(id: string) {
    this.#changeRaces(() => {
      this.stageRaces = without(this.stageRaces, id)
      this.existingStageRaces = without(this.existingStageRaces, id)
    })
  }

  setExistingEvents(events: readonly PlanEventModel[], stageRaces: readonly StageEventModel[]) {
    runInAction(() => {
      this.existingEvents = byDate(events)
      this.existingStageRaces = new Map([...this.existingStageRaces, ...stageRaces.map((race) => [race.id, race] as const)])
    })
  }

  setUseExistingEvents(isUsed: boolean) {
    this.#changeRaces(() => {
      this.useExistingEvents = isUsed
      if (!isUsed) Object.assign(this, { existingEvents: [], existingStageRaces: new Map(), existingEventFetchStart: null })
    })
  }

  /** Those of the calendar may lie too near to each other, or to new ones. */
  validateExistingEvents() {
    const check = (event: PlanEventModel): boolean => {
      event.validateFormSync()
      const isTooNear = isTooNearToAnother(event, this.aEvents)
      if (isTooNear) event.addError(tooNear)
      return isTooNear
    }
    runInAction(() => {
      for (const event of this.existingEvents) check(event)
      for (const race of this.existingStageRaces.values()) {
        race.validateFormSync()
        if (race.events.map(check).includes(true)) race.addError(tooNear)
      }
    })
  }

  #changeRaces(change: () => void) {
    runInAction(() => {
      change()
      this.planNeedsRefetch = true
      this.validateExistingEvents()
      this.validateInputs()
    })
  }

  // Time off

  /** By their first days. */
  get allVacations(): readonly Vacation[] {
    // What was added here is on the calendar, too.
    const existing = this.existingVacations.filter(({ id }) => !this.vacations.some((own) => own.id === id))
    return [...this.vacations, ...(this.useExistingVacations ? existing : [])].sort((one, other) => +one.startDate - +other.startDate)
  }

  /** Answers whether the calendar has it now, and with it the plan. */
  async addVacation(vacation: Vacation): Promise<boolean> {
    const isStored = await this.#store(vacation)
    if (isStored) this.#changeTimeOff({ vacations: [...this.vacations, vacation] })
    return isStored
  }

  async editVacation(vacation: Vacation): Promise<boolean> {
    const isStored = await this.#store(vacation)
    const list = vacation.isExisting ? 'existingVacations' : 'vacations'
    if (isStored) this.#changeTimeOff({ [list]: this[list].map((other) => (other.id === vacation.id ? vacation : other)) })
    return isStored
  }

  async removeVacation(id: string, isExisting = false): Promise<boolean> {
    const isDeleted = await this.services.scheduling.deleteAnnotation(id)
    if (isDeleted) this.#leaveOut(id, isExisting ? 'existingVacations' : 'vacations')
    return isDeleted
  }

  /** The plan takes no notice of it. On the calendar it stays. */
  removeExistingVacation(id: string) {
    this.#leaveOut(id, 'existingVacations')
  }

  setExistingVacations(vacations: readonly Vacation[]) {
    runInAction(() => (this.existingVacations = vacations))
  }

  setUseExistingVacations(isUsed: boolean) {
    this.#changeTimeOff({ useExistingVacations: isUsed, ...(!isUsed && { existingVacations: [] }) })
  }

  vacationToAnnotation({ id, title, typeId, colorId, startDate: date, endDate, description }: Vacation): AnnotationRow {
    const duration = (endDate ?? date).diff(date, 'days').plus({ days: 1 })
    return createAnnotation({
      id,
      title,
      typeId,
      colorId,
      date,
      duration,
      text: description || null,
      memberId: this.services.members.loggedInMember.id,
    })
  }

  #store(vacation: Vacation) {
    return this.services.scheduling.addOrUpdateAnnotation(this.vacationToAnnotation(vacation), false, false)
  }

  #leaveOut(id: string, list: 'existingVacations' | 'vacations') {
    this.#changeTimeOff({ [list]: this[list].filter((vacation) => vacation.id !== id) })
  }

  #changeTimeOff(changes: Partial<PlanGoals>) {
    runInAction(() => Object.assign(this, changes, { planNeedsRefetch: true }))
  }

  // The form

  setModelProp =
    <Field extends keyof this & string>(field: Field) =>
    (value: this[Field]): void =>
      runInAction(() => {
        this[field] = value
        this.planNeedsRefetch = true
        this.validateInputs()
      })

  /** A last day that nobody has chosen follows: plans for triathlons are shorter. */
  setDiscipline(discipline: CustomPlanDiscipline) {
    this.setModelProp('discipline')(discipline)
    const [wasDefault, isDefault] = isTriathlon(discipline)
      ? [this.defaultEndDate, this.defaultTriEndDate]
      : [this.defaultTriEndDate, this.defaultEndDate]
    if (this.endDate && +this.endDate === +wasDefault) this.setModelProp('endDate')(isDefault)
  }

  setErrorState(state: PlanBuilderError) {
    runInAction(() => (this.errorState = state))
  }

  validateInputs() {
    const goal = this.noGoalEvents ? null : this.aEvents[0]?.date
    const isTooEarly = goal && this.startDate && goal.startOf('week') <= this.startDate.startOf('week')
    if (isTooEarly) console.warn('Cannot have an A event in the start week')
    runInAction(() => {
      this.inputsValid = !isTooEarly && this.validateFormSync()
      const fault = isTooEarly ? PlanBuilderError.AEventInStartWeek : PlanBuilderError.FormError
      this.errorState = this.inputsValid ? PlanBuilderError.None : fault
    })
  }
}

const goalFields = {
  planName: observable,
  startDate: observableRef,
  rawEndDate: observable,
  endDate: observableRef,
  noGoalEvents: observable,
  useOpeners: observable,
  discipline: observable,
  goalDiscipline: observable,
  customPlanId: observable,
  errorState: observable,
  inputsValid: observable,
  planNeedsRefetch: observable,
  planEvents: observableRef,
  stageRaces: observableRef,
  vacations: observableRef,
  useExistingEvents: observable,
  existingEvents: observableRef,
  existingStageRaces: observableRef,
  existingEventFetchStart: observableRef,
  useExistingVacations: observable,
  existingVacations: observableRef,
}

const tooNear = { property: 'date', constraints: { date: faults.racesTooNear } }

const startOf = (race: PlanEventModel | StageEventModel) => +(('startDate' in race ? race.startDate : race.date) ?? 0)
const byDate = <Race extends PlanEventModel | StageEventModel>(races: readonly Race[]): Race[] =>
  [...races].sort((one, other) => startOf(one) - startOf(other))
const byPriority = (races: readonly PlanEventModel[], priority: RacePriority) => races.filter((race) => race.racePriority === priority)

export const without = <Key, Value>(map: ReadonlyMap<Key, Value>, key: Key) => new Map([...map].filter(([other]) => other !== key))
