import { observer } from 'mobx-react-lite'
import { translate } from '../../../members/locale/catalog'
import { chartHeight } from '../../analysis/charts/base'
import { DelayedChartLoader } from '../../analysis/charts/ride'
import { WorkoutProfileChart } from '../../analysis/charts/workout'
import { kitElement } from '../../kit/kit-element'
import { Paragraph } from '../../kit/text'
import { paletteColorForMode } from '../../kit/tokens'
import { messages } from './messages'
import type { RideDetailViewModel } from './models/ride-detail'

/**
 * Chart of a ride, or of a workout that isn't ridden yet. While the ride's file is read, an empty area of the same size is shown, so that
 * nothing moves.
 */
export const ChartPlace = observer(({ model }: { model: RideDetailViewModel }) => {
  const { ftp, isRide, loading, workout, workoutData, plannedActivity } = model
  if (isRide && !loading && !workoutData?.length) {
    return (
      <Place>
        <Paragraph level="small">{translate(messages.noRideData)}</Paragraph>
      </Place>
    )
  }
  if (isRide) return <DelayedChartLoader pageViewModel={model} />
  if (!workout || workout.isOutside || plannedActivity?.isOpenRide) return null
  return <WorkoutProfileChart workout={workout} ftp={ftp} />
})

const Place = kitElement('div')(({ theme: { mode } }) => ({
  display: 'grid',
  placeItems: 'center',
  flexShrink: 0,
  height: chartHeight,
  overflow: 'hidden',
  background: paletteColorForMode('grey15', 'grey1', mode),
}))
