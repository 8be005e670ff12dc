import { DateTime, Duration } from 'luxon'
import type { Service } from '../../../core/services'
import { SimpleEmitter } from '../../../core/simple-emitter'
import { ActivityType, StressEstimateType } from '../../../enums/activity'
import { CustomPlanDiscipline, RacePriority } from '../../../enums/calendar'
import { RouteHistory } from '../../kit/window-frame/route-history'
import { plannedTss } from '../intensity-input'
import { type PlanBuilderServices, PlanBuilderViewModel } from '../plan-builder/model'
import type { SpacedRace } from '../plan-rules'
import { sceneToday, WithPlanning } from '../scene-services'
import { EventFormModal } from './form'
import type { RaceOwner } from './form-store'
import { PlanEventModel, type RaceValues } from './plan-event'
import type { RaceSurroundings } from './race-model'
import { StageEventModel, type StageRaceValues } from './stage-event'

// Renders the forms of races in the component gallery and in tests.

export const raceSurroundings: RaceSurroundings = {
  planStartDate: DateTime.utc(2018),
  members: { todaysDate: sceneToday, current: { isMetric: true } },
}

const day = (days: number) => sceneToday.plus({ days })
const minutes = (count: number) => Duration.fromMillis(count * 60_000)

const ridden = (duration: Duration): RaceValues => ({
  duration,
  stressEstimateType: StressEstimateType.Uir,
  stressEstimateValue: 8,
  tss: plannedTss(8, duration),
})

export const newRace = (values: RaceValues = {}) =>
  new PlanEventModel(raceSurroundings, {
    name: 'Fenland Gran Fondo',
    discipline: CustomPlanDiscipline.GranFondo,
    date: day(60),
    ...ridden(minutes(270)),
    notes: 'Start at 9:00 by the old windmill',
    ...values,
  })

export const newTour = (values: StageRaceValues = {}) =>
  new StageEventModel(raceSurroundings, { name: 'Tour of the Lakes', racePriority: RacePriority.B, ...values })

export const stage = (id: string, days: number): RaceValues => ({
  id,
  name: `Stage ${days}`,
  discipline: CustomPlanDiscipline.RollingRoadRace,
  date: day(days),
  ...ridden(minutes(120)),
  racePriority: RacePriority.B,
})

export function newTriathlon() {
  const discipline = CustomPlanDiscipline.OlympicTriathlon
  const race = new StageEventModel({ ...raceSurroundings, isTri: true }, { name: 'Lake Triathlon', discipline, date: day(80) })
  for (const type of [ActivityType.Swimming, ActivityType.Cycling, ActivityType.Running])
    race.addEvent(race.generateNewPlanEventFromStageEvent(type))
  return race
}

const nothing = async () => {}

/** Begins a new training plan for a member without plans. The plan starts today, and nothing is saved. */
export const newPlanBuilder = () =>
  new PlanBuilderViewModel({
    members: { ...raceSurroundings.members, memberId: 7 },
    plans: { memberPlans: [] },
    route: new RouteHistory('/calendar'),
    online: { isOnline: false },
    credentials: { isAuthorized: true },
    settings: { value: () => false },
    builder: { getRecommendedVolume: nothing },
    adaptations: { adaptStatusCheck: nothing },
    remoteLog: { debug: nothing },
    scheduling: { planDeleted: new SimpleEmitter() },
  } as unknown as PlanBuilderServices)

/** Replaces the calendar or the training plan to which the form of a race saves. It may already have other races. */
export class SceneOwner implements RaceOwner {
  startDate = DateTime.utc(2018)
  aEvents: readonly SpacedRace[] = []
  useOpeners = false
  isCalendarUpdate = false
  isCalendarView = false
  taken: (PlanEventModel | StageEventModel)[] = []

  constructor(parts: Partial<RaceOwner> = {}) {
    Object.assign(this, parts)
  }

  addEvent(event: PlanEventModel) {
    this.taken.push(event)
  }

  addStageRace(race: StageEventModel) {
    this.taken.push(race)
  }
}

type ModalProps = Parameters<typeof EventFormModal>[0]

export const RaceFormOf = ({ services, ...props }: Partial<ModalProps> & Pick<ModalProps, 'event'> & { services?: readonly Service[] }) => (
  <WithPlanning
    services={services}
    open={(panels) => {
      const onClose = () => panels.closeSidePanel()
      const viewType = props.event instanceof StageEventModel ? 'stage' : 'single'
      panels.openSidePanel(EventFormModal, { vm: newPlanBuilder(), viewType, onClose, ...props }, { size: 'medium' })
    }}
  />
)
