import { observer } from 'mobx-react-lite'
import { formatDuration } from '../../../domain/helpers/dates'
import { ActivityType, StressEstimateType } from '../../../enums/activity'
import { CustomPlanDiscipline, RacePriority } from '../../../enums/calendar'
import { translate } from '../../../members/locale/catalog'
import { DisciplineCategory } from '../../../planning/disciplines'
import { racePriorityTexts } from '../../calendar/details/messages'
import { Button, UnstyledButton } from '../../kit/buttons'
import { DayPickerField } from '../../kit/fields/form/day-picker-field'
import { DurationInput } from '../../kit/fields/form/duration-input'
import { PlannedFootnote } from '../../kit/fields/form/planned-footnote'
import { ValidatedField } from '../../kit/fields/form/validated-field'
import { FormInput } from '../../kit/fields/form-input'
import { SegmentedControl } from '../../kit/fields/segmented-control'
import { Select } from '../../kit/fields/select/select'
import { Textarea } from '../../kit/fields/text-area'
import { AlertOutlineIcon, CheckCircleIcon, TrashIcon } from '../../kit/icons/icons'
import { kitElement } from '../../kit/kit-element'
import { Heading, oneLine, Paragraph } from '../../kit/text'
import { paletteColorForMode } from '../../kit/tokens'
import { IntensityTssInput } from '../intensity-input'
import { effortNames, intensityMessages } from '../messages'
import { type DisciplineOption, disciplineOptions } from './discipline-options'
import type { EventFormStore } from './form-store'
import { raceFormMessages as texts } from './messages'
import { PlanEventModel } from './plan-event'
import type { StageEventModel } from './stage-event'

export interface RaceFieldProps {
  store: EventFormStore
  /** True if the race is already on the calendar or in the training plan. */
  isPersisted?: boolean
  /** For a stage of a race: also shows the fields that are the same for the whole race, but disabled. */
  showAndDisableStageRaceFields?: boolean
}

interface EventProps extends RaceFieldProps {
  event: PlanEventModel
}

export const SectionHeading = observer(({ title }: { title: string }) => (
  <Heading level={7} tag="h3">
    {translate(title)}
  </Heading>
))

export const NameField = observer(({ store, isDisabled }: RaceFieldProps & { isDisabled?: boolean }) => {
  const { currentViewEvent: event } = store
  return (
    <ValidatedField field="name" viewModel={event}>
      <FormInput
        label={translate(texts.name)}
        placeholder={translate(texts.name)}
        isDisabled={isDisabled}
        hasError={!!event.getError('name')}
        value={event.name}
        onChange={(name) => store.setModelProp('name')(name)}
      />
    </ValidatedField>
  )
})

export const RaceDateField = observer(({ store }: RaceFieldProps) => {
  const { currentViewEvent: event } = store
  return (
    <>
      <SectionHeading title={texts.schedule} />
      <ValidatedField field="date" viewModel={event} parentViewModel={store}>
        <DayPickerField
          label={translate(texts.date)}
          emitAsUtc
          hasError={!!event.getError('date') || !!store.getError('date')}
          value={event.date}
          onChange={(date) => store.updateRaceDate(date ?? null)}
        />
      </ValidatedField>
    </>
  )
})

const entryOf = ({ disabled, text, value }: DisciplineOption) => ({ value, label: text, isDisabled: disabled })

/** List to select the kind of race. A saved race, stage race or triathlon can't be turned into one of the others. */
export const EventTypeField = observer(({ store, isPersisted, showAndDisableStageRaceFields: isOfStageRace }: RaceFieldProps) => {
  const { currentViewEvent: event, isStageOverview, isTriRace } = store
  const options = disciplineOptions().filter(({ discipline, useAsTargetDiscipline, value }) => {
    if (!isPersisted || isOfStageRace) return true
    if (isTriRace) return discipline?.category === DisciplineCategory.Triathlon
    return isStageOverview || useAsTargetDiscipline || value === event.discipline
  })
  return (
    <ValidatedField field="discipline" viewModel={event}>
      <Select<CustomPlanDiscipline>
        label={translate(texts.eventType)}
        options={options.map(entryOf)}
        isDisabled={isOfStageRace || (isPersisted && isStageOverview && !isTriRace)}
        hasError={!!event.getError('discipline')}
        value={event.discipline ?? CustomPlanDiscipline.UNSPECIFIED_EVENT_TYPE}
        onChange={(discipline) => store.updateDiscipline(discipline)}
      />
    </ValidatedField>
  )
})

export const TargetDisciplineField = observer(({ store, race }: RaceFieldProps & { race: StageEventModel }) => (
  <ValidatedField field="targetDiscipline" viewModel={race}>
    <Select<CustomPlanDiscipline>
      label={translate(texts.targetedDiscipline)}
      options={disciplineOptions()
        .filter(({ useAsTargetDiscipline }) => useAsTargetDiscipline)
        .map(entryOf)}
      hasError={!!race.getError('targetDiscipline')}
      value={race.targetDiscipline}
      onChange={(discipline) => store.updateTargetDiscipline(discipline)}
    />
  </ValidatedField>
))

const priorities = [RacePriority.A, RacePriority.B, RacePriority.C] as const

export const PriorityField = observer(({ store, showAndDisableStageRaceFields }: RaceFieldProps) => {
  const { currentViewEvent: event } = store
  return (
    <ValidatedField field="racePriority" viewModel={event} parentViewModel={store}>
      <Select<RacePriority>
        label={translate(texts.race)}
        options={priorities.map((value) => ({ value, label: translate(racePriorityTexts[value]) }))}
        isDisabled={showAndDisableStageRaceFields}
        hasError={!!store.getError('racePriority')}
        value={event.racePriority}
        // Small enough for the longest option.
        style={{ fontSize: '1.3rem' }}
        onChange={(priority) => store.updateRacePriority(priority)}
      />
    </ValidatedField>
  )
})

export const DurationField = observer(({ event }: EventProps) => {
  const { duration } = event.fieldProps
  if (!duration) return null
  const planned = event.isEstimatedTriathlonLeg ? event.estimatedTriathlonLegDuration : event.duration
  return (
    <ValidatedField field={duration.fieldName} viewModel={event}>
      <DurationInput
        label={duration.label}
        value={duration.value}
        hasError={!!event.getError(duration.fieldName)}
        onChange={duration.onChange}
      />
      {event.isManualComplete && planned && <PlannedFootnote planned text={formatDuration(planned)} />}
    </ValidatedField>
  )
})

/** Field for the distance of a race. Only swims need it. */
export const DistanceField = observer(({ event }: EventProps) => {
  const { distance } = event.fieldProps
  if (!distance || !event.isSwim) return null
  return (
    <div>
      <FormInput
        type="number"
        min={0}
        data-testid="otherActivityDistanceInput"
        label={distance.label}
        placeholder={translate(event.isMetric ? texts.noMeters : texts.noYards)}
        value={distance.value || ''}
        onChange={(text) => distance.onChange(Number(text))}
      />
      {event.isManualComplete && !!event.distance && <PlannedFootnote planned numeric text={event.distance} />}
    </div>
  )
})

export const StressField = observer(({ store }: RaceFieldProps) => {
  const { currentViewEvent: event } = store
  const { stressEstimateType, stressEstimateValue, tss } = event.fieldProps
  const { isManualComplete: isDone } = event
  const rating = event.stressEstimateType === StressEstimateType.Uir && effortNames[event.stressEstimateValue as keyof typeof effortNames]
  return (
    <ValidatedField field={isDone ? 'actualTss' : 'tss'} viewModel={event}>
      <IntensityTssInput
        stressEstimateType={stressEstimateType.value}
        stressEstimateValue={stressEstimateValue.value}
        tss={tss.value}
        duration={(event instanceof PlanEventModel && isDone && event.actualDuration) || event.duration}
        intensityDisabled={event.intensityDisabled}
        customIntensityText={event.customIntensityText}
        showCustomTssEntry={event.showCustomTssEntry}
        updateInputs={(stressEstimateType, stressEstimateValue, tss) =>
          store.updateStressEstimateValues({ stressEstimateType, stressEstimateValue, tss })
        }
        inputSelectChildren={isDone && <PlannedFootnote planned text={translate(rating || intensityMessages.custom)} />}
        inputTssChildren={isDone && <PlannedFootnote numeric text={event.tss ?? 0} />}
      />
    </ValidatedField>
  )
})

export const NotesField = observer(({ store }: RaceFieldProps) => {
  const { currentViewEvent: event } = store
  const { label, onChange, placeholder, value } = event.fieldProps.notes
  return (
    <div>
      <Textarea
        id="event-description"
        rows={6}
        label={label}
        placeholder={placeholder}
        value={value}
        onChange={({ target }) => onChange(target.value)}
      />
      {event.isManualComplete && event.notes && <PlannedFootnote text={event.notes} />}
    </div>
  )
})

// Stages and legs

export const StageList = observer(({ store }: RaceFieldProps) => {
  const race = store.stageRace!
  return (
    <div>
      <SectionHeading title={texts.eventName} />
      <List>
        <RaceListItem
          name={race.name}
          isValid={!race.formHasErrors}
          onClick={() => store.setCurrentViewEvent('')}
          onDelete={() => store.setConfirmStageRaceDiscard(true)}
        />
      </List>
      <SectionHeading title={texts.stages} />
      <List>
        {race.stages.map(({ id, name, formHasErrors }, index) => (
          <RaceListItem
            key={id}
            name={`S${index + 1} - ${name}`}
            isValid={!formHasErrors}
            isShown={id === store.currentViewEventId}
            onClick={() => store.setCurrentViewEvent(id)}
            onDelete={() => store.setConfirmDiscardStage(id)}
          />
        ))}
      </List>
    </div>
  )
})

interface RaceListItemProps {
  name: string
  isValid: boolean
  isShown?: boolean
  onClick: () => void
  onDelete: () => void
}

const RaceListItem = observer(({ name, isValid, isShown, onClick, onDelete }: RaceListItemProps) => {
  const Mark = isValid ? CheckCircleIcon : AlertOutlineIcon
  return (
    <Item>
      <Shown type="button" aria-current={isShown} onClick={onClick}>
        <Mark size={16} color={isValid ? 'green' : 'red'} role="img" aria-label={translate(isValid ? texts.valid : texts.invalid)} />
        <Paragraph tag="span" level="small" weight={isShown ? 'bold' : 'normal'} style={oneLine as object}>
          {name}
        </Paragraph>
      </Shown>
      <Button variant="secondary" level="small" isSquare aria-label={translate(texts.deleteNamed, { name })} onClick={onDelete}>
        <TrashIcon />
      </Button>
    </Item>
  )
})

/** Buttons that switch between the legs of a triathlon. On the calendar, each leg is edited on its own. */
export const LegButtons = observer(({ store, event }: EventProps) => {
  const legs = [
    { id: 'swim', type: ActivityType.Swimming, label: texts.swim, leg: store.triSwim },
    { id: 'bike', type: ActivityType.Cycling, label: texts.bike, leg: store.triBike },
    { id: 'run', type: ActivityType.Running, label: texts.run, leg: store.triRun },
  ]
  return (
    <SegmentedControl variant="small" aria-label={translate(texts.legs)}>
      {legs.map(({ id, type, label, leg }) => (
        <SegmentedControl.Item
          key={id}
          id={id}
          label={translate(label)}
          isChecked={type === event.type}
          isDisabled={type !== event.type && (store.isCalendarUpdate || !leg)}
          onChange={() => leg && store.setCurrentViewEvent(leg.id)}
        />
      ))}
    </SegmentedControl>
  )
})

const List = kitElement('ul')({ margin: '8px 0 16px', padding: 0, listStyle: 'none' })

const Item = kitElement('li')(({ theme: { mode } }) => ({
  display: 'flex',
  alignItems: 'center',
  gap: 8,
  paddingInlineEnd: 8,
  '&:nth-of-type(odd)': { background: paletteColorForMode('grey14', 'grey4', mode) },
}))

const Shown = kitElement(UnstyledButton)({
  display: 'flex',
  flex: 1,
  alignItems: 'center',
  gap: 8,
  minWidth: 0,
  padding: '10px 12px',
  textAlign: 'start',
})
