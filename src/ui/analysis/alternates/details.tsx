import { observer } from 'mobx-react-lite'
import { use, useMemo, useState } from 'react'
import { MessageBus } from '../../../core/bus/message-bus'
import { trackedAction } from '../../../core/tracked-action'
import { CyclingProgressionLevelService } from '../../../domain/progression/levels'
import { levelRowsFromWorkoutLevels } from '../../../domain/progression/zones'
import type { Workout } from '../../../domain/workouts/workout'
import { MemberRole } from '../../../enums/member'
import { RecommendationReason } from '../../../enums/planning'
import { RequestStatus } from '../../../enums/services'
import { translate } from '../../../members/locale/catalog'
import type { PlannedActivity } from '../../../planning/planned-activity'
import { CalendarSchedulingService } from '../../../planning/scheduling/calendar-scheduling-service'
import { DetailsViewModelFactory } from '../../calendar/details/models/factory'
import { openDetails } from '../../calendar/details/open'
import { Figures } from '../../calendar/details/sections/figures'
import { chartedZones } from '../../calendar/details/sections/levels'
import { DetailSection } from '../../calendar/details/sections/section'
import { levelText } from '../../calendar/details/sections/title'
import { Button } from '../../kit/buttons'
import { CalendarIcon } from '../../kit/icons/icons'
import { kitElement } from '../../kit/kit-element'
import { ScrollBox } from '../../kit/scroll-box'
import { NavigationStore, SidePanelRegistryName } from '../../kit/side-panel/navigation-store'
import { SidePanelHeading } from '../../kit/side-panel/panel-heading'
import { SidePanelFooter, SidePanelModal } from '../../kit/side-panel/panel-parts'
import { Heading, Paragraph } from '../../kit/text'
import { RouteHistoryContext } from '../../kit/window-frame/routes'
import { ScreenServicesContext } from '../../kit/window-frame/screen-services'
import { type EditScope, RecurringEditConfirmation } from '../../planning/repeat/scope'
import { ScheduleWorkoutPanel } from '../../planning/schedule/panel'
import { RideTypeChanges } from '../../planning/schedule/ride-type'
import { WorkoutDetailsView } from '../../shell/addresses'
import { usePageView } from '../../shell/analytics'
import { useRoles } from '../../shell/hooks'
import { runIfOnline } from '../../shell/online/when-online'
import { useService } from '../../shell/use-view-model'
import { WorkoutProfileChart } from '../charts/workout'
import { ProgressionLevelsChart } from '../levels-chart'
import { alternateMessages as messages } from '../messages'

export interface AlternateWorkoutDetailsProps {
  alternate: Workout
  /** The workout that the member could replace with the alternative. */
  original: Workout
  /** The planned activity with the workout that would be replaced, or null if that workout isn't planned. */
  plannedActivity: PlannedActivity | null
}

/**
 * Details of one alternative workout, beside the list of all. When the member picks another one, the new `key` resets the state, such as an
 * open question.
 */
export const AlternateWorkoutDetails = (props: AlternateWorkoutDetailsProps) => <Details key={props.alternate.id} {...props} />

const Details = observer((props: AlternateWorkoutDetailsProps) => {
  const { alternate, plannedActivity } = props
  const factory = useService(DetailsViewModelFactory)
  const { entityList } = useService(CyclingProgressionLevelService)
  const model = useMemo(() => factory.create(alternate), [factory, alternate])
  const showsLevels = useRoles().has(MemberRole.WorkoutLevelsV2EarlyAccess) && alternate.progressionId !== null
  const [isReplacing, setReplacing] = useState(false)
  usePageView('workout_alternate')
  if (!model.member) return null
  return (
    <>
      <SidePanelHeading headline={translate(messages.alternate)} collapse />
      <Title>
        <Heading level={6} tag="h3">
          {alternate.name}
        </Heading>
        <Paragraph level="small">{levelText(model)}</Paragraph>
      </Title>
      <WorkoutProfileChart workout={alternate} ftp={model.memberFtp} />
      <Content>
        <ScrollBox refresh={alternate}>
          <Sections>
            <WorkoutMetricsRow workout={alternate} />
            {model.description && <DetailSection headline={translate(messages.description)} html={model.description} />}
            {showsLevels && <ProgressionLevelsChart data={levelRowsFromWorkoutLevels(chartedZones, alternate.levels ?? [], entityList)} />}
            {model.goals && <DetailSection headline={translate(messages.goals)} html={model.goals} />}
          </Sections>
        </ScrollBox>
      </Content>
      <Actions {...props} replace={() => setReplacing(true)} />
      {isReplacing && plannedActivity && <ReplaceQuestion {...props} plannedActivity={plannedActivity} close={() => setReplacing(false)} />}
    </>
  )
})

/** A row with four key figures of a workout, such as its duration. */
export const WorkoutMetricsRow = observer(({ workout }: { workout: Workout }) => (
  <Metrics>
    <Figures model={useService(DetailsViewModelFactory).create(workout)} />
  </Metrics>
))

/** Each of a workout's four key figures gets a column as narrow as possible, so that all fit into a narrow side panel. */
const Metrics = kitElement('div')({ '& > dl': { gridTemplateColumns: 'repeat(4, auto)', justifyContent: 'space-between' } })

const Actions = observer(({ alternate, original, plannedActivity, replace }: AlternateWorkoutDetailsProps & { replace: () => void }) => {
  const { trackClick } = use(ScreenServicesContext)
  const route = use(RouteHistoryContext)
  const panels = useService(NavigationStore)
  const messageBus = useService(MessageBus)
  const button = (name: string, act: () => unknown) => ({
    onClick() {
      trackClick(name)
      void act()
    },
  })
  const open = () => {
    panels.closeSidePanel()
    void messageBus.publish(trackedAction('AlternateWorkoutOpen', alternate.id))
    route.push(`/workoutplayer/${alternate.id}`)
  }
  /** Shows the alternative workout's details in place of the original's, with a way back, and opens a form to put it on the calendar. */
  const schedule = async () => {
    const { component, props, config } = panels.getSnapshot().sidePanel
    const list = { component, props: { ...props, initialView: WorkoutDetailsView.Alternates }, config }
    await openDetails(alternate, { panels, back: list })
    const form = {
      workout: alternate,
      recommendationReason: RecommendationReason.Alternate,
      backAction: panels.leaveSidePanel,
      onSaved: () => void messageBus.publish(trackedAction('AlternateWorkoutSchedule', idsOf({ alternate, original }))),
    }
    panels.openSlideOut(ScheduleWorkoutPanel, form, {
      slideOutSide: 'left',
      size: 'medium',
      registryName: SidePanelRegistryName.WorkoutForm,
    })
  }
  return (
    <SidePanelFooter>
      <Button variant="secondary" {...button('close', panels.closeSlideOut)}>
        {translate(messages.close)}
      </Button>
      {!plannedActivity && (
        <Button variant="secondary" isSquare aria-label={translate(messages.schedule)} {...button('schedule', () => runIfOnline(schedule))}>
          <CalendarIcon />
        </Button>
      )}
      <Button data-testid="alternatesReplaceButton" {...(plannedActivity ? button('replace', replace) : button('open', open))}>
        {translate(plannedActivity ? messages.replace : messages.open)}
      </Button>
    </SidePanelFooter>
  )
})

const idsOf = ({ alternate, original }: Pick<AlternateWorkoutDetailsProps, 'alternate' | 'original'>) => ({
  workoutId: alternate.id,
  originalId: original.id,
})

interface ReplaceQuestionProps extends AlternateWorkoutDetailsProps {
  plannedActivity: PlannedActivity
  close: () => void
}

/** Asks before an alternative replaces the planned workout. If the activity repeats, the member first chooses which days to change. */
const ReplaceQuestion = observer(({ alternate, original, plannedActivity, close }: ReplaceQuestionProps) => {
  const rideTypes = useService(RideTypeChanges)
  const scheduling = useService(CalendarSchedulingService)
  const panels = useService(NavigationStore)
  const messageBus = useService(MessageBus)
  const [scope, setScope] = useState<EditScope>()
  const [isBusy, setBusy] = useState(false)
  if (plannedActivity.isRecurring && scope === undefined) {
    return (
      <RecurringEditConfirmation
        headline={translate(messages.replaceRepeating)}
        saveLabel={translate(messages.replace)}
        onSave={setScope}
        onBack={panels.closeSlideOut}
      />
    )
  }
  const replace = async () => {
    const panel = panels.captureSidePanel()
    setBusy(true)
    const { status, error } = await rideTypes.replaceWorkout(plannedActivity, alternate, scope)
    setBusy(false)
    if (status === RequestStatus.Error) return scheduling.displayErrorBanner(String(error))
    void messageBus.publish(trackedAction('AlternateWorkoutReplace', idsOf({ alternate, original })))
    close()
    // Closes the side panel, so that the member sees the calendar with the new workout.
    if (panels.sidePanelIsStill(panel)) panels.leaveSidePanel()
  }
  return (
    <SidePanelModal
      headline={translate(messages.replaceThis)}
      text={translate(messages.replaceText)}
      isLoading={isBusy}
      primaryButtonText={translate(messages.replace)}
      onClickPrimary={() => runIfOnline(replace)}
      onClickSecondary={panels.closeSlideOut}
    />
  )
})

const Content = kitElement('div')({ flex: 1, minHeight: 0 })
const Title = kitElement('div')({ padding: '12px 20px', overflowWrap: 'anywhere' })
const Sections = kitElement('div')({ display: 'grid', gap: 20, padding: '16px 20px 24px' })
