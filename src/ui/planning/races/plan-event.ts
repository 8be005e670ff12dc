import { Min, ValidateIf } from 'class-validator'
import { type DateTime, Duration } from 'luxon'
import { makeObservable, observable, observableRef } from 'mobx'
import { estimatedDuration } from '../../../domain/helpers/stress'
import { ActivityType, StressEstimateType } from '../../../enums/activity'
import { CustomPlanDiscipline, RacePriority } from '../../../enums/calendar'
import { OpenType } from '../../../enums/planning'
import { translate } from '../../../members/locale/catalog'
import { fieldRule, HasText } from '../../kit/form-rule'
import { isTimed } from '../form-rules'
import { customStressValue, plannedTss } from '../intensity-input'
import { activityFormMessages, intensityMessages } from '../messages'
import { IsAfterStartWeek, IsApartFromPlans, IsDay, IsFrom, RestsApartFromPlans } from '../plan-rules'
import { raceRuleMessages as faults, raceFieldMessages as texts } from './messages'
import { type RaceFields, RaceModel, type RaceSurroundings, type StressEstimate } from './race-model'

/** Values from which the data for the form of a race can be created. */
export type RaceValues = Partial<
  Pick<
    PlanEventModel,
    | ('plannedActivityGroupId' | 'name' | 'discipline' | 'racePriority' | 'date' | 'duration' | 'tss' | 'notes' | 'type' | 'distance')
    | ('stressEstimateType' | 'stressEstimateValue' | 'existingEvent' | 'isManualComplete')
    | ('actualDuration' | 'actualDistance' | 'actualNotes' | 'actualStressEstimateType' | 'actualStressEstimateValue' | 'actualTss')
  > & { id: string | null }
>

const lasts = (duration: Duration | null) => (duration?.toMillis() ?? 0) > 0

const HasDuration = () =>
  fieldRule<PlanEventModel>('validDuration', (duration, { type, distance }) =>
    isTimed(duration, type, distance) ? null : faults.durationNeeded,
  )

/** Form data of a single race, a stage of a stage race, or a leg of a triathlon. Days are midnight UTC. */
export class PlanEventModel extends RaceModel {
  id: string
  /** Id of the stage race or triathlon to which the race belongs. */
  plannedActivityGroupId: string | null

  @HasText(faults.titleNeeded)
  name: string

  @Min(0, { message: faults.disciplineNeeded })
  discipline: CustomPlanDiscipline | null
  targetDiscipline = CustomPlanDiscipline.UNSPECIFIED_EVENT_TYPE_ALT
  racePriority: RacePriority
  isTri: boolean

  @IsDay(faults.dateNeeded)
  @IsFrom(({ planStartDate }: PlanEventModel) => planStartDate, faults.tooEarly)
  @IsAfterStartWeek(faults.inStartWeek)
  @RestsApartFromPlans()
  @IsApartFromPlans()
  date: DateTime | null
  endDate: DateTime | null = null

  // The planned duration can't be changed once the race is over, so it isn't validated then.
  @ValidateIf(({ isManualComplete }: PlanEventModel) => !isManualComplete)
  @HasDuration()
  duration: Duration | null
  /** Planned training stress score. It's only validated if the member enters it instead of rating the effort. */
  @ValidateIf(
    ({ isManualComplete, stressEstimateType }: PlanEventModel) => !isManualComplete && stressEstimateType === StressEstimateType.Tss,
  )
  @Min(0, { message: activityFormMessages.negativeStress })
  tss: number | null
  notes: string
  readonly isUpdate: boolean
  type: ActivityType
  openType = OpenType.None
  stressEstimateType: StressEstimateType
  /** How hard the race is: a rating from 1 to 10, or `customStressValue` if the member enters a training stress score. */
  stressEstimateValue: number
  distance: number | null
  /** True if the race is already on the calendar. */
  existingEvent: boolean

  /** True if the race is over. The form then edits what was done instead of what was planned. */
  isManualComplete: boolean
  @ValidateIf(({ isManualComplete, actualDuration }: PlanEventModel) => isManualComplete && actualDuration !== null)
  @HasDuration()
  actualDuration: Duration | null
  actualDistance: number | null
  actualStressEstimateType: StressEstimateType | null
  actualStressEstimateValue: number | null
  @ValidateIf((race: PlanEventModel) => race.isManualComplete && race.actualStressEstimateType === StressEstimateType.Tss)
  @Min(0, { message: activityFormMessages.negativeActualStress })
  actualTss: number | null
  /**
   * Notes about the finished race. Null until the member writes some. If they delete them, the value is an empty text, so that the plan's
   * notes don't come back.
   */
  actualNotes: string | null

  /** Day of the race when its form opened. */
  readonly persistedDate: DateTime | null

  constructor(surroundings: RaceSurroundings, values: RaceValues = {}) {
    super(surroundings)
    this.isTri = surroundings.isTri ?? false
    this.id = values.id || crypto.randomUUID()
    this.isUpdate = values.id !== null
    this.plannedActivityGroupId = values.plannedActivityGroupId || null
    this.name = values.name ?? ''
    this.discipline = values.discipline ?? null
    this.racePriority = values.racePriority || RacePriority.A
    this.date = values.date ?? null
    this.persistedDate = this.date
    this.duration = values.duration ?? null
    this.tss = values.tss ?? null
    this.notes = values.notes ?? ''
    this.type = values.type || ActivityType.Cycling
    this.stressEstimateType = values.stressEstimateType ?? StressEstimateType.None
    this.stressEstimateValue = values.stressEstimateValue ?? 0
    this.distance = values.distance ?? null
    this.existingEvent = values.existingEvent ?? false
    this.isManualComplete = values.isManualComplete ?? false
    this.actualDuration = values.actualDuration ?? null
    this.actualDistance = values.actualDistance ?? null
    this.actualStressEstimateType = values.actualStressEstimateType ?? null
    this.actualStressEstimateValue = values.actualStressEstimateValue ?? null
    this.actualTss = values.actualTss ?? null
    this.actualNotes = values.actualNotes ?? null
    makeObservable(this, {
      id: observable,
      plannedActivityGroupId: observable,
      name: observable,
      notes: observable,
      type: observable,
      discipline: observable,
      targetDiscipline: observable,
      racePriority: observable,
      isTri: observable,
      openType: observable,
      date: observableRef,
      endDate: observableRef,
      duration: observableRef,
      distance: observable,
      tss: observable,
      stressEstimateType: observable,
      stressEstimateValue: observable,
      existingEvent: observable,
      isManualComplete: observable,
      actualDuration: observableRef,
      actualDistance: observable,
      actualNotes: observable,
      actualTss: observable,
      actualStressEstimateType: observable,
      actualStressEstimateValue: observable,
    })
    if (this.isEstimatedTriathlonLeg && !this.isManualComplete) this.updateDuration(this.estimatedTriathlonLegDuration)
    for (const field of editedFields) this.initializeValue(field, this[field] as never)
    this.checkAndValidateForm()
  }

  get isMetric(): boolean {
    return this.surroundings.members.current?.isMetric ?? false
  }

  get isSwim(): boolean {
    return this.type === ActivityType.Swimming
  }

  // Values that the fields show

  get intensityDisabled(): boolean {
    return this.isSwim || !(this.duration ?? (this.isManualComplete && this.actualDuration))
  }

  get customIntensityText(): string {
    if (this.isSwim) return translate(intensityMessages.custom)
    return translate(this.intensityDisabled ? activityFormMessages.durationRequired : intensityMessages.choose)
  }

  get showCustomTssEntry(): boolean {
    return this.isSwim && (lasts(this.duration) || (this.distance ?? 0) > 0)
  }

  /** True if the member has entered no duration for the triathlon leg. It's then estimated. */
  get isEstimatedTriathlonLeg(): boolean {
    return this.isTri && !lasts(this.duration)
  }

  get isEstimatedActualTriathlonLeg(): boolean {
    return this.isTri && this.isManualComplete && !lasts(this.actualDuration)
  }

  get estimatedTriathlonLegDuration(): Duration {
    return estimatedDuration(this.type)(this.distance ?? 0)
  }

  get estimatedActualTriathlonLegDuration(): Duration {
    return estimatedDuration(this.type)(this.actualDistance ?? this.distance ?? 0)
  }

  get canManuallyComplete(): boolean {
    return !!this.date && this.existingEvent && !!this.persistedDate && this.persistedDate <= this.today
  }

  get fieldProps(): RaceFields {
    return this.isManualComplete ? this.#actualFields : this.#plannedFields
  }

  get #plannedFields(): RaceFields {
    const isEstimated = this.isEstimatedTriathlonLeg
    return {
      ...this.stressFields(this.stressEstimateType, this.stressEstimateValue, this.tss),
      duration: {
        label: translate(isEstimated ? texts.durationEstimate : texts.duration),
        value: isEstimated ? this.estimatedTriathlonLegDuration : this.duration,
        fieldName: 'duration',
        onChange: this.updateDuration,
      },
      distance: {
        label: translate(this.isMetric ? texts.meters : texts.yards),
        value: this.distance,
        fieldName: 'distance',
        onChange: this.updateDistance,
      },
      notes: {
        label: translate(texts.notes),
        placeholder: translate(texts.aboutEvent),
        value: this.notes,
        fieldName: 'notes',
        onChange: this.setModelProp('notes'),
      },
    }
  }

  get #actualFields(): RaceFields {
    const isEstimated = this.isEstimatedActualTriathlonLeg
    const { type, value, tss } = this.#actualStress
    return {
      ...this.stressFields(type, value, tss),
      duration: {
        label: translate(isEstimated ? texts.actualDurationEstimate : texts.actualDuration),
        value: isEstimated ? this.estimatedActualTriathlonLegDuration : (this.actualDuration ?? this.duration),
        fieldName: 'actualDuration',
        onChange: this.updateDuration,
      },
      distance: {
        label: translate(this.isMetric ? texts.actualMeters : texts.actualYards),
        value: this.actualDistance ?? this.distance,
        fieldName: 'actualDistance',
        onChange: this.updateDistance,
      },
      notes: {
        label: translate(texts.actualNotes),
        value: this.actualNotes ?? this.notes,
        fieldName: 'actualNotes',
        onChange: this.setModelProp('actualNotes'),
      },
    }
  }

  /** Training stress of the finished race. Until the member enters it, the planned one counts. */
  get #actualStress() {
    if (this.actualStressEstimateType === null) return { type: this.stressEstimateType, value: this.stressEstimateValue, tss: this.tss }
    return { type: this.actualStressEstimateType, value: this.actualStressEstimateValue ?? 0, tss: this.actualTss }
  }

  // Changes that affect other fields

  setModelProp =
    <Field extends keyof this & string>(field: Field) =>
    (value: this[Field]): void =>
      void this.updateModel(field, value)

  updateRacePriority(priority: RacePriority) {
    this.updateModel('racePriority', priority)
  }

  updateDiscipline(discipline: CustomPlanDiscipline) {
    this.updateModel('discipline', discipline)
  }

  updateDuration = (duration: Duration | null) => {
    this.updateModel(this.isManualComplete ? 'actualDuration' : 'duration', duration ?? Duration.fromMillis(0))
    if (this.isManualComplete) this.updateActualTssEstimateFromDuration()
    else this.updatePlannedTssEstimateFromDuration()
  }

  /** Changes the distance of the race. Input that isn't a valid distance is ignored. */
  updateDistance = (value: number | string | null) => {
    const distance = Number(value)
    if (!(distance >= 0)) return
    this.updateTssForSwim()
    this.updateModel(this.isManualComplete ? 'actualDistance' : 'distance', distance)
  }

  updateStressEstimateValues = ({ tss, stressEstimateType, stressEstimateValue }: StressEstimate) => {
    if (this.isManualComplete) {
      this.updateModel('actualTss', tss)
      this.updateModel('actualStressEstimateType', stressEstimateType)
      this.updateModel('actualStressEstimateValue', stressEstimateValue)
    } else {
      this.updateModel('tss', tss)
      this.updateModel('stressEstimateType', stressEstimateType)
      this.updateModel('stressEstimateValue', stressEstimateValue ?? 0)
    }
  }

  updatePlannedTssEstimateFromDuration() {
    this.updateTssForSwim()
    const { duration, stressEstimateType, stressEstimateValue } = this
    if (stressEstimateType === StressEstimateType.Uir && duration) this.updateModel('tss', plannedTss(stressEstimateValue, duration))
  }

  updateActualTssEstimateFromDuration() {
    this.updateTssForSwim()
    const { type, value, tss } = this.#actualStress
    const duration = this.actualDuration ?? this.duration
    const isRated = type === StressEstimateType.Uir && duration
    const estimate = { stressEstimateType: type, stressEstimateValue: value, tss: isRated ? plannedTss(value, duration) : tss }
    this.updateStressEstimateValues(estimate)
  }

  /** For swims, the member enters a training stress score and can't rate the effort. */
  updateTssForSwim() {
    if (!this.isSwim) return
    const tss = this.isManualComplete ? this.#actualStress.tss : this.tss
    this.updateStressEstimateValues({ tss, stressEstimateType: StressEstimateType.Tss, stressEstimateValue: customStressValue })
  }
}

const editedFields = [
  ...(['name', 'discipline', 'racePriority', 'date', 'duration', 'tss', 'notes', 'type', 'distance'] as const),
  ...(['stressEstimateType', 'stressEstimateValue', 'actualDuration', 'actualDistance', 'actualNotes'] as const),
  ...(['actualStressEstimateType', 'actualStressEstimateValue', 'actualTss'] as const),
]
