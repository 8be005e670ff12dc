import type { DateTime } from 'luxon'
import { makeObservable, observable, observableRef, runInAction } from 'mobx'
import { ActivityType, StressEstimateType } from '../../../enums/activity'
import { CustomPlanDiscipline, type RacePriority } from '../../../enums/calendar'
import { isTriathlon, triathlonLegs } from '../../../planning/disciplines'
import { type FieldError, FormModel } from '../../kit/form-model'
import { plannedTss } from '../intensity-input'
import { type ExistingPlan, IsFarFromOtherRaces, type SpacedRace } from '../plan-rules'
import { raceRuleMessages } from './messages'
import { PlanEventModel } from './plan-event'
import type { RaceSurroundings, StressEstimate } from './race-model'
import { StageEventModel } from './stage-event'

/** Where the form saves a race: on the calendar, or in the training plan that the member is building. */
export interface RaceOwner {
  /** First day on which a race is allowed. */
  readonly startDate: DateTime | null
  /** All the member's races of priority A, from which a new one must be some weeks away. */
  readonly aEvents: readonly SpacedRace[]
  readonly useOpeners: boolean
  /** True if the form saves only the stage that it shows, and not the whole stage race. */
  readonly isCalendarUpdate: boolean
  readonly isCalendarView: boolean
  /** Saves the race. If that isn't possible, it throws an error whose message is shown to the member. */
  addEvent(event: PlanEventModel): unknown
  addStageRace(race: StageEventModel): unknown
  removeStageRace?(id: string): unknown
}

export type RaceView = 'single' | 'stage'

export interface RaceFormStart {
  viewType?: RaceView
  event: PlanEventModel | StageEventModel
  /** Id of the stage or triathlon leg that the form shows. Without it, the form shows the race as a whole. */
  currentViewEventId?: string
  existingPlans?: readonly ExistingPlan[]
}

const { DISPLAY_ONLY_STAGE_RACE, RollingRoadRace } = CustomPlanDiscipline

/**
 * Data and state of the form for a race. The form shows a single race, a stage race or triathlon as a whole, or one of its stages or legs.
 */
export class EventFormStore extends FormModel {
  /** True while the member is asked whether to discard the race. */
  isDiscardingStageRace = false
  /** Id of the stage that the member wants to discard. They are asked to confirm that. */
  discardStageId = ''
  stageRace: StageEventModel | null = null
  planEvent: PlanEventModel | null = null
  viewType: RaceView = 'single'
  isUpdate = true
  addAnotherStage = true
  /** Id of the stage or triathlon leg that the form shows. Empty for the race as a whole. */
  currentViewEventId = ''
  isSaving = false
  saveError: string | null = null

  constructor(
    readonly vm: RaceOwner,
    private readonly members: RaceSurroundings['members'],
    { viewType = 'single', event, currentViewEventId = '', existingPlans = [] }: RaceFormStart,
  ) {
    super()
    this.existingPlans = existingPlans
    makeObservable(this, {
      isDiscardingStageRace: observable,
      discardStageId: observable,
      stageRace: observableRef,
      planEvent: observableRef,
      viewType: observable,
      isUpdate: observable,
      addAnotherStage: observable,
      currentViewEventId: observable,
      isSaving: observable,
      saveError: observable,
    })
    // The form edits a copy of the race, so that the calendar or the plan changes only when the member saves.
    const copy =
      event instanceof StageEventModel
        ? new StageEventModel(this.#surroundings(event.isTri), event)
        : new PlanEventModel(this.#surroundings(event.isTri), event)
    this.setViewAndEventType(viewType, copy, currentViewEventId)
  }

  readonly existingPlans: readonly ExistingPlan[]

  // The race on screen

  @IsFarFromOtherRaces(raceRuleMessages.tooNear)
  get currentViewEvent(): PlanEventModel | StageEventModel {
    const { planEvent, stageRace, viewType } = this
    const event = viewType === 'single' ? planEvent : (this.#stage ?? stageRace)
    if (!event) throw new Error('Plan or Stage event model not found')
    return event
  }

  get isStageOverview(): boolean {
    return this.viewType === 'stage' && this.stageRace !== null && !this.currentViewEventId
  }

  get isTriRace(): boolean {
    return this.isStageRaceType && this.stageRace!.isTri
  }

  get isStageRaceType(): boolean {
    return this.viewType === 'stage' && this.stageRace !== null
  }

  get triSwim(): PlanEventModel | null {
    return this.#leg(ActivityType.Swimming)
  }

  get triBike(): PlanEventModel | null {
    return this.#leg(ActivityType.Cycling)
  }

  get triRun(): PlanEventModel | null {
    return this.#leg(ActivityType.Running)
  }

  get useOpeners(): boolean {
    return this.vm.useOpeners
  }

  get aRaces(): readonly SpacedRace[] {
    return this.vm.aEvents
  }

  get isCalendarUpdate(): boolean {
    return this.vm.isCalendarUpdate
  }

  get isCalendarView(): boolean {
    return this.vm.isCalendarView
  }

  get date(): DateTime {
    if (!this.vm.startDate) throw new Error('Plan start date was null')
    return this.vm.startDate
  }

  get showStartDateSelector(): boolean {
    return this.viewType === 'single' || this.isTriRace === this.isStageOverview
  }

  // Which buttons are available

  /** True if the race can be saved. When it's edited from the calendar, something must have changed. */
  get canSave(): boolean {
    return !this.isSaving && (!this.isCalendarUpdate || this.currentViewEvent.isDirty)
  }

  get showCancel(): boolean {
    return (this.isStageOverview || this.viewType === 'single') && !this.isCalendarView
  }

  get showBack(): boolean {
    return this.viewType === 'stage' && !this.isStageOverview && !this.isCalendarUpdate
  }

  get showStageRaceFooter(): boolean {
    return this.viewType === 'stage' && !this.isCalendarUpdate
  }

  get showNext(): boolean {
    if (this.isCalendarUpdate) return false
    if (this.viewType === 'single' || this.isStageOverview) return true
    const { canGoToNextEvent, maxStages } = this.stageRace!
    return this.addAnotherStage && (this.currentPosition < maxStages - 1 || canGoToNextEvent)
  }

  get disableMoveForwardButton(): boolean {
    return !this.showNext || (this.atEndOfSavedEvents && this.disableAddStage)
  }

  get disableAddStage(): boolean {
    return !this.showNext || !this.allEventsValid
  }

  get allEventsValid(): boolean {
    return !this.stageRace?.stages.some(({ formHasErrors }) => formHasErrors)
  }

  /** Index of the stage that the form shows; -1 when it shows the whole race. */
  get currentPosition(): number {
    return this.stageRace?.stages.findIndex(({ id }) => id === this.currentViewEventId) ?? -1
  }

  get atEndOfSavedEvents(): boolean {
    const { stages = [] } = this.stageRace ?? {}
    return stages.length === 0 || this.currentViewEventId === stages.at(-1)!.id
  }

  // Changing the race

  setViewAndEventType(viewType: RaceView, event: PlanEventModel | StageEventModel, id = '') {
    runInAction(() => (this.viewType = viewType))
    if (event instanceof StageEventModel) {
      this.setCurrentViewEvent(id)
      if (!event.isTri) event.updateModel('discipline', DISPLAY_ONLY_STAGE_RACE)
      runInAction(() => (this.stageRace = event))
    } else {
      runInAction(() => (this.planEvent = event))
      if (!event.existingEvent) return
      event.validateFormSync()
      this.validateFormSync()
      this.checkAndSetContextErrors()
    }
  }

  setCurrentViewEvent(id: string) {
    runInAction(() => (this.currentViewEventId = id))
  }

  /** Changes a field of the race or stage that the form shows, then checks again whether it's too close to other races. */
  setModelProp =
    <Field extends 'name' | 'date' | 'racePriority' | 'notes'>(field: Field) =>
    (value: PlanEventModel[Field]): void => {
      const event: FormModel = this.currentViewEvent
      event.updateModel(field as keyof FormModel & string, value as never)
      this.#check()
    }

  updateStressEstimateValues = (estimate: StressEstimate) => {
    this.currentViewEvent.updateStressEstimateValues(estimate)
    this.#check()
  }

  /**
   * Changes the discipline of the race. That may turn a single race into a stage race or a triathlon, or back. Stages are kept only if a
   * stage race stays a stage race, or a triathlon stays one of its kind.
   */
  updateDiscipline(discipline: CustomPlanDiscipline) {
    const isTri = isTriathlon(discipline)
    const { currentViewEvent: shown, stageRace } = this
    if (isTri || discipline === DISPLAY_ONLY_STAGE_RACE) this.#becomeStageRace(discipline, isTri)
    else if (this.isStageOverview) {
      // The member has selected the list's first line, which only asks for a discipline. So the race doesn't change.
      if (discipline < 0) return
      const { date, duration, name, notes, racePriority, stressEstimateType, stressEstimateValue } = shown
      const isRated = stressEstimateType === StressEstimateType.Uir && duration
      const tss = shown.tss ?? (isRated ? plannedTss(stressEstimateValue, duration) : null)
      const values = { date, duration, name, notes, racePriority, stressEstimateType, stressEstimateValue, tss, discipline }
      this.setViewAndEventType('single', new PlanEventModel(this.#surroundings(false), { ...values, id: stageRace!.id }))
    } else if (shown instanceof PlanEventModel) shown.updateDiscipline(discipline)
  }

  updateTargetDiscipline(discipline: CustomPlanDiscipline) {
    if (this.isStageOverview && !this.isTriRace) this.stageRace!.updateDiscipline(discipline)
  }

  updateRacePriority(priority: RacePriority) {
    this.currentViewEvent.updateRacePriority(priority)
    this.#check()
  }

  updateRaceDate(date: DateTime | null) {
    if (this.isStageOverview && this.isTriRace) this.stageRace!.updateTriRaceDates(date)
    this.setModelProp('date')(date)
  }

  updateAddAnother(addAnother: boolean) {
    runInAction(() => (this.addAnotherStage = addAnother))
  }

  setConfirmStageRaceDiscard(isDiscarding: boolean) {
    runInAction(() => (this.isDiscardingStageRace = isDiscarding))
  }

  setConfirmDiscardStage(id: string) {
    runInAction(() => (this.discardStageId = id))
  }

  discardStage() {
    const { discardStageId: id, stageRace } = this
    if (!id || !stageRace) return
    stageRace.removeEvent(id)
    if (id === this.currentViewEventId) this.setCurrentViewEvent(stageRace.stages.at(-1)?.id ?? '')
    this.setConfirmDiscardStage('')
  }

  // Moving between stages

  goBack() {
    if (this.isStageRaceType) this.setCurrentViewEvent(this.stageRace!.stages[this.currentPosition - 1]?.id ?? '')
  }

  /** Shows the next stage of the race, or saves the race after the last one. Returns whether that was possible. */
  async nextStage(goOn: boolean): Promise<boolean> {
    if (this.isSaving || !(await this.#isValid())) return false
    const { planEvent, stageRace, vm } = this
    if (this.viewType === 'single') return this.#handOver(() => vm.addEvent(planEvent!))
    this.addNextEventToModel(goOn)
    if ((this.addAnotherStage && goOn) || stageRace!.stages.length === 0) {
      runInAction(() => (this.submitted = false))
      return true
    }
    // On the calendar, the form shows only one stage. Errors in other stages don't matter there, because the member can't get to them.
    if (!this.isCalendarUpdate && !this.allEventsValid) return false
    return this.#handOver(() => vm.addStageRace(stageRace!))
  }

  addNextEventToModel(goOn: boolean) {
    if (!goOn || !this.isStageRaceType) return
    if (this.atEndOfSavedEvents) this.setAndGotoNextEvent()
    else this.setCurrentViewEvent(this.stageRace!.stages[this.currentPosition + 1]?.id ?? '')
  }

  async saveCurrentAndGotoNewStage(): Promise<void> {
    if (await this.#isValid()) this.setAndGotoNextEvent()
  }

  /** Adds a stage to the race, on the same day as the last one, and shows it. */
  setAndGotoNextEvent() {
    const { stageRace } = this
    if (!stageRace?.canAddMoreEvents) return
    const date = stageRace.stages.at(-1)?.date
    const stage = stageRace.generateNewPlanEventFromStageEvent(this.getNextType())
    stageRace.addEvent(stage)
    this.setCurrentViewEvent(stage.id)
    if (date) this.updateRaceDate(date)
  }

  getNextType(): ActivityType {
    return (this.isTriRace && triathlonLegs[this.stageRace!.stages.length]) || ActivityType.Cycling
  }

  /**
   * Checks whether the race is too close to other races of priority A. An error is shown below the field that the member can change: the
   * date or the priority.
   */
  checkAndSetContextErrors() {
    const rule = 'aEventsMustBeAtLeast8WeeksApart'
    const message = this.getError('currentViewEvent')?.constraints?.[rule]
    const property = this.showStartDateSelector && !this.isStageOverview ? 'date' : 'racePriority'
    const others = this.errors.filter((error) => error.property === 'currentViewEvent')
    if (message) this.setErrors([...others, { property, constraints: { [rule]: message } } satisfies FieldError])
  }

  get #stage(): PlanEventModel | undefined {
    return this.stageRace?.getEvent(this.currentViewEventId)
  }

  #leg(type: ActivityType): PlanEventModel | null {
    return (this.isTriRace && this.stageRace!.stages.find((leg) => leg.type === type)) || null
  }

  #surroundings(isTri: boolean): RaceSurroundings {
    return { planStartDate: this.date, members: this.members, existingPlans: this.existingPlans, isTri }
  }

  #becomeStageRace(discipline: CustomPlanDiscipline, isTri: boolean) {
    const { currentViewEvent: shown, planEvent, stageRace } = this
    const isSameKind = this.isStageRaceType && stageRace!.isTri === isTri && (!isTri || stageRace!.discipline === discipline)
    const { date, duration, name, notes, racePriority, stressEstimateType, stressEstimateValue } = shown
    const race = new StageEventModel(this.#surroundings(isTri), {
      date,
      duration,
      name,
      notes,
      racePriority,
      stressEstimateType,
      stressEstimateValue,
      discipline,
      id: this.viewType === 'single' ? planEvent!.id : stageRace!.id,
      targetDiscipline: RollingRoadRace,
      events: isSameKind ? stageRace!.events : [],
    })
    this.setViewAndEventType('stage', race)
    runInAction(() => (this.isUpdate = race.events.length > 0))
    if (isTri) race.updateDiscipline(discipline)
  }

  #check() {
    this.checkAndValidateForm()
    this.checkAndSetContextErrors()
  }

  async #isValid(): Promise<boolean> {
    const isValid = [await this.currentViewEvent.validateForm(), await this.validateForm()].every(Boolean)
    if (!isValid) this.checkAndSetContextErrors()
    return isValid
  }

  async #handOver(race: () => unknown): Promise<boolean> {
    runInAction(() => Object.assign(this, { isSaving: true, saveError: null }))
    try {
      await race()
      return true
    } catch (error) {
      runInAction(() => (this.saveError = (error as Error).message))
      return false
    } finally {
      runInAction(() => (this.isSaving = false))
    }
  }
}
