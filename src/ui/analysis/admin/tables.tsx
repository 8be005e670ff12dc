import type { ActivityAnalysis, EffortPrediction, LevelsOfZones, RpeComparison } from '../../../api/endpoints/analysis'
import { roundTo } from '../../../domain/helpers/numbers'
import { PlainTable } from '../../kit/table/plain-table'
import { LoadingDialog } from './dialog'

interface AnalysisProps {
  isPlanned: boolean
  load: () => Promise<ActivityAnalysis>
}

/** Shows administrators the level in each training zone that the web service has calculated for a ride or a planned activity. */
export const AdminAnalysisModal = ({ isPlanned, load }: AnalysisProps) => (
  <LoadingDialog title={isPlanned ? 'Planned Activity Analysis' : 'Ride Analysis'} load={load} failure="Error loading analysis:">
    {({ oldWorkoutLevels, workoutLevels, rideActualPower }) => (
      <PlainTable>
        <thead>
          <tr>
            <th />
            {zones.map(([, name]) => (
              <th key={name} scope="col">
                {name}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          <Levels name="Workout Target 1.0" levels={oldWorkoutLevels} />
          <Levels name="Workout Target 1.1" levels={workoutLevels} />
          {!isPlanned && rideActualPower && <Levels name="Workout Score 1.1" levels={rideActualPower} />}
        </tbody>
      </PlainTable>
    )}
  </LoadingDialog>
)

const zones: readonly [keyof LevelsOfZones, string][] = [
  ['endurance', 'Endurance'],
  ['tempo', 'Tempo'],
  ['sweetSpot', 'SweetSpot'],
  ['threshold', 'Threshold'],
  ['vo2Max', 'VO2 Max'],
  ['anaerobic', 'Anaerobic'],
]

const Levels = ({ name, levels }: { name: string; levels?: LevelsOfZones | null }) => (
  <tr>
    <th scope="row">{name}</th>
    {zones.map(([zone]) => (
      <td key={zone}>{levels?.[zone] ? roundTo(levels[zone], 1).toFixed(1) : '--'}</td>
    ))}
  </tr>
)

/** Shows administrators how hard the planned workout would feel to the member, compared with the workout that would suit them best. */
export const RpeComparisonModal = ({ load }: { load: () => Promise<RpeComparison> }) => (
  <LoadingDialog title="RPE Comparison" load={load} failure="Error loading comparison:">
    {(comparison) => (
      <PlainTable>
        <thead>
          <tr>
            <th />
            <th scope="col">Original Workout</th>
            <th scope="col">Ideal Workout</th>
          </tr>
        </thead>
        <tbody>
          {comparisonRows(comparison).map(([name, original, ideal]) => (
            <tr key={name}>
              <th scope="row">{name}</th>
              <td>{original}</td>
              <td>{ideal}</td>
            </tr>
          ))}
        </tbody>
      </PlainTable>
    )}
  </LoadingDialog>
)

const efforts: readonly [keyof EffortPrediction, string][] = [
  ['easy', 'Easy'],
  ['moderate', 'Moderate'],
  ['hard', 'Hard'],
  ['veryHard', 'VeryHard'],
  ['allOut', 'AllOut'],
  ['failed', 'Failed'],
]

type Cell = string | number | null | undefined

const comparisonRows = (comparison: RpeComparison): [name: string, original: Cell, ideal: Cell][] => [
  ['WorkoutId', comparison.originalWorkoutId, comparison.idealWorkoutId],
  ['WorkoutName', comparison.originalWorkoutName, comparison.idealWorkoutName],
  ...efforts.map(([effort, name]): [string, Cell, Cell] => [
    name,
    figure(comparison.originalPrediction?.[effort]),
    figure(comparison.idealPrediction?.[effort]),
  ]),
  ['Improvement', '--', figure(comparison.improvement)],
]

const figure = (value?: number | null) => (value ? value.toFixed(2) : '--')
