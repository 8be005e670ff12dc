import { observer } from 'mobx-react-lite'
import { type ReactNode, useEffect, useState } from 'react'
import { AlternateWorkoutsEndpoint } from '../../../api/endpoints/planning/workout-recommender'
import { TaggedLoggerFactory } from '../../../core/logging/tagged-logger'
import { CyclingProgressionLevelService } from '../../../domain/progression/levels'
import { MemberWorkoutStore } from '../../../domain/workouts/stores'
import type { Workout } from '../../../domain/workouts/workout'
import { WorkoutLevelService } from '../../../domain/workouts/workout-levels'
import { MemberRole } from '../../../enums/member'
import { translate } from '../../../members/locale/catalog'
import { MemberService } from '../../../members/member-service'
import type { PlannedActivity } from '../../../planning/planned-activity'
import { ActivityCard } from '../../calendar/cards/activity-card'
import { CardOrientation } from '../../calendar/cards/card'
import { Button } from '../../kit/buttons'
import { SearchSelect } from '../../kit/fields/select/search-select'
import { Select } from '../../kit/fields/select/select'
import { kitElement } from '../../kit/kit-element'
import { NavigationStore, SidePanelRegistryName } from '../../kit/side-panel/navigation-store'
import { LoadingSpinner } from '../../kit/spinner'
import { Paragraph } from '../../kit/text'
import { colorPalette } from '../../kit/tokens'
import { VirtualListContainer } from '../../kit/virtual-list/virtual-list-container'
import { useRoles } from '../../shell/hooks'
import { useService, useServices } from '../../shell/use-view-model'
import { alternateMessages as messages } from '../messages'
import { AlternateWorkoutDetails, type AlternateWorkoutDetailsProps } from './details'
import { type DifficultyOption, WorkoutAlternatesViewModel } from './model'

interface WorkoutAlternatesPanelProps {
  workout: Workout
  /** The planned activity whose workout can be replaced with one from the list. */
  plannedActivity?: PlannedActivity | null
  /** Content above the list of workouts, which scrolls with the list. */
  top?: ReactNode
}

/** A list of workouts that the member could ride in place of another one. A click on a workout opens its details beside the list. */
export const WorkoutAlternatesPanel = (props: WorkoutAlternatesPanelProps) => <Alternates key={props.workout.id} {...props} />

const Alternates = observer(({ workout, plannedActivity = null, top }: WorkoutAlternatesPanelProps) => {
  const services = useServices()
  const panels = useService(NavigationStore)
  const [model] = useState(() => {
    const needed = {
      members: services.get(MemberService),
      memberWorkouts: services.get(MemberWorkoutStore),
      levels: services.get(CyclingProgressionLevelService),
      measuredLevels: services.get(WorkoutLevelService),
      recommender: services.get(AlternateWorkoutsEndpoint),
      log: services.get(TaggedLoggerFactory).makeTaggedLogger('WorkoutAlternatesViewModel'),
    }
    return new WorkoutAlternatesViewModel(workout, needed)
  })
  useEffect(() => void model.load(), [model])
  useEffect(() => () => void (openAlternate(panels) && panels.closeSlideOut()), [panels])

  const open = (alternate: Workout) => {
    const props: AlternateWorkoutDetailsProps = { alternate, original: workout, plannedActivity }
    panels.openSlideOut(AlternateWorkoutDetails, props, {
      slideOutSide: 'left',
      size: 'medium',
      registryName: SidePanelRegistryName.WorkoutAlternateDetails,
    })
  }
  const opened = openAlternate(panels)
  return (
    <VirtualListContainer
      dataSource={model}
      itemHeight={cardHeight + gap}
      topContent={() => (
        <>
          {top}
          <Below>{model.hasFailed ? <Failure retry={() => void model.load()} /> : <Filters model={model} />}</Below>
        </>
      )}
      bottomContent={() => (model.items.length || model.hasFailed ? null : <Empty model={model} />)}
    >
      {({ item }) => (
        <Below>
          <ActivityCard
            data-testid="workoutAlternateCard"
            item={item}
            orientation={CardOrientation.LandscapeSmall}
            aria-pressed={item.id === opened}
            style={item.id === opened ? { borderColor: colorPalette.red } : undefined}
            onClick={() => open(item)}
          />
        </Below>
      )}
    </VirtualListContainer>
  )
})

/** Height of a workout's card in the list, and of the gap below it, in pixels. */
const cardHeight = 86
const gap = 8

/** The id of the alternative workout whose details are open beside the list, or null. */
function openAlternate({ showSlideOut, slideOutConfig, slideOutProps }: NavigationStore): number | null {
  const isOpen = showSlideOut && slideOutConfig.registryName === SidePanelRegistryName.WorkoutAlternateDetails
  return isOpen ? (slideOutProps as AlternateWorkoutDetailsProps).alternate.id : null
}

const Filters = observer(({ model }: { model: WorkoutAlternatesViewModel }) => {
  const { comparesLevels, difficulty, difficultyOptions, duration, durationOptions } = model
  return (
    <FilterRow>
      <Select
        id="workoutAlternatesDuration"
        label={translate(messages.duration)}
        options={durationOptions}
        value={duration}
        onChange={model.chooseDuration}
      />
      {!comparesLevels && (
        <SearchSelect<DifficultyOption>
          id="workoutAlternatesDifficulty"
          label={translate(messages.difficulty)}
          isSearchable={false}
          options={difficultyOptions}
          value={difficultyOptions.find(({ value }) => value === difficulty)}
          onChange={(option) => option && model.chooseDifficulty(option.value)}
          formatOptionLabel={(option, { context }) => <DifficultyOptionLabel {...option} isInList={context === 'menu'} />}
        />
      )}
    </FilterRow>
  )
})

const DifficultyOptionLabel = ({ label, subLabel, isInList }: DifficultyOption & { isInList: boolean }) => (
  <div>
    {label}
    {isInList && subLabel && <Paragraph level="small">{subLabel}</Paragraph>}
  </div>
)

const Failure = observer(({ retry }: { retry: () => void }) => (
  <Middle role="alert">
    <Paragraph>{translate(messages.failed)}</Paragraph>
    <Button variant="secondary" onClick={retry}>
      {translate(messages.tryAgain)}
    </Button>
  </Middle>
))

const Empty = observer(({ model }: { model: WorkoutAlternatesViewModel }) => {
  const isCompared = useRoles().has(MemberRole.RpeModelRecommendation)
  if (model.isLoading) {
    return (
      <Middle>
        <LoadingSpinner />
      </Middle>
    )
  }
  return (
    <Middle role="status">
      <Paragraph weight="bold">{translate(messages.noneFound)}</Paragraph>
      <Paragraph level="small">{translate(isCompared ? messages.noneOfDuration : messages.noneOfDifficulty)}</Paragraph>
      {!isCompared && <Paragraph level="small">{translate(messages.tryOthers)}</Paragraph>}
    </Middle>
  )
})

/** Aligns content with the panel's texts. */
const Below = kitElement('div')({ paddingInline: 24 })

const FilterRow = kitElement('div')({
  display: 'grid',
  gridAutoColumns: 'minmax(0, 1fr)',
  gridAutoFlow: 'column',
  gap: 8,
  paddingBottom: 16,
})

const Middle = kitElement('div')({
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  gap: 8,
  padding: '24px 24px 40px',
  textAlign: 'center',
})
