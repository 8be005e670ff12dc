import { DateTime } from 'luxon'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import type { CalendarRecurrenceRow } from '../../../db/tables/planning'
import { RecurType, WeekDays } from '../../../enums/calendar'
import { CalendarRecurrence } from '../../../planning/calendar-recurrence'
import { seriesRow } from '../../../planning/test-planning'
import { Column } from '../../kit/gallery/layout'
import { SidePanelHeading } from '../../kit/side-panel/panel-heading'
import { sceneToday, WithPlanning } from '../scene-services'
import { RecurrenceSelect } from './repeat-select'
import { Repetition } from './repetition'
import { CustomRecurrenceEditor } from './rule-editor'
import { RecurringEditConfirmation } from './scope'

const db = { calendarRecurrences: { newObject: (row: CalendarRecurrenceRow) => new CalendarRecurrence(row) } } as never
const series = (others: Partial<CalendarRecurrenceRow>) => new CalendarRecurrence(seriesRow('s', others))

/** The list that selects how an activity repeats, with the editor for the details, as in the forms. */
const Repeating = observer(({ stored, isEditing = false }: { stored: CalendarRecurrence | null; isEditing?: boolean }) => {
  const [repetition] = useState(() => {
    const created = new Repetition(stored, db, 7, () => sceneToday)
    if (isEditing) created.edit()
    return created
  })
  return (
    <>
      <SidePanelHeading headline="Edit Run" />
      <Column style={{ alignItems: 'stretch', padding: 20 }}>
        <RecurrenceSelect
          recurrenceType={repetition.type}
          recurrence={repetition.rule}
          onChange={repetition.choose}
          onEdit={repetition.edit}
        />
      </Column>
      {repetition.isEditing && (
        <CustomRecurrenceEditor recurrence={repetition.rule!} onBack={repetition.cancel} onSave={repetition.confirm} />
      )}
    </>
  )
})

const InPanel = (props: { stored: CalendarRecurrence | null; isEditing?: boolean }) => (
  <WithPlanning open={(panels) => panels.openSidePanel(Repeating, props, { size: 'medium' })} />
)

const weekly = series({
  recurType: RecurType.CustomWeekly,
  recurEvery: 2,
  weekDays: WeekDays.Tuesday | WeekDays.Thursday,
  endDate: DateTime.utc(2024, 6, 30),
})

export const DoesNotRepeat = () => <InPanel stored={null} />
export const Repeats = () => <InPanel stored={weekly} />
export const Editor = () => <InPanel stored={weekly} isEditing />
export const PlainRule = () => <InPanel stored={series({ occurrences: 8 })} isEditing />
export const German = () => <InPanel stored={weekly} isEditing />
export const Scope = () => <WithPlanning open={(panels) => panels.openSidePanel(RecurringEditConfirmation, {}, { size: 'medium' })} />
export const ScopeInDialog = () => <RecurringEditConfirmation isModal saveDisabled headline="Delete Repeating Event" saveLabel="Delete" />
