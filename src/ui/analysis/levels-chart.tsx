/*
 * Draws a row for each training zone, with a thin bar for the workout over a thicker one for the
 * member's own level, and optionally a line at the target. The state from `useZoneTooltip`
 * connects the parts: handlers on the bars set the zone, which dims the other rows and selects the
 * data for the tooltip. Whether the chart shows a ride or a coming workout decides the legend's
 * labels and the tooltip's lines. The member's own bars disappear only for a ride seen with the
 * scoring role.
 */
import { observer } from 'mobx-react-lite'
import { roundLevel, type ZoneLevelRow } from '../../domain/progression/zones'
import { ProgressionId } from '../../enums/progression'
import { translate } from '../../members/locale/catalog'
import { kitElement } from '../kit/kit-element'
import { chartHeight, Dimmable, LevelBar, LevelChart, LevelLine } from '../kit/levels/level-chart'
import { formatLevel, formatLevelChange } from '../kit/levels/level-texts'
import { ProgressionsChartLegend } from '../kit/levels/progressions-chart-legend'
import { workoutLevelsLayout } from '../kit/levels/workout-progressions-chart'
import { useZoneTooltip, ZoneTooltip } from '../kit/levels/zone-tooltip'
import { LoadingSpinner } from '../kit/spinner'
import { Heading, Paragraph } from '../kit/text'
import { currentTheme } from '../kit/theme/theme'
import { colorPalette, paletteColorForMode } from '../kit/tokens'
import { BasedOnFtpLabel } from '../postride/levels-panel'
import { levelMessages as messages } from './messages'

interface ProgressionLevelsChartProps {
  /**
   * May contain a row for Sprint, which the chart leaves out.
   */
  data: readonly ZoneLevelRow[]
  /** True if the chart shows levels reached in a ride, false for the levels of a workout to come. */
  isRide?: boolean
  /** Marks in each training zone the level that the workout asked for. */
  showWorkoutTarget?: boolean
  /**
   * Applies to rides only. If false, the tooltip drops the target line and the level is labelled
   * "Workout Level" instead of "Completed Work".
   */
  showAchievedLevels?: boolean
  /** Leaves out the member's own levels if the chart shows a ride. */
  hasWorkoutScoringRole?: boolean
  /**
   * Puts a spinner in place of the chart, while the heading and legend stay.
   */
  isLoading?: boolean
  /** The FTP in watts from which the levels were calculated. */
  ftpValue?: number
}

/** A chart of the levels of a workout or a ride in each training zone, compared with the member's own levels. */
export const ProgressionLevelsChart = observer(function ProgressionLevelsChart(props: ProgressionLevelsChartProps) {
  const { isRide = false, showWorkoutTarget = false, showAchievedLevels = true, hasWorkoutScoringRole = false, isLoading, ftpValue } = props
  const { mode } = currentTheme()
  const tooltip = useZoneTooltip()
  // Filtering comes first, so that the rows, the layout and the tooltip all work with the same
  // zones.
  const data = props.data.filter(({ progressionId }) => progressionId !== ProgressionId.Sprint)
  // Each entry carries its source `row` along, as the drawing function below needs levels that the
  // chart's own fields don't include. While the tooltip is open for Threshold, Tempo is dimmed and
  // Threshold isn't; with no open zone, nothing is dimmed.
  const rows = data.map((row) => ({
    row,
    progressionId: row.progressionId,
    name: row.zoneName,
    level: row.workoutLevel,
    isDimmed: tooltip.zone !== undefined && tooltip.zone !== row.progressionId,
  }))
  // Both conditions are needed: the role alone doesn't hide own levels for a workout to come.
  const hasOwnLevels = !(isRide && hasWorkoutScoringRole)
  // Undefined while no zone is pointed at, which keeps the tooltip closed.
  const open = data.find(({ progressionId }) => progressionId === tooltip.zone)
  const achieved = showAchievedLevels ? messages.completedWork : messages.workoutLevel
  return (
    <Frame>
      <Header>
        {ftpValue ? (
          <BasedOnFtpLabel ftp={ftpValue} />
        ) : (
          <Heading level={8} tag="h3">
            {translate(messages.workoutLevels)}
          </Heading>
        )}
        <ProgressionsChartLegend
          keyGap={16}
          showAdjusted={hasOwnLevels}
          adjustedLabel={translate(messages.currentLevel)}
          showNewLevel
          showNewLevelLabel={translate(isRide ? achieved : messages.workoutTarget)}
          showWorkoutTarget={showWorkoutTarget}
          workoutTargetLabel={translate(messages.workoutTarget)}
        />
      </Header>
      {isLoading ? (
        <Loading>
          <LoadingSpinner />
        </Loading>
      ) : (
        <LevelChart rows={rows} {...workoutLevelsLayout(data)}>
          {({ row, isDimmed }, { x, barHeight, height }) => {
            const own = x(row.beforeWorkoutLevel)
            const workout = x(row.workoutLevel)
            // The workout's bar is centred on the member's by its `y`. For example, with a height
            // of 50 and a bar height of 40, it's 16.2 thick and starts at 11.9, which leaves 11.9
            // below it too. It has to come after the wider bar, as later SVG shapes are painted on
            // top.
            const thin = 0.324 * height
            // Both bars share these handlers, so pointing at either opens the tooltip of the same
            // zone. The target line has none.
            const handlers = tooltip.handlersOf(row.progressionId)
            return (
              <Dimmable isDimmed={isDimmed}>
                {hasOwnLevels && (
                  <LevelBar from={own} to={own} height={barHeight} fill={paletteColorForMode('grey11', 'grey6', mode)} {...handlers} />
                )}
                <LevelBar from={workout} to={workout} y={(barHeight - thin) / 2} height={thin} fill={colorPalette.red3} {...handlers} />
                {showWorkoutTarget && row.workoutTarget > 0 && (
                  <LevelLine
                    at={x(roundLevel(row.workoutTarget))}
                    color={paletteColorForMode('grey2', 'grey14', mode)}
                    height={height}
                    barHeight={barHeight}
                  />
                )}
              </Dimmable>
            )
          }}
        </LevelChart>
      )}
      {open && (
        <ZoneTooltip position={tooltip.position} zoneName={open.zoneName} placement="top-start">
          {isRide ? (
            <>
              {showAchievedLevels && <Line label={messages.workoutTarget} mark="line" level={open.workoutTarget} />}
              <Line label={achieved} mark="red3" level={open.workoutLevel} />
            </>
          ) : (
            <>
              <Line label={messages.currentLevel} mark="grey6" level={open.beforeWorkoutLevel} />
              <Line label={messages.workoutTarget} mark="red3" level={open.workoutLevel} />
              {open.delta > 0 && <Line label={messages.expectedIncrease} mark="grey8" level={open.delta} isChange />}
            </>
          )}
        </ZoneTooltip>
      )}
    </Frame>
  )
})

interface LineProps {
  /** The label's text before translation. */
  label: string
  /**
   * Names a colour of the palette for a square mark, except for "line", which gives a narrow
   * stroke like the target line in the chart.
   */
  mark: 'red3' | 'grey6' | 'grey8' | 'line'
  level: number
  isChange?: boolean
}

const Line = ({ label, mark, level, isChange = false }: LineProps) => {
  const { mode, locale } = currentTheme()
  // The order of the checks matters: a change is formatted with its sign, as in "+0.7", before
  // zero is considered. Otherwise 5.2 becomes "5.2", and 0 becomes dashes because it means no
  // level.
  const text = isChange ? formatLevelChange(level, locale) : level ? formatLevel(level, locale) : '– –'
  return (
    <Paragraph level="small" style={{ display: 'flex', alignItems: 'center', gap: 8 }}>
      <Mark
        style={
          mark === 'line' ? { width: 2, background: paletteColorForMode('grey2', 'grey14', mode) } : { background: colorPalette[mark] }
        }
      />
      {translate(label)}:
      <b style={{ color: isChange ? paletteColorForMode('green1', 'green3', mode) : paletteColorForMode('black', 'white', mode) }}>
        {text}
      </b>
    </Paragraph>
  )
}

/**
 * A square by default. The "line" mark overrides the width with 2 and keeps the height of 12.
 */
const Mark = kitElement('span')({ width: 12, height: 12 })
const Frame = kitElement('div')({ marginBlock: 60 })
const Header = kitElement('div')({
  display: 'flex',
  flexWrap: 'wrap',
  alignItems: 'end',
  justifyContent: 'space-between',
  gap: '4px 16px',
  marginBottom: 12,
})
/**
 * Both sizes derive from `chartHeight`, so the spinner's place follows any change to the chart's
 * height.
 */
const Loading = kitElement('div')({ display: 'grid', justifyContent: 'center', height: 0.7 * chartHeight, paddingTop: 0.3 * chartHeight })
