import { use } from 'react'
import { kitElement } from '../kit/kit-element'
import { WorkoutPlayerChart, type WorkoutPlayerChartProps } from './chart'
import { sceneRide } from './scene-ride'

const rides = {
  waiting: sceneRide(0),
  running: sceneRide(1640),
  paused: sceneRide(1640).then((ride) => {
    ride.player.pause()
    ride.player.requestSeek(1500, true)
    return ride
  }),
  minimal: sceneRide(1640).then((ride) => {
    ride.player.toggleMinimalMode()
    return ride
  }),
}

const Chart = ({ ride, ...props }: Omit<WorkoutPlayerChartProps, 'controller'> & { ride: keyof typeof rides }) => (
  <WorkoutPlayerChart controller={use(rides[ride]).player} {...props} />
)

const Stack = kitElement('div')({ display: 'flex', flexDirection: 'column', gap: 16, margin: -24 })

/** The workout chart as it looks in a window of 960 × 640. */
export const SmallWindow = () => (
  <Stack>
    <Chart ride="running" width={960} height={300} largeFont automationId="running" />
    <Chart ride="paused" width={960} height={300} largeFont automationId="paused" />
    <Chart ride="waiting" width={960} height={300} largeFont automationId="waiting" />
  </Stack>
)

/** The workout chart as it looks in a window of 1920 × 1080. */
export const LargeWindow = () => <Chart ride="running" width={1920} height={560} largeFont />

/** Both workout charts as they look while the window is only a strip at the lower edge of the screen. */
export const Strip = () => (
  <div style={{ display: 'flex', gap: 8, margin: -24 }}>
    <Chart ride="minimal" width={400} height={94} />
    <Chart ride="minimal" width={400} height={94} isIntervalChart />
  </div>
)
