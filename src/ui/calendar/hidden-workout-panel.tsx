import { observer } from 'mobx-react-lite'
import { formatDuration } from '../../domain/helpers/dates'
import { trainingZoneNames } from '../../domain/progression/zones'
import { workoutTypeLabel } from '../../domain/workouts/workout-type-label'
import { translate } from '../../members/locale/catalog'
import { numberText } from '../../members/locale/number-text'
import type { PlannedActivity } from '../../planning/planned-activity'
import { FormattedText } from '../kit/formatted-text'
import { kitElement } from '../kit/kit-element'
import { ScrollBox } from '../kit/scroll-box'
import { SidePanelHeading } from '../kit/side-panel/panel-heading'
import { Heading, Paragraph } from '../kit/text'
import { paletteColorForMode } from '../kit/tokens'
import { svgAddress } from './cards/pictures'
import { workoutTypeDescription } from './cards/workout-kinds/descriptions'
import { workoutKindSvg } from './cards/workout-kinds/drawings'
import { workoutTypeZoneKey } from './cards/workout-kinds/kinds'
import { figureNames, messages } from './details/messages'
import { FigureGrid, MetricTile } from './details/sections/figures'
import { DetailSection } from './details/sections/section'

interface UnrevealedWorkoutDetailsPanelProps {
  activity: PlannedActivity
  /** Date of the workout as text. */
  date: string
  isOutside: boolean
}

/**
 * Details panel of a workout that the member may see only on its day. Until then, it shows the kind of workout, what that trains, and
 * roughly how hard it is.
 */
export const UnrevealedWorkoutDetailsPanel = observer(({ activity, date, isOutside }: UnrevealedWorkoutDetailsPanelProps) => {
  if (!activity.aiWorkoutDetails) return null
  const { duration, intensityFactor, tss, profileId, progressionId } = activity.aiWorkoutDetails
  const zone = trainingZoneNames(progressionId)
  const type = workoutTypeLabel(profileId)
  const kind = workoutTypeZoneKey(profileId, progressionId)
  const load = 5 * Math.round((tss ?? 0) / 5)
  const intensity = 0.05 * Math.round(intensityFactor / 0.05)
  return (
    <>
      <SidePanelHeading icon="logo-badge" headline={translate(messages.workoutDetails)} />
      <Kind>
        {zone && (
          <Heading level={4} tag="h3">
            {zone}
          </Heading>
        )}
        {type && (
          <Heading level={5} tag="p">
            {type}
          </Heading>
        )}
        {kind && <Picture src={svgAddress(workoutKindSvg(kind, isOutside))} alt="" />}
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
              {intensity > 0 && <MetricTile label={translate(figureNames.intensityFactor)} value={numberText(intensity, 2)} />}
            </FigureGrid>
            <Description kind={kind} />
          </Facts>
        </ScrollBox>
      </Body>
    </>
  )
})

const Description = observer(({ kind }: { kind: string | undefined }) => {
  const texts = workoutTypeDescription(kind)
  if (!texts) return null
  const benefits = [
    [texts.first, texts.firstText],
    [texts.second, texts.secondText],
    [texts.third, texts.thirdText],
  ] as const
  return (
    <>
      <DetailSection headline={translate(texts.title)} html={translate(texts.text)} />
      <DetailSection headline={translate(texts.goalTitle)} html={translate(texts.goal)} />
      <div>
        <Paragraph level="small" weight="bold">
          {translate(messages.keyBenefits)}
        </Paragraph>
        <Benefits>
          {benefits.map(([name, text]) => (
            <Paragraph key={name} tag="li" level="small">
              <b>{translate(name)}</b> {translate(text)}
            </Paragraph>
          ))}
        </Benefits>
      </div>
      {texts.closing && <FormattedText level="small" html={translate(texts.closing)} />}
    </>
  )
})

/** Upper part of the panel, with the picture for the workout's kind. In a low window, it shrinks before the texts below do. */
const Kind = kitElement('div')(({ theme: { mode } }) => ({
  display: 'flex',
  flexDirection: 'column',
  flex: '0 1000 400px',
  minHeight: 'min-content',
  paddingTop: 24,
  '& > :not(img)': { paddingInline: 24 },
  '& > p': { marginBottom: 16 },
  background: paletteColorForMode('grey14', 'grey2', mode),
}))

const Picture = kitElement('img')({ flexShrink: 0, width: '100%', height: 170, marginTop: 'auto' })

const Body = kitElement('div')({ flex: '1 1 240px', minHeight: 0 })
const Facts = kitElement('div')({ display: 'grid', gap: 20, padding: '16px 24px 24px' })
const Benefits = kitElement('ul')({ display: 'grid', gap: 4, margin: '8px 0 0', paddingInlineStart: 20 })
