import { DetailsViewModelFactory } from './models/factory'
import type { ActivityViewModel } from './models/ride'
import { PostRideSurveySection } from './survey'
import { DetailsScene, sceneRide, servicesOf } from './test-details'

export const Section = () => (
  <DetailsScene width={320}>
    <PostRideSurveySection ride={servicesOf({ answer: 3 }).get(DetailsViewModelFactory).create(sceneRide()) as ActivityViewModel} />
  </DetailsScene>
)
