import { ActivityMetricType } from '../../../enums/activity'
import { MemberRole } from '../../../enums/member'
import { RecommendationReason } from '../../../enums/planning'
import { Column, Row } from '../../kit/gallery/layout'
import { ActivityCard } from './activity-card'
import { CardOrientation } from './card'
import { sceneItems, scenePlan, sceneWorkout, WithCards } from './scene-items'

const widths = {
  [CardOrientation.Landscape]: 480,
  [CardOrientation.LandscapeSmall]: 400,
  [CardOrientation.Portrait]: 180,
  [CardOrientation.PortraitLarge]: 260,
}

const nothing = () => {}

const Every = ({ orientation, width = widths[orientation] }: { orientation: CardOrientation; width?: number }) => (
  <WithCards>
    <Row style={{ alignItems: 'start' }}>
      {Object.entries(sceneItems()).map(([name, item]) => (
        <div key={name} style={{ width, maxWidth: '100%' }}>
          <ActivityCard item={item} orientation={orientation} onClick={nothing} />
        </div>
      ))}
    </Row>
  </WithCards>
)

export const Landscape = () => <Every orientation={CardOrientation.Landscape} width={460} />
export const LandscapeSmall = () => <Every orientation={CardOrientation.LandscapeSmall} />
export const Portrait = () => <Every orientation={CardOrientation.Portrait} />
export const PortraitLarge = () => <Every orientation={CardOrientation.PortraitLarge} />

/** Card of a workout that the web service recommended to the member, with the effort that they are predicted to feel. */
export const ChosenForYou = () => {
  const metrics = [{ type: ActivityMetricType.RecommendationPredictionHard, value: 0.6 }]
  const item = scenePlan({ workoutId: 7, recommendationReason: RecommendationReason.BestMatch }, { workout: sceneWorkout(), metrics })
  return (
    <WithCards roles={[MemberRole.RpeModelRecommendation]}>
      <Row style={{ alignItems: 'start' }}>
        {Object.entries(widths).map(([orientation, width]) => (
          <div key={orientation} style={{ width }}>
            <ActivityCard item={item} orientation={Number(orientation)} onClick={nothing} />
          </div>
        ))}
      </Row>
    </WithCards>
  )
}

export const German = () => (
  <Column>
    <Every orientation={CardOrientation.LandscapeSmall} />
    <Every orientation={CardOrientation.Portrait} />
  </Column>
)
