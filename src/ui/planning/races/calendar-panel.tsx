import type { IComputedValue } from 'mobx'
import { observer } from 'mobx-react-lite'
import { use, useEffect, useMemo, useState } from 'react'
import { translate } from '../../../members/locale/catalog'
import { MemberService } from '../../../members/member-service'
import { ISyncService } from '../../../members/sync-requests'
import type { PlannedActivityGroup } from '../../../planning/annotations'
import { AppDbContext } from '../../../planning/context'
import type { PlannedActivity } from '../../../planning/planned-activity'
import { CalendarSchedulingService } from '../../../planning/scheduling/calendar-scheduling-service'
import { saved } from '../../../planning/scheduling/messages'
import { Button } from '../../kit/buttons'
import { EmptyStatePanel } from '../../kit/feedback/empty-state-panel'
import { RaceIcon } from '../../kit/icons/icons'
import { kitElement } from '../../kit/kit-element'
import { NavigationStore, type PanelCapture } from '../../kit/side-panel/navigation-store'
import { SidePanelHeading } from '../../kit/side-panel/panel-heading'
import { ScreenServicesContext } from '../../kit/window-frame/screen-services'
import { usePageView } from '../../shell/analytics'
import { useService } from '../../shell/use-view-model'
import { buildStageEventModel, EventFormService, eventToFormModel } from './calendar'
import { EventFormModal } from './form'
import { raceFormMessages as texts } from './messages'

interface StageAnnotationsPanelProps {
  activity: PlannedActivity
}

/** Side panel with the form to edit a race on the calendar. */
export const StageAnnotationsPanel = observer(({ activity }: StageAnnotationsPanelProps) => {
  usePageView('add_event')
  const group = useGroup(activity.plannedActivityGroupId)
  if (!activity.plannedActivityGroupId) return <RaceForm key={activity.id} activity={activity} />
  if (!group) return null
  const race = group.annotations.get().find(({ stageEventData }) => stageEventData)
  return race ? <RaceForm key={activity.id} activity={activity} race={race} stages={group.stages.get()} /> : <MissingRace />
})

type Followed<T> = Pick<IComputedValue<readonly T[]>, 'get'>

interface Group {
  annotations: Followed<PlannedActivityGroup>
  stages: Followed<PlannedActivity>
}

const nothing = { get: () => [] }

/** React hook that loads a stage race or triathlon with all its stages. Null until it's loaded. */
function useGroup(id: string | null): Group | null {
  const db = useService(AppDbContext)
  const { logger } = use(ScreenServicesContext)
  const [group, setGroup] = useState<Group | null>(null)
  useEffect(() => {
    if (!id) return
    let isGone = false
    const read = async () => {
      const annotations = await db.annotations.where((row) => row.plannedActivityGroupId.is(id)).toObservableArray()
      const stages = await db.plannedActivities.where((row) => row.plannedActivityGroupId.is(id)).toObservableArray()
      if (!isGone) setGroup({ annotations, stages })
    }
    read().catch((error) => {
      logger('RaceForm').logWithIndexing('Failed to load stage race annotations', error)
      if (!isGone) setGroup({ annotations: nothing, stages: nothing })
    })
    return () => void (isGone = true)
  }, [db, id, logger])
  return group
}

interface RaceFormProps extends StageAnnotationsPanelProps {
  /** The stage race or triathlon to which the activity on the calendar belongs. */
  race?: PlannedActivityGroup
  stages?: readonly PlannedActivity[]
}

const RaceForm = observer(({ activity, race, stages = [] }: RaceFormProps) => {
  const db = useService(AppDbContext)
  const members = useService(MemberService)
  const scheduling = useService(CalendarSchedulingService)
  const panels = useService(NavigationStore)
  const { logger } = use(ScreenServicesContext)
  const [vm] = useState(() => new EventFormService(activity, { db, members, scheduling, log: logger('RaceForm') }))
  // biome-ignore lint/correctness/useExhaustiveDependencies: later changes of the race don't affect the open form.
  const event = useMemo(
    () => (race ? buildStageEventModel(race, race.stageEventData!, stages, members) : eventToFormModel(activity, members)),
    [],
  )
  const close = (panel: PanelCapture) => {
    scheduling.displaySuccessBanner(saved.updated)
    if (!vm.isChangedAgain) panels.closeIfStill(panel)
  }
  return (
    <EventFormModal
      vm={vm}
      event={event}
      viewType={race ? 'stage' : 'single'}
      currentViewEventId={race && activity.id}
      showAndDisableStageRaceFields={!!race}
      isPersisted
      onClose={(_, panel) => close(panel)}
    />
  )
})

/** Shown if the race isn't stored on this computer yet. It starts a sync, which may bring the race. */
const MissingRace = observer(() => {
  const sync = useService(ISyncService)
  const [isFetching, setFetching] = useState(true)
  useEffect(() => {
    let isGone = false
    if (isFetching) void sync.syncFull().then(() => isGone || setFetching(false))
    return () => void (isGone = true)
  }, [sync, isFetching])
  return (
    <>
      <SidePanelHeading headline={translate(texts.edit)} collapse />
      <Centred>
        <EmptyStatePanel icon={RaceIcon} headline={translate(texts.missing)}>
          <Button isLoading={isFetching} onClick={() => setFetching(true)}>
            {translate(texts.fetch)}
          </Button>
        </EmptyStatePanel>
      </Centred>
    </>
  )
})

const Centred = kitElement('div')({ padding: '40px 20px' })
