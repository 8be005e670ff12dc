/*
 * Draws sample cards for the component gallery from fixed figures. Each exported scene renders
 * `One`, which puts together a whole card from its parts and lets a scene change the look, title,
 * picture and sources. The scenes that compare layouts go through the keys of `widths`, so an
 * orientation without an entry there would be missing from them.
 */
import { RacePriority } from '../../../enums/calendar'
import { ExternalService } from '../../../enums/services'
import { Column, Row } from '../../kit/gallery/layout'
import chart from '../../kit/pictures/chart-placeholder.svg'
import map from '../../kit/pictures/map-placeholder.svg'
import { Card, CardOrientation, type CardProps } from './card'
import { cardMetaLines, WorkoutCardVariant } from './figures'

/**
 * Pixels for a sample card in each orientation. The landscape ones need more, because their
 * picture stands beside the text: 180 of the 560 pixels go to the picture alone.
 */
const widths = {
  [CardOrientation.Landscape]: 560,
  [CardOrientation.LandscapeSmall]: 440,
  [CardOrientation.Portrait]: 180,
  [CardOrientation.PortraitLarge]: 260,
}

const figures = {
  duration: { hh: '01', mm: '30', ss: '00' },
  tss: 92,
  potentialTss: 88,
  intensityFactor: '0.79',
  potentialIntensityFactor: '0.77',
  kj: 1012,
  potentialKj: 980,
  normalizedPower: 213,
  distance: '42.20',
  speed: 31.4,
  isMetric: true,
}

interface OneProps extends Partial<CardProps> {
  title?: string
  picture?: string
  sources?: readonly ExternalService[]
}

/**
 * `look` is spread after the defaults, so a scene can replace the variant, but a `style` passed in
 * it would also replace the width set here.
 */
const One = ({ title = 'Crow Ridge +2', picture, sources, orientation = CardOrientation.LandscapeSmall, ...look }: OneProps) => (
  <Card
    variant={WorkoutCardVariant.Workout}
    orientation={orientation}
    onClick={() => {}}
    style={{ width: widths[orientation], maxWidth: '100%' }}
    {...look}
  >
    <Card.Main>
      <Card.Image src={picture} isMap={picture === map}>
        <Card.OverlayIcons source={sources} />
      </Card.Image>
      <Card.Body>
        <Card.BodyTopRow>
          <Card.Title>{title}</Card.Title>
          <Card.Icons />
        </Card.BodyTopRow>
        <Card.BodyMiddleRow>
          <Card.Meta progressionName="Sweet Spot" progressionLevel={4.5} progressionLevelPlanned={5} />
        </Card.BodyMiddleRow>
        <Card.BodyBottomRow>
          <Card.Data data={cardMetaLines(figures)} />
        </Card.BodyBottomRow>
      </Card.Body>
    </Card.Main>
  </Card>
)

/**
 * Object keys are strings, so `Number` turns "0" back into the enum's value 0.
 */
const orientations = Object.keys(widths).map(Number) as CardOrientation[]

export const Shapes = () => (
  <Row style={{ alignItems: 'start' }}>
    {orientations.map((orientation) => (
      <Column key={orientation}>
        <One orientation={orientation} picture={chart} isCompleted />
        <One orientation={orientation} picture={map} sources={[ExternalService.Garmin]} variant={WorkoutCardVariant.OutsideWorkout} />
        <One orientation={orientation} title="Lake Loop" variant={WorkoutCardVariant.Race} racePriority={RacePriority.A} />
      </Column>
    ))}
  </Row>
)

export const Skipped = () => <One picture={chart} isSkipped />

/**
 * The long compound word offers no place for a line break, so the title has to be cut off within
 * its row in each layout.
 */
export const German = () => (
  <Row style={{ alignItems: 'start' }}>
    {orientations.map((orientation) => (
      <One key={orientation} orientation={orientation} title="Schwellenleistungsausdauertraining im Hügelland" picture={chart} />
    ))}
  </Row>
)
