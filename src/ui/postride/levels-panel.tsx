import { observer } from 'mobx-react-lite'
import { type ReactNode, useEffect } from 'react'
import { type ProjectedLevel, roundLevel, type ZoneLevelRow } from '../../domain/progression/zones'
import { MemberRole } from '../../enums/member'
import { ProgressionId } from '../../enums/progression'
import { translate } from '../../members/locale/catalog'
import { TimeIcon } from '../kit/icons/icons'
import { kitElement } from '../kit/kit-element'
import { type ProgressionChartDatum, ProgressionsChart } from '../kit/levels/progressions-chart'
import { ProgressionsChartLegend } from '../kit/levels/progressions-chart-legend'
import { WorkoutProgressionsChart } from '../kit/levels/workout-progressions-chart'
import { LoadingSpinner } from '../kit/spinner'
import { Heading, Paragraph } from '../kit/text'
import { paletteColorForMode } from '../kit/tokens'
import { useRoles } from '../shell/hooks'
import { messages } from './messages'

/** Height in pixels of the chart of levels with its header. Messages in place of the chart have the same height. */
const height = 312

export const BasedOnFtpLabel = observer(({ ftp }: { ftp: number }) => (
  <Paragraph level="micro">{translate(messages.basedOnFtp, { ftp })}</Paragraph>
))

export const RiderLevelsFtpHeader = observer(({ ftp }: { ftp: number }) => (
  <div>
    <Paragraph weight="bold">{translate(messages.riderLevels)}</Paragraph>
    <BasedOnFtpLabel ftp={ftp} />
  </div>
))

interface WorkoutLevelsPanelProps {
  data: readonly ZoneLevelRow[]
  showWorkoutTarget?: boolean
  isLoading?: boolean
  /** FTP in watts. */
  ftpValue?: number
}

/** Chart of the rider's levels in the training zones after a workout, beside the level that the workout aims at in each zone. */
export const WorkoutLevelsPanel = observer(({ data, showWorkoutTarget = false, isLoading = false, ftpValue }: WorkoutLevelsPanelProps) => (
  <div>
    <Header>
      {ftpValue === undefined ? (
        <Heading level={8} tag="h2">
          {translate(messages.workoutLevels)}
        </Heading>
      ) : (
        <BasedOnFtpLabel ftp={ftpValue} />
      )}
      <LevelAndTarget />
    </Header>
    {isLoading ? (
      <Middle>
        <LoadingSpinner />
      </Middle>
    ) : (
      <WorkoutProgressionsChart data={data} showWorkoutTarget={showWorkoutTarget} />
    )}
  </div>
))

interface ProgressionLevelsPanelProps {
  isLoading: boolean
  /** Called when the chart has been visible for a moment. */
  onLoaded?: () => void
  projectedProgressionLevels?: readonly ProjectedLevel[] | null
  /** Shows the rider's levels before the ride beside the new ones. */
  showInitial: boolean
  showLegend?: boolean
  /** FTP in watts. */
  ftpValue: number
  showWorkoutTarget?: boolean
  showCurrentLevelLines?: boolean
}

/** Chart of how a ride or a new FTP changes the rider's levels in the training zones. Only zones that change are highlighted. */
export const ProgressionLevelsPanel = observer((props: ProgressionLevelsPanelProps) => {
  const { isLoading, onLoaded, projectedProgressionLevels, showInitial, ftpValue } = props
  const { showLegend = true, showWorkoutTarget = false, showCurrentLevelLines = true } = props
  const isScored = useRoles().has(MemberRole.WorkoutScoring, { admin: false })
  // biome-ignore lint/correctness/useExhaustiveDependencies: once.
  useEffect(() => {
    const timer = setTimeout(() => onLoaded?.(), showInitial ? 1500 : 500)
    return () => clearTimeout(timer)
  }, [])
  if (isLoading) {
    return (
      <Middle role="status">
        <LoadingSpinner isDecorative />
        <Heading level={6} tag="p">
          {translate(messages.analyzingFitness)}
        </Heading>
      </Middle>
    )
  }
  if (!projectedProgressionLevels?.length) {
    return (
      <Delayed>
        <TimeIcon size={32} />
        <Heading level={6} tag="p">
          {translate(messages.takingLonger)}
        </Heading>
        <Paragraph>{translate(messages.takingLongerText)}</Paragraph>
      </Delayed>
    )
  }
  return (
    <div>
      <Header>
        <RiderLevelsFtpHeader ftp={ftpValue} />
        {showLegend && (showWorkoutTarget ? <LevelAndTarget /> : <NewLevels showInitial={showInitial} />)}
      </Header>
      <ProgressionsChart
        data={toProgressionChartRows(projectedProgressionLevels, hasChanged, isScored)}
        hasInitialLevels={showInitial}
        showWorkoutTarget={showWorkoutTarget}
        showCurrentLevelLines={showCurrentLevelLines}
      />
    </div>
  )
})

export const toProgressionChartRows = (
  levels: readonly ProjectedLevel[],
  isHighlighted: (level: ProjectedLevel) => boolean = () => false,
  isWithoutSprint = false,
): ProgressionChartDatum[] =>
  levels
    .filter(({ progressionId }) => !(isWithoutSprint && progressionId === ProgressionId.Sprint))
    .map((level) => ({
      progressionId: level.progressionId,
      initialLevel: level.previousDisplayLevel,
      currentLevel: level.displayFinalLevel,
      projectedLevel: 0,
      highlighted: isHighlighted(level),
      workoutTarget: level.workoutTarget || undefined,
    }))

const hasChanged = ({ previousDisplayLevel, displayFinalLevel }: ProjectedLevel) =>
  roundLevel(displayFinalLevel - previousDisplayLevel) !== 0

const LevelAndTarget = observer(() => (
  <ProgressionsChartLegend
    keyGap={20}
    showNewLevel
    showNewLevelLabel={translate(messages.level)}
    showWorkoutTarget
    workoutTargetLabel={translate(messages.target)}
  />
))

const NewLevels = observer(({ showInitial }: { showInitial: boolean }) => (
  <ProgressionsChartLegend
    keyGap={20}
    showNewLevel
    showNewLevelLabel={translate(showInitial ? messages.newLevel : messages.level)}
    showAdjusted={showInitial}
    adjustedLabel={translate(messages.adjustment)}
  />
))

const Header = kitElement('div')<{ children: ReactNode }>({
  display: 'flex',
  flexWrap: 'wrap',
  alignItems: 'end',
  justifyContent: 'space-between',
  gap: '4px 20px',
  marginBottom: 12,
})

const Middle = kitElement('div')({
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  justifyContent: 'center',
  gap: 16,
  minHeight: height,
})

const Delayed = kitElement(Middle)(({ theme: { mode } }) => ({
  boxSizing: 'border-box',
  padding: 24,
  border: `1px solid ${paletteColorForMode('grey13', 'grey6', mode)}`,
  borderRadius: 4,
  textAlign: 'center',
}))
