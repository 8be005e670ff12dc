import { Card, CardOrientation } from '../../calendar/cards/card'
import { WorkoutCardVariant } from '../../calendar/cards/figures'
import { Column, Narrow, Row } from '../../kit/gallery/layout'
import chart from '../../kit/pictures/chart-placeholder.svg'
import { AdaptationPending, RestDayCard } from './cards'
import { RevealAnimation } from './reveal-animation'

const nothing = () => {}
const widths = { [CardOrientation.Landscape]: 560, [CardOrientation.LandscapeSmall]: 440, [CardOrientation.Portrait]: 180 }

const Under = ({ orientation, isRevealing }: { orientation: keyof typeof widths; isRevealing?: boolean }) => (
  <div style={{ position: 'relative', width: widths[orientation] }}>
    <Card variant={WorkoutCardVariant.Workout} orientation={orientation}>
      <Card.Main>
        <Card.Image src={chart} />
        <Card.Body>
          <Card.Title>Crow Ridge +2</Card.Title>
          <Card.Meta>Sweet Spot 4.5</Card.Meta>
        </Card.Body>
      </Card.Main>
    </Card>
    {isRevealing ? <RevealAnimation orientation={orientation} /> : <AdaptationPending onClick={nothing} />}
  </div>
)

const { Landscape, LandscapeSmall, Portrait } = CardOrientation

/** Cards of planned workouts for which the web service proposes a change. An overlay on each card says so. */
export const Marks = () => (
  <Row style={{ alignItems: 'start' }}>
    {([Landscape, LandscapeSmall, Portrait] as const).map((orientation) => (
      <Column key={orientation}>
        <Under orientation={orientation} />
        <Under orientation={orientation} isRevealing />
      </Column>
    ))}
  </Row>
)

export const RestDays = () => (
  <Row style={{ alignItems: 'start' }}>
    <Narrow>
      <RestDayCard />
    </Narrow>
    <Narrow>
      <RestDayCard isRecommended onClick={nothing} />
    </Narrow>
    <div style={{ width: 440 }}>
      <RestDayCard isLying isRecommended hasReason onClick={nothing} />
    </div>
  </Row>
)

export const German = () => (
  <>
    <Marks />
    <RestDays />
  </>
)
