import { Min, ValidateIf } from 'class-validator'
import type { DateTime, Duration } from 'luxon'
import { makeObservable, observable, observableRef, runInAction } from 'mobx'
import { ActivityType, StressEstimateType } from '../../../enums/activity'
import { CustomPlanDiscipline, RacePriority } from '../../../enums/calendar'
import { translate } from '../../../members/locale/catalog'
import { isTriathlon, standardDistance } from '../../../planning/disciplines'
import { HasText } from '../../kit/form-rule'
import { customStressValue } from '../intensity-input'
import { intensityMessages } from '../messages'
import { IsAfterStartWeek, IsApartFromPlans, IsDay, IsFrom, RestsApartFromPlans } from '../plan-rules'
import { raceRuleMessages as faults, raceFieldMessages as texts } from './messages'
import { PlanEventModel, type RaceValues } from './plan-event'
import { type RaceFields, RaceModel, type RaceSurroundings, type StressEstimate } from './race-model'

/** Values from which the form data of a stage race can be created. */
export type StageRaceValues = Partial<
  Pick<
    StageEventModel,
    | ('id' | 'date' | 'name' | 'discipline' | 'racePriority' | 'notes' | 'duration' | 'stressEstimateType' | 'stressEstimateValue')
    | 'existingEvent'
  > & { events: readonly RaceValues[]; targetDiscipline: CustomPlanDiscipline | null }
>

const isTri = ({ isTri }: StageEventModel) => isTri

/** Form data of a stage race with up to 21 stages, or of a triathlon with its three legs. Days are midnight UTC. */
export class StageEventModel extends RaceModel {
  /** Id under which the calendar groups the stages of the race. */
  id: string
  events: readonly PlanEventModel[]

  /** Day of a triathlon. It's unused for stage races, whose stages have days of their own. */
  @ValidateIf(isTri)
  @IsDay(faults.startNeeded)
  @IsFrom(({ planStartDate }: StageEventModel) => planStartDate, faults.tooEarly)
  @IsAfterStartWeek(faults.triathlonInStartWeek)
  @RestsApartFromPlans()
  @IsApartFromPlans()
  date: DateTime | null

  @HasText(faults.titleNeeded)
  name: string
  /** Discipline of a triathlon. */
  discipline: CustomPlanDiscipline

  /** Discipline of the single stages of a stage race, for example time trial. */
  @ValidateIf((race: StageEventModel) => !isTri(race))
  @Min(0, { message: faults.disciplineNeeded })
  targetDiscipline: CustomPlanDiscipline
  racePriority: RacePriority
  notes: string
  duration: Duration | null
  stressEstimateType: StressEstimateType
  stressEstimateValue: number
  tss: number | null = null
  /** True if the stage race is already on the calendar. */
  existingEvent: boolean

  readonly isTri: boolean
  readonly intensityDisabled = false
  readonly showCustomTssEntry = false
  readonly canManuallyComplete = false
  readonly isManualComplete = false

  constructor(surroundings: RaceSurroundings, values: StageRaceValues = {}) {
    super(surroundings)
    this.isTri = surroundings.isTri ?? false
    this.id = values.id || crypto.randomUUID()
    this.events = (values.events ?? []).map((event) => new PlanEventModel(surroundings, event))
    this.date = values.date ?? null
    this.name = values.name ?? ''
    this.discipline = values.discipline ?? CustomPlanDiscipline.DISPLAY_ONLY_STAGE_RACE
    this.targetDiscipline = values.targetDiscipline ?? CustomPlanDiscipline.RollingRoadRace
    this.racePriority = values.racePriority ?? RacePriority.A
    this.notes = values.notes ?? ''
    this.duration = values.duration ?? null
    this.stressEstimateType = values.stressEstimateType ?? StressEstimateType.None
    this.stressEstimateValue = values.stressEstimateValue ?? 0
    this.existingEvent = values.existingEvent ?? false
    makeObservable(this, {
      id: observable,
      events: observableRef,
      date: observableRef,
      name: observable,
      notes: observable,
      duration: observableRef,
      discipline: observable,
      targetDiscipline: observable,
      racePriority: observable,
      existingEvent: observable,
      tss: observable,
      stressEstimateType: observable,
      stressEstimateValue: observable,
    })
    this.checkAndValidateForm()
  }

  get startDate(): DateTime | null {
    return (this.isTri && this.date) || (this.#days[0] ?? null)
  }

  get endDate(): DateTime | null {
    return this.#days.at(-1) ?? null
  }

  get #days(): DateTime[] {
    return this.events.flatMap(({ date }) => date ?? []).sort((one, other) => +one - +other)
  }

  get stages(): readonly PlanEventModel[] {
    return this.events
  }

  get maxStages(): number {
    return this.isTri ? 3 : 21
  }

  get canAddMoreEvents(): boolean {
    return this.events.length < this.maxStages
  }

  get canGoToNextEvent(): boolean {
    return this.events.length + 1 < this.maxStages
  }

  get customIntensityText(): string {
    return translate(intensityMessages.choose)
  }

  get fieldProps(): RaceFields {
    return {
      ...this.stressFields(this.stressEstimateType, this.stressEstimateValue, this.tss),
      notes: {
        label: translate(texts.description),
        value: this.notes,
        fieldName: 'notes',
        onChange: (notes) => void this.updateModel('notes', notes),
      },
    }
  }

  getEvent(id: string): PlanEventModel | undefined {
    return this.events.find((event) => event.id === id)
  }

  /** Adds a stage to the race. Does nothing if the race already has the maximum number of stages. */
  addEvent(event: PlanEventModel) {
    if (this.canAddMoreEvents) this.#setEvents([...this.events, event])
  }

  removeEvent(id: string) {
    if (this.getEvent(id)) this.#setEvents(this.events.filter((event) => event.id !== id))
    else console.warn('Event not found in list')
  }

  /** Sorts the stages of the race by date. The legs of a triathlon keep their order. */
  sortEventsByDate() {
    if (!this.isTri) this.#setEvents([...this.events].sort((one, other) => +(one.date ?? 0) - +(other.date ?? 0)))
  }

  updateDiscipline(discipline: CustomPlanDiscipline) {
    this.updateModel(this.isTri ? 'discipline' : 'targetDiscipline', discipline)
    for (const event of this.events) event.updateDiscipline(discipline)
  }

  updateRacePriority(priority: RacePriority) {
    this.updateModel('racePriority', priority)
    for (const event of this.events) event.updateRacePriority(priority)
  }

  updateTriRaceDates(date: DateTime | null) {
    this.updateModel('date', date)
    for (const event of this.events) event.updateModel('date', date)
  }

  updateStressEstimateValues = ({ stressEstimateType, stressEstimateValue }: StressEstimate) => {
    this.updateModel('stressEstimateType', stressEstimateType)
    this.updateModel('stressEstimateValue', stressEstimateValue ?? 0)
  }

  /** Creates another stage or triathlon leg, without adding it to the race. */
  generateNewPlanEventFromStageEvent(type = ActivityType.Cycling): PlanEventModel {
    const isSwim = type === ActivityType.Swimming
    const discipline = this.isTri ? this.discipline : this.targetDiscipline
    return new PlanEventModel(this.surroundings, {
      plannedActivityGroupId: this.id,
      name: this.name,
      racePriority: this.racePriority,
      date: this.date,
      type,
      discipline,
      stressEstimateType: isSwim ? StressEstimateType.Tss : this.stressEstimateType,
      stressEstimateValue: isSwim ? customStressValue : this.stressEstimateValue,
      distance: this.isTri && isTriathlon(discipline) ? standardDistance(discipline, type) : null,
      tss: isSwim || this.isTri ? 0 : null,
    })
  }

  #setEvents(events: readonly PlanEventModel[]) {
    runInAction(() => (this.events = events))
  }
}
