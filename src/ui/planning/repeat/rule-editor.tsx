/*
 * Renders a form over the side panel in which a repeat rule is edited, and hands the result to the
 * caller. The fields read and write one form model built from the given recurrence, so that
 * recurrence stays as it was while the member types. Submitting validates the model and, if it
 * passes, builds a new recurrence for `onSave`; cancelling calls `onBack` and drops the edits. The
 * model also decides what is shown: interval and unit need a custom rule, weekdays need a weekly
 * one, and the date or count field needs the matching kind of end.
 */
import { Info } from 'luxon'
import { observer } from 'mobx-react-lite'
import { type SubmitEvent, useState } from 'react'
import { RecurType } from '../../../enums/calendar'
import { displayLanguage, translate } from '../../../members/locale/catalog'
import { briefWeekdays } from '../../../members/locale/weekday-text'
import { MemberService } from '../../../members/member-service'
import type { CalendarRecurrence } from '../../../planning/calendar-recurrence'
import { Button } from '../../kit/buttons'
import { DayPickerField } from '../../kit/fields/form/day-picker-field'
import { ValidatedField } from '../../kit/fields/form/validated-field'
import { FormInput } from '../../kit/fields/form-input'
import { SegmentedControl } from '../../kit/fields/segmented-control'
import { Select } from '../../kit/fields/select/select'
import { focusVisibleRing } from '../../kit/focus'
import { kitElement } from '../../kit/kit-element'
import { SidePanelModalFrame } from '../../kit/side-panel/panel-parts'
import { Heading, HorizontalRule, Label } from '../../kit/text'
import { colorPalette, paletteColorForMode } from '../../kit/tokens'
import { useService } from '../../shell/use-view-model'
import { repeatEnds, repeatMessages, repeatUnits } from '../messages'
import { Answers } from './answers'
import { atLeastOne, CustomRecurrenceModel, type RepeatEnd, type RepeatUnit } from './rule-form'

interface CustomRecurrenceEditorProps {
  recurrence: CalendarRecurrence
  onBack: () => void
  /**
   * Gets a clone of `recurrence` with the edits applied. Storing it is left to the caller.
   */
  onSave: (recurrence: CalendarRecurrence) => void
}

/**
 * These values carry no `Custom` flag. The model removes the flag when it is built and, for custom
 * rules, adds it back in `generateRecurrence`.
 */
const units: readonly RepeatUnit[] = [RecurType.Daily, RecurType.Weekly, RecurType.Monthly]
const ends: readonly RepeatEnd[] = ['never', 'onDate', 'afterOccurrences']
/**
 * Each number is both an index into the weekday names and a bit position in `weekDays`. Luxon
 * lists weekdays from Monday, so 0 is Monday with bit 1, and 6 is Sunday with bit 64.
 */
const weekDays = [0, 1, 2, 3, 4, 5, 6]

/** Editor for a repeating activity, over the side panel: how often it repeats, on which days and until when. */
export const CustomRecurrenceEditor = observer(({ recurrence, onBack, onSave }: CustomRecurrenceEditorProps) => {
  const { todaysDate } = useService(MemberService)
  // The initializer runs on the first render only, so edits survive later renders, and a different
  // `recurrence` prop doesn't replace the model. Today's date must be known before this is
  // mounted.
  const [model] = useState(() => new CustomRecurrenceModel(recurrence, todaysDate!))
  const confirm = (event: SubmitEvent) => {
    // Without this, the browser would submit the form itself and load a page.
    event.preventDefault()
    // The end date is validated only while `onDate` is chosen, so a date left over from an earlier
    // choice can't block saving.
    if (model.validateFormSync()) onSave(model.generateRecurrence())
  }
  // An emptied number field yields `Number('')`, which is 0. The fields show 0 as empty text, so
  // the member can clear them and type anew; on blur `atLeastOne` turns 0 into 1 and 2.7 into 2.
  const { recurEvery, occurrences, endCriteria } = model
  return (
    <SidePanelModalFrame close={onBack}>
      <Form onSubmit={confirm} noValidate>
        <Heading level={6} tag="h3">
          {translate(repeatMessages.scheduleRepeating)}
        </Heading>
        {model.isCustom && (
          <>
            <Label>{translate(repeatMessages.repeatingEvery)}</Label>
            <Every>
              <FormInput
                type="number"
                min={1}
                aria-label={translate(repeatMessages.repeatingEvery)}
                value={recurEvery || ''}
                onChange={(text) => model.updateModel('recurEvery', Number(text))}
                onBlur={() => model.updateModel('recurEvery', atLeastOne(recurEvery))}
              />
              <Select<RepeatUnit>
                aria-label={translate(repeatMessages.unit)}
                value={model.recurType}
                options={units.map((value) => ({ value, label: translate(repeatUnits[value]) }))}
                onChange={(unit) => model.changeUnit(unit)}
              />
            </Every>
            {model.showsWeekDays && <WeekDayToggles model={model} />}
            <HorizontalRule />
          </>
        )}
        <Label>{translate(repeatMessages.repeatingEnds)}</Label>
        <SegmentedControl variant="small" stretch="fullWidth" aria-label={translate(repeatMessages.repeatingEnds)}>
          {ends.map((end) => (
            <SegmentedControl.Item
              key={end}
              label={translate(repeatEnds[end])}
              isChecked={end === endCriteria}
              onChange={() => model.changeEnd(end)}
            />
          ))}
        </SegmentedControl>
        {endCriteria === 'onDate' && (
          <ValidatedField field="endDate" viewModel={model}>
            <DayPickerField
              label={translate(repeatMessages.endsOn)}
              emitAsUtc
              hasError={!!model.getError('endDate')}
              value={model.endDate}
              onChange={(date) => model.updateModel('endDate', date ?? null)}
            />
          </ValidatedField>
        )}
        {endCriteria === 'afterOccurrences' && (
          <FormInput
            type="number"
            min={1}
            label={translate(repeatMessages.timesToRepeat)}
            value={occurrences || ''}
            onChange={(text) => model.updateModel('occurrences', Number(text))}
            onBlur={() => model.updateModel('occurrences', atLeastOne(occurrences))}
          />
        )}
        <Answers>
          <Button variant="secondary" onClick={onBack}>
            {translate(repeatMessages.cancel)}
          </Button>
          <Button type="submit">{translate(repeatMessages.confirm)}</Button>
        </Answers>
      </Form>
    </SidePanelModalFrame>
  )
})

/**
 * Toggles flip one bit each. With Monday and Wednesday on, `weekDays` is 1 + 4 = 5, and pressing
 * Wednesday leaves 1. All days may be off for a while: `generateRecurrence` then falls back to the
 * weekday of the start date.
 */
const WeekDayToggles = observer(({ model }: { model: CustomRecurrenceModel }) => {
  const brief = briefWeekdays()
  // The long names label the buttons for screen readers, while the brief ones are visible. Both
  // lists are read with the same index, so they must start with the same day.
  const long = Info.weekdays('long', { locale: displayLanguage() })
  return (
    <Days>
      {weekDays.map((day) => (
        <Day
          key={day}
          type="button"
          aria-label={long[day]}
          aria-pressed={(model.weekDays & (1 << day)) !== 0}
          onClick={() => model.toggleDay(1 << day)}
        >
          {brief[day]}
        </Day>
      ))}
    </Days>
  )
})

const Form = kitElement('form')({ display: 'flex', flexDirection: 'column', gap: 16, width: '100%', textAlign: 'start' })

const Every = kitElement('div')({ display: 'flex', gap: 8, '& > :first-of-type': { flex: '0 0 88px' } })

/**
 * Seven days of at most 48px and six gaps of 4px fill 360px. In a wider row, the rest is spread
 * between the days.
 */
const Days = kitElement('div')({ display: 'flex', justifyContent: 'space-between', gap: 4 })

/**
 * The pressed look hangs on `aria-pressed`, so what is seen and what is announced come from the
 * same bit.
 */
const Day = kitElement('button')(focusVisibleRing, ({ theme: { mode } }) => ({
  flex: 1,
  minWidth: 0,
  maxWidth: 48,
  height: 40,
  padding: 0,
  border: `1px solid ${paletteColorForMode('grey10', 'grey6', mode)}`,
  borderRadius: 2,
  background: 'none',
  color: 'inherit',
  font: 'inherit',
  fontSize: '1.4rem',
  cursor: 'pointer',
  '&[aria-pressed="true"]': { borderColor: colorPalette.red, background: colorPalette.red, color: colorPalette.white },
}))
