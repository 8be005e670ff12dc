/*
 * Builds the tables for the stretches of an activity: the intervals of a ride, the intervals of a
 * run and the laps of a swim. The ride and run tables join interval summaries with figures worked
 * out from the recorded seconds, then hand the rows to one common table. That table holds no
 * selection of its own: it reads the selected ticks from the view model and writes clicks and
 * hovers back, which is how the chart and map follow it. The lap table keeps its selection in
 * local state instead. In the columns, `value` is what sorting uses, and `text`, where given, is
 * what the cell shows.
 */
import { Duration } from 'luxon'
import { observer } from 'mobx-react-lite'
import { useMemo, useState } from 'react'
import { formatDuration } from '../../domain/helpers/dates'
import { type SpeedKind, speedIn } from '../../domain/helpers/units'
import type { IntervalSummary, RideSecond } from '../../domain/rides/file/ride-lines'
import { type LapFigures, type StretchFigures, stretchFigures } from '../../domain/rides/stretch-figures'
import type { ActivityType } from '../../enums/activity'
import { translate } from '../../members/locale/catalog'
import { Table, type TableColumn } from '../kit/table/table'
import type { IntervalFocus } from './interval-focus'
import { tableMessages as messages } from './messages'
import { distanceText, minutesText, shownCadence, speedText } from './units'

/**
 * Both lists may be undefined. `intervalRows` then falls back to empty lists, so the table simply
 * has no rows.
 */
interface IntervalsModel extends IntervalFocus {
  readonly workoutData?: readonly RideSecond[]
  readonly intervals?: readonly IntervalSummary[]
}

/**
 * A summary together with the figures computed for the same stretch. Both can hold an average for
 * the same quantity, so a column has to choose its source: ride columns read averages from the
 * summary, run columns from `figures`.
 */
type Interval = IntervalSummary & { figures: StretchFigures }

/** A table of a ride's intervals. The first interval is the whole ride, which is left out unless it's the only one. */
export const RideIntervalsTable = observer(function RideIntervalsTable({ pageViewModel: model }: { pageViewModel: IntervalsModel }) {
  const { workoutData, intervals } = model
  // With three intervals, `slice(1)` keeps the last two; with one, `slice(0)` keeps it. The slice
  // is made inside the memo because it creates a new array on each call, which as a dependency
  // would defeat the memo.
  const rows = useMemo(() => intervalRows(workoutData, intervals?.slice(intervals.length > 1 ? 1 : 0)), [workoutData, intervals])
  return <IntervalsTable focus={model} rows={rows} columns={rideColumns} sortedBy="start" />
})

interface RunModel extends IntervalsModel {
  readonly isMetric: boolean
  readonly type: number
}

/** A table of a run's intervals, with the pace of each. */
export const RunIntervalsTable = observer(function RunIntervalsTable({ pageViewModel: model }: { pageViewModel: RunModel }) {
  const { workoutData, intervals, type, isMetric } = model
  // Unlike for a ride, the first interval stays in. The type goes into the figures, so it's also a
  // dependency.
  const rows = useMemo(() => intervalRows(workoutData, intervals, type), [workoutData, intervals, type])
  return <IntervalsTable focus={model} rows={rows} columns={runColumns(type, isMetric)} sortedBy="name" />
})

interface LapsModel {
  readonly calculatedIntervals: readonly LapFigures[]
  readonly swimUnitIsMetric: boolean
}

/**
 * A table of the laps that a device has counted during a swim. A click on a row highlights the row, but nothing in the activity's chart.
 */
export const LapsTable = observer(function LapsTable({ pageViewModel: model }: { pageViewModel: LapsModel }) {
  const { calculatedIntervals: laps, swimUnitIsMetric } = model
  // Holds the lap object itself and compares by identity. If the model supplies new lap objects,
  // no row matches any more and the highlight goes away.
  const [selected, setSelected] = useState<LapFigures | null>(null)
  return (
    <Table
      label={translate(messages.laps)}
      rows={laps}
      columns={lapColumns(swimUnitIsMetric)}
      sortedBy={'lap'}
      isSelected={(lap) => lap === selected}
      onSelect={(lap) => setSelected(lap === selected ? null : lap)}
    />
  )
})

/**
 * Copies each summary before adding the figures for its span from start to end, so the model's own
 * objects stay unchanged. Rows keep the order of the intervals.
 */
export const intervalRows = (
  seconds: readonly RideSecond[] = [],
  intervals: readonly IntervalSummary[] = [],
  type?: ActivityType,
): Interval[] => intervals.map((interval) => ({ ...interval, figures: stretchFigures(seconds, type, [interval.start, interval.end]) }))

interface IntervalsTableProps {
  focus: IntervalFocus
  rows: readonly Interval[]
  columns: readonly TableColumn<Interval>[]
  /**
   * The `id` of one of the columns, such as "start" or "name".
   */
  sortedBy: string
}

/** A table of an activity's intervals. The activity's chart and map highlight the selected interval and the one under the pointer. */
const IntervalsTable = observer(({ focus, ...table }: IntervalsTableProps) => {
  // An interval is recognised by its two ticks, not by its name or identity. It therefore stays
  // selected when the rows are rebuilt, and two rows with the same start and end are highlighted
  // together.
  const isSelected = ({ start, end }: Interval) => start === focus.startTick && end === focus.endTick
  return (
    <Table
      {...table}
      label={translate(messages.intervals)}
      isSelected={isSelected}
      onSelect={(row) => {
        // A click on the selected row clears the selection.
        if (isSelected(row)) return focus.setSelectedInterval(null, null)
        focus.setSelectedInterval(row.start, row.end)
        // The pointer is still over the clicked row, so its hover is cleared here, or the interval
        // would be both selected and hovered. `onPoint` keeps to the same rule by clearing the
        // hover over a selected row.
        focus.setHoverInterval(null, null)
      }}
      onPoint={(row) => (row && !isSelected(row) ? focus.setHoverInterval(row.start, row.end) : focus.setHoverInterval(null, null))}
    />
  )
})

/** Formats seconds as "0:07:30". */
const hoursText = (seconds: number) => formatDuration(Duration.fromMillis(1000 * seconds), 'h:mm:ss')

/** A table column for times. It formats them itself, as the table would show a time of 0 as "---". */
const timeColumn = <Row,>(id: string, heading: string, value: (row: Row) => number, textOf = hoursText): TableColumn<Row> => ({
  id,
  heading,
  value,
  text: (row) => textOf(value(row)),
})

/** A table column for paces. It's sorted by the minutes for a distance, so the fastest pace has the smallest value. */
const paceColumn = <Row,>(kind: SpeedKind, isMetric: boolean, speedOf: (row: Row) => number | null): TableColumn<Row> => ({
  id: 'pace',
  heading: messages.pace,
  // A missing speed is sorted as a speed of 0, while `text` passes the null itself on to
  // `speedText`.
  value: (row) => speedIn(kind, speedOf(row) ?? 0, isMetric),
  text: (row) => speedText(kind, speedOf(row), isMetric),
})

const title: TableColumn<Interval> = { id: 'name', heading: messages.title, value: ({ name }) => name }
/**
 * Takes the active duration from the figures, not the difference between end and start.
 */
const duration = timeColumn<Interval>('duration', messages.duration, ({ figures }) => figures.activeDuration)
const start = timeColumn<Interval>('start', messages.start, (interval) => interval.start)
const end = timeColumn<Interval>('end', messages.end, (interval) => interval.end)

/**
 * These columns need neither units nor an activity type, so one constant list serves every render.
 * Rounding happens in `value`, so sorting sees it too: 199.6 and 200.4 watts both count as 200.
 */
const rideColumns: readonly TableColumn<Interval>[] = [
  title,
  duration,
  { id: 'normalizedPower', heading: messages.normalizedPower, value: ({ normalizedPower }) => Math.round(normalizedPower) },
  { id: 'averagePower', heading: messages.power, value: ({ averagePower }) => Math.round(averagePower) },
  { id: 'averageHeartRate', heading: messages.heartRate, value: ({ averageHeartRate }) => Math.round(averageHeartRate) },
  { id: 'averageCadence', heading: messages.cadence, value: ({ averageCadence }) => Math.round(averageCadence) },
  start,
  end,
]

/**
 * Built anew from its arguments, as pace and distance depend on the units and cadence on the
 * activity type.
 */
const runColumns = (type: number, isMetric: boolean): readonly TableColumn<Interval>[] => [
  title,
  duration,
  { id: 'averagePower', heading: messages.power, value: ({ figures }) => figures.averagePower, isOptional: true },
  paceColumn('sec-per-km-mi', isMetric, ({ figures }) => figures.averageSpeed),
  { id: 'averageHeartRate', heading: messages.heartRate, value: ({ figures }) => figures.averageHeartRate },
  { id: 'averageCadence', heading: messages.cadence, value: ({ figures }) => shownCadence(figures.averageCadence, type) },
  {
    id: 'distance',
    heading: messages.distance,
    // Sorting uses the raw distance, so two runs that look equal after rounding to two decimals
    // still sort correctly.
    value: ({ figures }) => figures.distance,
    text: ({ figures }) => distanceText('km-mi', figures.distance, isMetric, { decimals: 2 }),
  },
  start,
  end,
]

/**
 * The first column sorts by the lap's id but shows its title. The other columns are all made
 * optional by the `map` at the end, so a new one belongs inside that inner list. Row types are
 * spelled out there because the return type doesn't reach through `map` to infer them.
 */
const lapColumns = (isMetric: boolean): readonly TableColumn<LapFigures>[] => [
  { id: 'lap', heading: messages.title, value: ({ id }) => id, text: (lap) => lap.title },
  ...[
    timeColumn<LapFigures>('duration', messages.duration, ({ activeDuration }) => activeDuration),
    {
      id: 'distance',
      heading: messages.distance,
      value: ({ distance }: LapFigures) => distance,
      text: ({ distance }: LapFigures) => distanceText('m-yd', distance, isMetric),
    },
    paceColumn<LapFigures>('sec-per-m-y', isMetric, ({ averageSpeed }) => averageSpeed),
    { id: 'heartRate', heading: messages.heartRate, value: ({ averageHeartRate }: LapFigures) => averageHeartRate },
    { id: 'stroke', heading: messages.stroke, value: ({ averageCadence }: LapFigures) => averageCadence },
    timeColumn<LapFigures>('start', messages.start, ({ startTick }) => startTick, minutesText),
    timeColumn<LapFigures>('end', messages.end, ({ endTick }) => endTick, minutesText),
  ].map((column) => ({ ...column, isOptional: true })),
]
