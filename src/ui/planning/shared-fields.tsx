import { observer } from 'mobx-react-lite'
import { translate } from '../../members/locale/catalog'
import { DayPickerField } from '../kit/fields/form/day-picker-field'
import { ValidatedField } from '../kit/fields/form/validated-field'
import { scheduleMessages } from './messages'
import type { PlanningForm } from './planning-form'
import { RecurrenceSelect } from './repeat/repeat-select'
import type { Repetition } from './repeat/repetition'

// The following fields are part of all forms for planned activities.

export const DateField = observer(({ form }: { form: PlanningForm }) => (
  <ValidatedField field="date" viewModel={form}>
    <DayPickerField
      label={translate(scheduleMessages.date)}
      emitAsUtc
      hasError={!!form.getError('date')}
      value={form.date}
      onChange={(date) => form.changeDate(date ?? null)}
    />
  </ValidatedField>
))

export const RepetitionField = observer(({ repetition }: { repetition: Repetition }) => (
  <RecurrenceSelect recurrenceType={repetition.type} recurrence={repetition.rule} onChange={repetition.choose} onEdit={repetition.edit} />
))
