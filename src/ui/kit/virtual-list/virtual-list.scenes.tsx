/*
 * Shows the sample list with equal rows, and with measured rows, starting at index 500 between
 * extra content.
 */
import { Paragraph } from '../text'
import { WorkoutList } from './test-list'

export const TwentyThousandRows = () => <WorkoutList />

export const RowsOfDifferentHeight = () => (
  <WorkoutList
    dynamicItemHeight
    defaultFirstVisibleIndex={500}
    topContent={() => <Paragraph weight="bold">Workouts</Paragraph>}
    bottomContent={() => <Paragraph>That's all.</Paragraph>}
  />
)
