import { observer } from 'mobx-react-lite'
import { use } from 'react'
import type { EffortPrediction, Prediction, PredictionResult } from '../../../api/endpoints/analysis'
import { DesktopLinkProvider } from '../../../api/links'
import type { WorkoutStore } from '../../../domain/workouts/stores'
import type { Workout } from '../../../domain/workouts/workout'
import { translate } from '../../../members/locale/catalog'
import { ActivityCard } from '../../calendar/cards/activity-card'
import { CardOrientation } from '../../calendar/cards/card'
import { effortNames } from '../../calendar/details/messages'
import { kitElement } from '../../kit/kit-element'
import { openExternalUrl } from '../../kit/links'
import { PlainTable } from '../../kit/table/plain-table'
import { Heading, Paragraph } from '../../kit/text'
import { type ScreenServices, ScreenServicesContext } from '../../kit/window-frame/screen-services'
import { WorkoutProfile } from '../../kit/workout-profile'
import { useService } from '../../shell/use-view-model'
import { LoadingDialog } from './dialog'

type Workouts = Pick<WorkoutStore, 'fetchById'>

/** Loads the workouts that a prediction refers to by their ids. Those that can't be loaded are left out. */
export async function workoutsOf(
  results: readonly Pick<PredictionResult, 'workoutId'>[],
  workouts: Workouts,
  log: ReturnType<ScreenServices['logger']>,
): Promise<Map<number, Workout>> {
  const found = new Map<number, Workout>()
  for (const id of new Set(results.map(({ workoutId }) => workoutId))) {
    const workout = await workouts.fetchById(id).catch((error) => log.logWithIndexing(`Error fetching workout ${id}:`, error))
    if (workout) found.set(id, workout)
  }
  return found
}

interface ProgressionPredictionProps {
  workouts: Workouts
  /** Loads what the web service predicts for the workout that is planned for the day. */
  loadCurrent: () => Promise<Prediction>
  loadBest: () => Promise<Prediction>
}

/** Shows administrators the workouts that the web service's prediction suggests for a day, and the planned one. */
export const ProgressionPredictionModal = ({ workouts, loadCurrent, loadBest }: ProgressionPredictionProps) => {
  const log = use(ScreenServicesContext).logger('ProgressionPredictionModal')
  const load = async () => {
    const [current, best] = await Promise.all([loadCurrent(), loadBest()])
    const planned = current.results?.[0]
    const results = best.results ?? []
    const found = await workoutsOf(planned ? [planned, ...results] : results, workouts, log)
    const suggested = [...new Set(results.map(({ workoutId }) => workoutId))].flatMap((id) => found.get(id) ?? [])
    return { planned: planned && found.get(planned.workoutId), hasPlanned: !!planned, suggested, hasResults: results.length > 0 }
  }
  return (
    <LoadingDialog title="Progression Prediction" load={load} failure="Error loading prediction:">
      {({ planned, hasPlanned, suggested, hasResults }) => (
        <WorkoutColumn>
          {hasPlanned && (
            <Heading level={7} tag="h2">
              Planned Workout
            </Heading>
          )}
          {planned && <LinkedWorkout workout={planned} />}
          <Heading level={7} tag="h2">
            Best Suggestions
          </Heading>
          {suggested.map((workout) => (
            <LinkedWorkout key={workout.id} workout={workout} />
          ))}
          {!hasResults && <Paragraph>No suggestions found</Paragraph>}
        </WorkoutColumn>
      )}
    </LoadingDialog>
  )
}

/** A workout card that opens the workout's page in the browser. */
const LinkedWorkout = observer(({ workout }: { workout: Workout }) => {
  const { webUrl } = useService(DesktopLinkProvider)
  return (
    <ActivityCard
      item={workout}
      orientation={CardOrientation.Landscape}
      onClick={() => openExternalUrl(`${webUrl}/app/cycling/workouts/${workout.id}`)}
    />
  )
})

interface ActivityPredictionProps {
  workouts: Workouts
  load: () => Promise<Prediction>
}

/** Shows administrators how hard a ride was for the member: as the web service predicts it, and as the member said in the survey. */
export const ActivityPredictionModal = ({ workouts, load }: ActivityPredictionProps) => {
  const log = use(ScreenServicesContext).logger('ActivityPredictionModal')
  const loadAll = async () => {
    const results = (await load()).results ?? []
    return { results, found: await workoutsOf(results, workouts, log) }
  }
  return (
    <LoadingDialog title="Activity Prediction" load={loadAll} failure="Error loading prediction:">
      {({ results, found }) => (
        <PlainTable>
          <thead>
            <tr>
              {['Workout', 'Score', 'Survey Response', 'Probable RPE', ...efforts.map(([, name]) => name), 'Failed'].map((heading) => (
                <th key={heading} scope="col">
                  {heading}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {results.map((result, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the rows never change.
              <ResultRow key={at} result={result} workout={found.get(result.workoutId)} />
            ))}
          </tbody>
        </PlainTable>
      )}
    </LoadingDialog>
  )
}

const ResultRow = observer(({ result, workout }: { result: PredictionResult; workout?: Workout }) => (
  <tr>
    <td>
      {workout && <WorkoutProfile workout={workout} width={90} height={60} />}
      {workout?.name ?? 'Unknown Workout'}
    </td>
    <td>{result.bestMatchScore ?? '-'}</td>
    <td>{surveyAnswer(result) ?? '-'}</td>
    <td>{probableEffort(result)}</td>
    {efforts.map(([effort]) => (
      <td key={effort}>{result[effort] ?? '-'}</td>
    ))}
    <td>{result.failed ?? '-'}</td>
  </tr>
))

/** How hard the member found the ride, in the words of the survey that follows it. */
function surveyAnswer({ surveyResponse }: PredictionResult): string | undefined {
  const name = effortNames[surveyResponse as keyof typeof effortNames]
  return name && translate(name)
}

const efforts: readonly [Exclude<keyof EffortPrediction, 'failed'>, string][] = [
  ['easy', 'Easy'],
  ['moderate', 'Moderate'],
  ['hard', 'Hard'],
  ['veryHard', 'Very Hard'],
  ['allOut', 'All Out'],
]

/** How hard a workout most likely feels, according to a prediction. Of two equally likely answers, the easier one. */
export function probableEffort(prediction: EffortPrediction): string {
  const chances = efforts.map(([effort]) => prediction[effort] ?? 0)
  return efforts[chances.indexOf(Math.max(...chances))]![0]
}

const WorkoutColumn = kitElement('div')({ display: 'flex', flexDirection: 'column', gap: 12, width: 560, maxWidth: '100%' })
