import { observer } from 'mobx-react-lite'
import { use } from 'react'
import { translate } from '../../members/locale/catalog'
import { MemberSettingService } from '../../members/member-settings'
import { DeviceSettingKey } from '../../members/setting-keys'
import type { WorkoutPlayerViewModel } from '../../player/view-model/workout-player-view-model'
import { UnstyledButton } from '../kit/buttons'
import { focusVisibleRing } from '../kit/focus'
import { ChevronDownIcon, ChevronLeftIcon, ChevronRightIcon, ChevronUpIcon } from '../kit/icons/icons'
import { kitElement } from '../kit/kit-element'
import { colorPalette, fontFamily } from '../kit/tokens'
import { ScreenServicesContext } from '../kit/window-frame/screen-services'
import { useService } from '../shell/use-view-model'
import { timeText } from './data-tiles'
import { messages, statNames } from './messages'

/** Width in pixels of the button that opens the panel with figures, beside the workout chart. */
export const arrowWidth = 16

/** Seconds that a ramp test has to last before an FTP can be estimated. */
const firstFtpAt = 480

export interface IntervalStat {
  readonly label: string
  readonly metric: number | null
  readonly automationId: string
}

/**
 * Returns average power and other figures of the current interval and of the whole ride. When an interval has ended, its figures stay until
 * the next has some.
 */
export function intervalStats(player: WorkoutPlayerViewModel, prefix: string): IntervalStat[] {
  const { currentIntervalSummary: interval, isRampTest, rollingFtpSuggestionCalculator, member } = player
  const { tss, totalKJ, normalizedPower, avgPower } = player.workoutSummary.summary
  const heartRate = member.isHeartRateShown ? statNames.intervalHeartRate : statNames.hiddenHeartRate
  const stats: [name: string, metric: number | null | undefined, id: string][] = [
    [statNames.intervalPower, interval?.averagePower, 'Power'],
    [heartRate, member.isHeartRateShown ? interval?.averageHeartRate : null, 'Hr'],
    [statNames.intervalCadence, interval?.averageCadence, 'Cadence'],
    ['TSS', tss, 'Tss'],
    [statNames.totalKilojoules, totalKJ, 'Kj'],
    ['NP', normalizedPower, 'Np'],
    [statNames.averagePower, avgPower, 'AvgPower'],
  ]
  if (isRampTest) stats.unshift([statNames.liveFtp, rollingFtpSuggestionCalculator?.suggestedFtp, 'SuggestedFtp'])
  return stats.map(([name, metric, id]) => ({
    label: translate(name),
    metric: metric ?? null,
    automationId: `${prefix}IntervalStats${id}`,
  }))
}

interface IntervalStatsProps {
  controller: WorkoutPlayerViewModel
  layout: 'default' | 'minimal' | 'group'
  /** Keeps the panel closed. */
  isDisabled?: boolean
}

const settings = {
  default: DeviceSettingKey.WorkoutPlayerUI_Default,
  minimal: DeviceSettingKey.WorkoutPlayerUI_Minimal,
  group: DeviceSettingKey.WorkoutPlayerUI_Group,
}

/**
 * Panel beside the workout chart with figures of the interval and the ride. Whether it's open is remembered for each layout of the player.
 */
export const IntervalStats = observer(({ controller, layout, isDisabled = false }: IntervalStatsProps) => {
  const service = useService(MemberSettingService)
  const { trackClick } = use(ScreenServicesContext)
  const setting = settings[layout]
  const isOpen = !isDisabled && Boolean(service.value(setting)?.showIntervalStats)
  const toggle = () => {
    trackClick('toggle_stats')
    void service.addOrUpdate(setting, { ...service.value(setting), showIntervalStats: !isOpen }, { sync: false })
  }
  const stats = isOpen ? intervalStats(controller, layout) : []
  const cells = (some: IntervalStat[]) =>
    some.map((stat) => <IntervalStatCell key={stat.automationId} controller={controller} stat={stat} />)
  if (layout !== 'default') {
    const half = Math.floor(stats.length / 2)
    const Arrow = isOpen ? ChevronLeftIcon : ChevronRightIcon
    return (
      <Panel isBeside={layout === 'group'}>
        <Rows style={{ width: isOpen ? (layout === 'group' ? besideWidth : '100%') : 0 }}>
          <Row>{cells(stats.slice(0, half))}</Row>
          <Row>{cells(stats.slice(half))}</Row>
        </Rows>
        <ArrowButton
          id={`${layout}Stats${isOpen ? 'Close' : 'Open'}Arrow`}
          aria-label={translate(messages.stats)}
          aria-expanded={isOpen}
          disabled={isDisabled}
          onClick={toggle}
        >
          <Arrow size={12} color="grey12" />
        </ArrowButton>
      </Panel>
    )
  }
  const Chevron = isOpen ? ChevronUpIcon : ChevronDownIcon
  return (
    <Strip isOpen={isOpen}>
      {isOpen && <Row>{cells(stats)}</Row>}
      <StatsButton aria-expanded={isOpen} onClick={toggle}>
        {translate(messages.stats)}
        <Chevron size={12} color="grey12" />
      </StatsButton>
    </Strip>
  )
})

const IntervalStatCell = observer(({ controller, stat }: { controller: WorkoutPlayerViewModel; stat: IntervalStat }) => {
  const { label, metric, automationId } = stat
  const { originalFtp, tickToDisplay } = controller
  const isFtp = /ftp/i.test(label)
  const remaining = firstFtpAt - (tickToDisplay ?? 0)
  const isWaiting = isFtp && !metric && remaining > 0
  return (
    <Cell id={automationId}>
      <Value>
        {isWaiting ? timeText(remaining).replace(/^0/, '') : metric || '–––'}
        {isFtp && metric !== null && metric >= originalFtp && <Better aria-label={translate(messages.betterFtp)}>▲</Better>}
      </Value>
      <Label>
        <Wide hasShort={isFtp}>{label}</Wide>
        {isFtp && <Short>FTP</Short>}
        {isWaiting && ' (ETA)'}
      </Label>
    </Cell>
  )
})

/**
 * Place for the panel with figures. When open, it's above the chart and covers no labels. When closed, only its button is left in the
 * chart's corner.
 */
const Strip = kitElement('div')<{ isOpen: boolean }>(({ isOpen }) => ({
  ...(isOpen ? { flexShrink: 0, background: colorPalette.grey1 } : { position: 'absolute', zIndex: 1, insetInlineEnd: 0 }),
  display: 'flex',
  alignItems: 'center',
  color: colorPalette.grey12,
  fontFamily,
}))

const StatsButton = kitElement(UnstyledButton)(
  {
    display: 'flex',
    flexShrink: 0,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 6,
    // Room for the button's focus ring.
    margin: 4,
    minWidth: 88,
    minHeight: 44,
    color: colorPalette.grey12,
    fontFamily,
    fontSize: 14,
    fontWeight: 600,
  },
  focusVisibleRing,
)

const Row = kitElement('div')({
  display: 'grid',
  flex: 1,
  alignContent: 'center',
  gridAutoColumns: 'minmax(0, 1fr)',
  gridAutoFlow: 'column',
  minWidth: 0,
})

/** Width in pixels of the panel with figures, where it's beside the chart in a group ride. */
const besideWidth = 408 - arrowWidth

/** Panel with figures. It covers the workout chart, unless there's room beside the chart. */
const Panel = kitElement('div')<{ isBeside: boolean }>(({ isBeside }) => ({
  ...(isBeside ? { height: '100%' } : { position: 'absolute', inset: 0 }),
  display: 'flex',
  justifyContent: 'end',
  pointerEvents: 'none',
  color: colorPalette.grey12,
  fontFamily,
}))

const Rows = kitElement('div')({
  display: 'grid',
  gridTemplateRows: '1fr 1fr',
  overflow: 'hidden',
  background: colorPalette.grey1,
  transition: 'width 200ms',
})

const ArrowButton = kitElement(UnstyledButton)(
  {
    display: 'grid',
    flexShrink: 0,
    placeItems: 'center',
    width: arrowWidth,
    pointerEvents: 'auto',
    background: colorPalette.grey4,
  },
  focusVisibleRing,
)

const Cell = kitElement('div')({ containerType: 'inline-size', minWidth: 0, textAlign: 'center', whiteSpace: 'nowrap' })
const Value = kitElement('div')({ fontSize: 20, fontWeight: 700, fontVariantNumeric: 'tabular-nums', lineHeight: 1.2 })
const Label = kitElement('div')({ fontSize: 11, color: colorPalette.grey10, lineHeight: 1.3 })
const Better = kitElement('span')({ marginInlineStart: 4, fontSize: 12, color: colorPalette.green3 })

/** Long label of a figure. In narrow cells the short label is shown instead. */
const Wide = kitElement('span')<{ hasShort: boolean }>(({ hasShort }) => hasShort && { '@container (width < 84px)': { display: 'none' } })
const Short = kitElement('span')({ '@container (width >= 84px)': { display: 'none' } })
