import { MemberRole } from '../../../enums/member'
import { ActivityDetailsPanel } from '../../calendar/details/panel'
import { DetailsScene, scenePlan } from '../../calendar/details/test-details'
import { Row } from '../../kit/gallery/layout'
import { kitElement } from '../../kit/kit-element'
import { WorkoutDetailsView } from '../../shell/addresses'
import { AlternateWorkoutDetails } from './details'
import { alternateServices, original, others } from './test-alternates'

/** A row for two side panels. It makes the page of the component gallery wide enough for both. */
const Pair = kitElement(Row)({ flexWrap: 'nowrap', marginBottom: 24, 'main:has(&)': { minWidth: 'max-content' } })

const listOf = (find: Parameters<typeof alternateServices>[0], height?: number) => (
  <DetailsScene services={alternateServices(find)} height={height}>
    <ActivityDetailsPanel item={scenePlan({}, { workout: original })} initialView={WorkoutDetailsView.Alternates} />
  </DetailsScene>
)

export const List = () => (
  <Pair>
    {listOf(async () => others, 800)}
    <DetailsScene services={alternateServices(async () => [])} width={320} roles={[MemberRole.WorkoutLevelsV2EarlyAccess]} height={800}>
      <AlternateWorkoutDetails alternate={others[1]!} original={original} plannedActivity={null} />
    </DetailsScene>
  </Pair>
)

export const NothingFoundAndFailure = () => (
  <Pair>
    {listOf(async () => [])}
    {listOf(() => Promise.reject(new Error('503')))}
  </Pair>
)

export const German = () => (
  <>
    <List />
    <NothingFoundAndFailure />
  </>
)
