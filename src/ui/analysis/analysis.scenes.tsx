import type { ReactNode } from 'react'
import { kitElement } from '../kit/kit-element'
import { RideAnalysisChart } from './charts/ride'
import { LapsTable, RideIntervalsTable, RunIntervalsTable } from './intervals'
import { insideRide, outsideRide, sceneRide, sceneRun, sceneSwim } from './scene-activities'

const rides = {
  short: sceneRide(insideRide(20)),
  hour: sceneRide(insideRide(60)),
  long: sceneRide(insideRide(300)),
  endless: sceneRide(insideRide(720)),
  outside: sceneRide(outsideRide(180)),
}
rides.hour.setSelectedInterval(600, 630)
rides.endless.setHoverInterval(600, 630)

const [run, swim] = [sceneRun(), sceneSwim()]
run.setSelectedInterval(300, 600)

/** As wide as the panel of an activity. */
const Panel = ({ children }: { children: ReactNode }) => <Column>{children}</Column>
const Column = kitElement('div')({ display: 'grid', gap: 16, width: 480, margin: -24, padding: '24px 0' })

export const RideCharts = () => (
  <Panel>
    {Object.entries(rides).map(([name, ride]) => (
      <RideAnalysisChart key={name} pageViewModel={ride} />
    ))}
  </Panel>
)

const intervalsOf = (ride: (typeof rides)['hour']) =>
  Object.assign(ride, { workoutData: ride.rideData.workoutData, intervals: ride.rideData.intervalData })

export const Tables = () => (
  <Panel>
    <RideIntervalsTable pageViewModel={intervalsOf(rides.hour)} />
    <RunIntervalsTable pageViewModel={run} />
    <LapsTable pageViewModel={swim} />
  </Panel>
)
