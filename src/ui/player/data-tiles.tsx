import { observer } from 'mobx-react-lite'
import { type CSSProperties, useState } from 'react'
import { translate } from '../../members/locale/catalog'
import { PowerDisplayMode } from '../../members/setting-keys'
import { PowerGaugeModel, playerGauge } from '../../player/view-model/power-gauge'
import type { WorkoutPlayerViewModel } from '../../player/view-model/workout-player-view-model'
import { kitElement } from '../kit/kit-element'
import { colorPalette, fontFamily } from '../kit/tokens'
import { messages } from './messages'
import { PowerGaugeBar } from './power-gauge'
import { useWorkoutPlayer } from './provider'
import type { ShownReadings } from './shown-readings'

type TileKind = 'Power' | 'IntervalTime' | 'HeartRate' | 'Target' | 'WorkoutTime' | 'Cadence'

/** The figures that the player shows during a ride, in two rows. */
const rows: readonly (readonly TileKind[])[] = [
  ['Power', 'IntervalTime', 'HeartRate'],
  ['Target', 'WorkoutTime', 'Cadence'],
]

/** Shows the figures of a ride in two rows, large enough to read from the bike, with a bar for the power between them. */
export const DataGroup = observer(() => {
  const { controller, readings } = useWorkoutPlayer()
  const [gauge] = useState(() => new PowerGaugeModel(playerGauge(shownPlayer(controller, readings))))
  const { isMinimal, isGroupWorkout } = controller
  if (isGroupWorkout) {
    return (
      <Group>
        <GroupRow>
          {groupRow.map((kind, position) => (
            <GroupTile key={kind} kind={kind} position={position} />
          ))}
        </GroupRow>
        <PowerGaugeBar viewModel={gauge} type="groupWorkout" />
      </Group>
    )
  }
  const tiles = (row: readonly TileKind[]) => (
    <Row isMinimal={isMinimal}>
      {row.map((kind) => (
        <Tile key={kind} kind={kind} isMinimal={isMinimal} />
      ))}
    </Row>
  )
  return (
    <Group>
      {tiles(rows[0]!)}
      <PowerGaugeBar viewModel={gauge} type={isMinimal ? 'small' : 'large'} />
      {tiles(rows[1]!)}
    </Group>
  )
})

/**
 * The figures of the rider's own ride in a group, in one row. The target power has no place of its own: it follows the rider's power, as in
 * "205/210".
 */
const groupRow = ['Power', 'IntervalTime', 'WorkoutTime', 'HeartRate', 'Cadence'] as const

const GroupTile = observer(({ kind, position }: { kind: TileKind; position: number }) => {
  const { controller, readings } = useWorkoutPlayer()
  const { label, value, isTime = false } = tileOf(kind, controller, readings)
  const target = kind === 'Power' ? numberText(tileOf('Target', controller, readings).value) : null
  const text = isTime ? value : numberText(value)
  const title = target === null ? translate(label) : `${translate(label)} / ${translate(messages.target)}`
  return (
    <largeTile.Box role="group" aria-label={title} data-testid={`${kind}StatGroup`} column={position}>
      <Label aria-hidden style={{ fontSize: 11 }}>
        {title}
      </Label>
      <Value id={`rideStats${position}`} hasValue={text !== missing} style={{ fontSize: 54 }}>
        {text}
        {target !== null && <span style={{ fontSize: 42 }}>/{target}</span>}
      </Value>
    </largeTile.Box>
  )
})

/** Values for the bar that shows the power. They change at the same moment as the figures around it. */
const shownPlayer = (controller: WorkoutPlayerViewModel, readings: ShownReadings): Parameters<typeof playerGauge>[0] => ({
  get ftp() {
    return controller.ftp
  },
  get currentIntervalSummary() {
    return controller.currentIntervalSummary
  },
  get tickToDisplay() {
    return controller.tickToDisplay
  },
  get targetPowerSameAsNetApp() {
    return controller.targetPowerSameAsNetApp
  },
  get deviceState() {
    return readings.state
  },
})

const Tile = observer(({ kind, isMinimal }: { kind: TileKind; isMinimal: boolean }) => {
  const { controller, readings } = useWorkoutPlayer()
  const { label, short = label, value, isTime = false } = tileOf(kind, controller, readings)
  const isPercent =
    (kind === 'Power' || kind === 'Target') &&
    controller.member.powerDisplayMode === PowerDisplayMode.PercentFtp &&
    !controller.isFTPTest &&
    controller.ftp > 0
  const text = isTime ? value : numberText(isPercent && value !== null ? Math.round((Number(value) / controller.ftp) * 100) : value)
  const position = rows.flat().indexOf(kind)
  const hasValue = text !== missing
  const View = isMinimal ? smallTile : largeTile
  return (
    <View.Box role="group" aria-label={translate(label)} data-testid={`${kind}StatGroup`} column={position % 3}>
      <View.Label aria-hidden>{translate(isMinimal ? short : label)}</View.Label>
      <View.Value id={`rideStats${position}`} hasValue={hasValue} style={{ '--figures': widthOf(`${text}`) } as CSSProperties}>
        {text}
        {isPercent && hasValue && <View.Unit>%</View.Unit>}
      </View.Value>
    </View.Box>
  )
})

interface TileContent {
  label: string
  /** Shorter label for the strip. */
  short?: string
  value: number | string | null
  isTime?: boolean
}

function tileOf(kind: TileKind, player: WorkoutPlayerViewModel, { state }: ShownReadings): TileContent {
  switch (kind) {
    case 'Power':
      return { label: messages.power, value: state.smoothedPower }
    case 'Target':
      return { label: messages.target, value: player.targetPowerSameAsNetApp.rightWatts }
    case 'IntervalTime':
      return {
        label: messages.intervalTime,
        short: messages.interval,
        value: timeText(player.displayedTicksLeftInInterval),
        isTime: true,
      }
    case 'WorkoutTime':
      return {
        label: messages.workoutTime,
        short: messages.workout,
        value: timeText(player.tickToDisplay ?? 0, true),
        isTime: true,
      }
    case 'HeartRate':
      return player.member.isHeartRateShown
        ? { label: messages.heartRate, short: messages.heart, value: state.heartRate }
        : { label: messages.hiddenHeartRate, value: null }
    case 'Cadence':
      return { label: messages.cadence, value: state.cadence }
  }
}

const missing = '---'

const numberText = (value: number | string | null) => (value === null ? missing : `${Math.floor(Number(value))}`)

/** Formats a duration in seconds as 01:15, or as 0:01:15 with `withHours`. From one hour on, hours are always shown. */
export function timeText(seconds: number | null, withHours = false): string {
  if (seconds === null) return missing
  const [hours, ...others] = [seconds / 3600, (seconds / 60) % 60, seconds % 60].map(Math.floor)
  const rest = others.map((part) => `${part}`.padStart(2, '0')).join(':')
  return hours || withHours ? `${hours}:${rest}` : rest
}

/** Estimates the width of a figure in ems. The result is a little too wide for each of the application's fonts. */
const widthOf = (text: string) => [...text].reduce((width, sign) => width + (sign === ':' ? 0.3 : 0.6), 0)

const Group = kitElement('div')({
  display: 'flex',
  flexDirection: 'column',
  height: '100%',
  overflow: 'hidden',
  containerType: 'size',
  fontFamily,
  fontVariantNumeric: 'tabular-nums',
})

/** Widths of the five columns in a group ride, chosen so that figures of 54 px fit into a window of 960 px. */
const GroupRow = kitElement('div')({ display: 'grid', gridTemplateColumns: '1.5fr 1fr 1.25fr 0.8fr 0.8fr', flex: 1, minHeight: 0 })

const Row = kitElement('div')<{ isMinimal: boolean }>({ flex: 1, display: 'flex', minHeight: 0 }, ({ isMinimal }) => ({
  justifyContent: isMinimal ? 'center' : 'stretch',
}))

const Value = kitElement('div')<{ hasValue: boolean }>(({ hasValue }) => ({
  fontWeight: 600,
  lineHeight: 1,
  whiteSpace: 'nowrap',
  color: hasValue ? colorPalette.white : colorPalette.grey7,
}))

const Label = kitElement('div')({ color: colorPalette.grey10, whiteSpace: 'nowrap' })

/**
 * Styles of the large figures. They grow with the height of the area. Only a long time in a narrow window is smaller, to fit into its
 * column.
 */
const largeTile = {
  Box: kitElement('div')<{ column: number }>({
    flex: '1 1 0',
    display: 'flex',
    flexDirection: 'column',
    alignItems: 'center',
    justifyContent: 'center',
    minWidth: 0,
  }),
  Label: kitElement(Label)({ fontSize: 'max(1.2rem, 4.7cqh)', marginBottom: '1cqh' }),
  Value: kitElement(Value)({
    position: 'relative',
    // Keeps room for three digits, so that the last digit doesn't move when 99 becomes 100.
    minWidth: '3ch',
    fontSize: 'min(25cqh, 32cqw / var(--figures))',
    textAlign: 'end',
  }),
  Unit: kitElement('span')({ position: 'absolute', insetInlineStart: '100%', marginInlineStart: '0.1875em', fontSize: '0.5em' }),
}

/** Widths in pixels of each column of small figures, and of the label in it. */
const smallWidths = [
  { tile: 136, label: 32 },
  { tile: 188, label: 43 },
  { tile: 118, label: 40 },
]

const smallTile = {
  Box: kitElement('div')<{ column: number }>(({ column }) => ({
    display: 'flex',
    alignItems: 'center',
    boxSizing: 'border-box',
    width: smallWidths[column]?.tile,
    paddingInline: 5,
    '--label': `${smallWidths[column]?.label}px`,
  })),
  Label: kitElement(Label)({ width: 'var(--label)', fontSize: 8 }),
  Value: kitElement(Value)({ flex: 1, fontSize: 34, textAlign: 'end' }),
  Unit: kitElement('span')({ marginInlineStart: '0.3em', fontSize: '0.4em' }),
}
