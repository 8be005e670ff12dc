import { observer } from 'mobx-react-lite'
import { formatDuration } from '../../domain/helpers/dates'
import { trainingZoneNames } from '../../domain/progression/zones'
import { workoutTypeLabel } from '../../domain/workouts/workout-type-label'
import { displayLanguage, translate } from '../../members/locale/catalog'
import type { PlannedActivity } from '../../planning/planned-activity'
import { kitElement } from '../kit/kit-element'
import { ScrollBox } from '../kit/scroll-box'
import { SidePanelHeading } from '../kit/side-panel/panel-heading'
import { Heading, Paragraph } from '../kit/text'
import { paletteColorForMode } from '../kit/tokens'
import { figureNames, messages } from './details/messages'
import { FigureGrid, MetricTile } from './details/sections/figures'

interface UnrevealedWorkoutDetailsPanelProps {
  activity: PlannedActivity
  /** When it is, as the member reads it. */
  date: string
}

/** What a member may know of a workout that is still to be revealed: its kind, and roughly how hard it is. */
export const UnrevealedWorkoutDetailsPanel = observer(({ activity, date }: UnrevealedWorkoutDetailsPanelProps) => {
  if (!activity.aiWorkoutDetails) return null
  const { duration, intensityFactor, tss, profileId, progressionId } = activity.aiWorkoutDetails
  const load = 5 * Math.round((tss ?? 0) / 5)
  const intensity = 0.05 * Math.round(intensityFactor / 0.05)
  const hundredths = { minimumFractionDigits: 2, maximumFractionDigits: 2 }
  return (
    <>
      <SidePanelHeading icon="logo-badge" headline={translate(messages.workoutDetails)} />
      <Kind>
        <Heading level={4} tag="h3">
          {trainingZoneNames(progressionId)}
        </Heading>
        <Heading level={5} tag="p">
          {workoutTypeLabel(profileId)}
        </Heading>
      </Kind>
      <Body>
        <ScrollBox>
          <Facts>
            <Paragraph level="small">
              <b>{translate(messages.scheduled)}</b> {date}
            </Paragraph>
            <FigureGrid>
              <MetricTile label={translate(figureNames.duration)} value={formatDuration(duration)} />
              {load > 0 && <MetricTile label={translate(figureNames.tss)} value={load} />}
              {intensity > 0 && (
                <MetricTile
                  label={translate(figureNames.intensityFactor)}
                  value={intensity.toLocaleString(displayLanguage(), hundredths)}
                />
              )}
            </FigureGrid>
          </Facts>
        </ScrollBox>
      </Body>
    </>
  )
})

const Kind = kitElement('div')(({ theme: { mode } }) => ({
  flexShrink: 0,
  minHeight: 68,
  padding: 24,
  background: paletteColorForMode('grey14', 'grey2', mode),
}))

const Body = kitElement('div')({ flex: 1, minHeight: 0 })
const Facts = kitElement('div')({ display: 'grid', gap: 20, padding: '16px 24px 24px' })
