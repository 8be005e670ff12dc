import type { ReactNode } from 'react'
import { levelRowsFromWorkoutLevels } from '../../domain/progression/zones'
import { ProgressionId } from '../../enums/progression'
import { kitElement } from '../kit/kit-element'
import { ActivityAnalysisChart, ActivityChartLoader } from './charts/activity'
import { RideAnalysisChart } from './charts/ride'
import { WorkoutProfileChart } from './charts/workout'
import { LapsTable, RideIntervalsTable, RunIntervalsTable } from './intervals'
import { ProgressionLevelsChart } from './levels-chart'
import { insideRide, outsideRide, sceneRide, sceneRun, sceneSwim } from './scene-activities'

const { Endurance, Tempo, SweetSpot, Threshold, VO2Max, Anaerobic } = ProgressionId

const hour = insideRide(60)
const rides = {
  short: sceneRide(insideRide(20)),
  hour: sceneRide(hour),
  long: sceneRide(insideRide(300)),
  endless: sceneRide(insideRide(720)),
  outside: sceneRide(outsideRide(180)),
}
rides.hour.setSelectedInterval(600, 630)
rides.endless.setHoverInterval(600, 630)

const run = sceneRun()
const swim = sceneSwim()
run.setSelectedInterval(300, 600)

/** A column as wide as the side panel that shows an activity. */
const Panel = ({ children }: { children: ReactNode }) => <Column>{children}</Column>
const Column = kitElement('div')({ display: 'grid', gap: 16, width: 480, margin: -24, padding: '24px 0' })

export const RideCharts = () => (
  <Panel>
    {Object.entries(rides).map(([name, ride]) => (
      <RideAnalysisChart key={name} pageViewModel={ride} />
    ))}
  </Panel>
)

export const ActivityCharts = () => (
  <Panel>
    <ActivityAnalysisChart pageViewModel={run} />
    <ActivityAnalysisChart pageViewModel={swim} />
    <ActivityChartLoader pageViewModel={Object.assign(sceneSwim(), { loading: true })} />
  </Panel>
)

const workout = { points: hour.sparseCourseData, intervals: hour.intervalData }

export const WorkoutCharts = () => (
  <Panel>
    <WorkoutProfileChart workout={workout} ftp={250} height={192} />
  </Panel>
)

const intervals = Object.assign(rides.hour, { workoutData: hour.workoutData, intervals: hour.intervalData })

export const Tables = () => (
  <Panel>
    <RideIntervalsTable pageViewModel={intervals} />
    <RunIntervalsTable pageViewModel={run} />
    <LapsTable pageViewModel={swim} />
  </Panel>
)

const levels = levelRowsFromWorkoutLevels(
  [Endurance, Tempo, SweetSpot, Threshold, VO2Max, Anaerobic],
  [
    { progressionId: VO2Max, value: 6.4 },
    { progressionId: Threshold, value: 3.1 },
    { progressionId: Endurance, value: 2 },
  ],
  [Endurance, Tempo, SweetSpot, Threshold, VO2Max, Anaerobic].map((id, at) => ({ id, progressionLevel: 4.5 + at / 4 })),
)
const ridden = levels.map((row) => ({ ...row, workoutTarget: row.workoutLevel && row.workoutLevel + 0.5 }))

export const Levels = () => (
  <Panel>
    <ProgressionLevelsChart data={levels} />
    <ProgressionLevelsChart data={ridden} isRide showWorkoutTarget hasWorkoutScoringRole ftpValue={250} />
    <ProgressionLevelsChart data={[]} isLoading />
  </Panel>
)
