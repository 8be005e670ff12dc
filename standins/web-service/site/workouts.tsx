import { type ReactNode, useDeferredValue, useState } from 'react'
import { groupBy } from '../../../src/core/group-by'
import { trainingZoneNames } from '../../../src/domain/progression/zones'
import { workoutTypeLabel } from '../../../src/domain/workouts/workout-type-label'
import { translate } from '../../../src/members/locale/catalog'
import { planButtons } from '../../../src/ui/calendar/cards/messages'
import { Button } from '../../../src/ui/kit/buttons'
import { EmptyStatePanel } from '../../../src/ui/kit/feedback/empty-state-panel'
import { TextInput } from '../../../src/ui/kit/fields/text-input'
import { SearchIcon } from '../../../src/ui/kit/icons/icons'
import { messages as navigation } from '../../../src/ui/shell/navigation/messages'
import type { Training } from '../pages/training'
import { loadWorkout, openItem } from './bridge'
import { Cards, Screen, Section } from './screen'
import { ask } from './service'
import { TrainingCard } from './training-card'
import type { Page } from './visit'

/** Loads the workouts that can be ridden inside. */
export const askWorkouts = async () => (await ask<Training[]>('pages/workouts')).filter(({ isOutside }) => !isOutside)

/** The page with a search through all workouts. */
export const browsePage: Page = async () => <Browser workouts={await askWorkouts()} />

/** The page with all workouts, grouped by kind or by training zone. */
export const workoutsPage: Page = async ({ below }) => <Groups workouts={await askWorkouts()} isByZone={below === '/zone'} />

const suggestions = 3
/** Duration in seconds for which workouts are suggested, unless the member chooses another one. */
const usualRide = 3600

/** The page with workouts that the service suggests for today. */
export const pedalpickPage: Page = async () => {
  const wish = { duration: usualRide, numSuggestions: suggestions }
  const [workouts, ids] = await Promise.all([askWorkouts(), ask<number[]>('v2/pedalpick/suggested-workouts', 'POST', wish)])
  return (
    <Screen title={translate(navigation.pedalpick)}>
      <Section title="For Your Next Ride">
        <WorkoutCards
          workouts={ids.flatMap((id) => workouts.find(({ workoutId }) => workoutId === id) ?? [])}
          footer={({ workoutId }) => (
            <Button level="small" onClick={() => loadWorkout({ workoutId: workoutId! })}>
              {translate(planButtons.load)}
            </Button>
          )}
        />
      </Section>
    </Screen>
  )
}

function Browser({ workouts }: { workouts: readonly Training[] }) {
  const [wanted, setWanted] = useState('')
  const search = useDeferredValue(wanted.trim().toLowerCase())
  const found = workouts.filter((workout) => `${workout.name} ${zoneName(workout)}`.toLowerCase().includes(search))
  const field = (
    <div style={{ width: 320 }}>
      <TextInput
        icon="search"
        placeholder="Search by name or zone"
        aria-label="Search workouts"
        value={wanted}
        onChange={({ target }) => setWanted(target.value)}
      />
    </div>
  )
  return (
    <Screen title={translate(navigation.browseWorkouts)} controls={field}>
      {found.length > 0 ? (
        <WorkoutCards workouts={found} />
      ) : (
        <EmptyStatePanel icon={SearchIcon} headline={`No workout is called "${wanted.trim()}".`} />
      )}
    </Screen>
  )
}

function Groups({ workouts, isByZone }: { workouts: readonly Training[]; isByZone: boolean }) {
  const groups = groupBy(workouts, isByZone ? zoneName : kindOf)
  return (
    <Screen title={translate(isByZone ? navigation.byZone : navigation.byCategory)}>
      {[...groups].map(([name, ofGroup]) => (
        <Section key={name} title={name}>
          <WorkoutCards workouts={ofGroup} />
        </Section>
      ))}
    </Screen>
  )
}

const kindOf = ({ profile, isTest }: Training) => workoutTypeLabel(profile) || (isTest ? 'Tests' : 'First Rides, Warm-ups and Recovery')

const zoneName = ({ zone }: Training) => (zone && trainingZoneNames(zone)) || 'Without a Zone'

interface WorkoutCardsProps {
  workouts: readonly Training[]
  /** Returns the buttons that are shown below a workout's card. */
  footer?: (workout: Training) => ReactNode
}

export const WorkoutCards = ({ workouts, footer }: WorkoutCardsProps) => (
  <Cards>
    {workouts.map((workout) => (
      <li key={workout.id}>
        <TrainingCard training={workout} isMetric onClick={() => openItem({ workoutId: workout.workoutId })} footer={footer?.(workout)} />
      </li>
    ))}
  </Cards>
)
