import { randomUUID } from 'node:crypto'
import { Duration } from 'luxon'
import { ActivityType, StressEstimateType } from '../../../src/enums/activity'
import {
  AnnotationColorId,
  AnnotationType,
  CustomPlanDiscipline,
  RacePriority,
  RecurrenceTemplateType,
  RecurType,
  WeekDays,
} from '../../../src/enums/calendar'
import { OpenType } from '../../../src/enums/planning'
import { addDays, type Calendar, mondayOf } from '../calendar'
import { annotateStageRace, schedulePlan } from '../plan-calendar'
import type { Store } from '../store'

const easyRide = 2101

/**
 * Plans a season for the demo member: a race in eight weeks with a training plan, followed by a holiday at the sea. The second goal
 * comes ten weeks later, with a stage race and a triathlon on the way. There's also an easy ride each Wednesday evening, and one with
 * the club each month.
 */
export function planSeason(store: Store, calendar: Calendar, today: string) {
  const { member } = calendar
  const monday = mondayOf(today)
  const raceDay = addDays(monday, 8 * 7 + 6)
  const ids = { customPlanId: randomUUID(), plannedActivityGroupId: randomUUID() }
  const discipline = CustomPlanDiscipline.GranFondo
  const race = calendar.plan(raceDay, {
    name: 'Fenland Gran Fondo',
    notes: 'Start at 9:00 by the old windmill',
    discipline,
    customPlanId: ids.customPlanId,
    racePriority: RacePriority.A,
    duration: '04:30:00',
    distance: 120_000,
    stressEstimateType: StressEstimateType.Tss,
    stressEstimateValue: 240,
  })
  const input = {
    name: 'Road to the Fens',
    startDate: monday,
    discipline,
    experienceLevel: 1,
    defaultVolume: 1,
    useMastersPlan: false,
    aEvents: [{ id: race.id, date: raceDay, discipline, stageEventId: null }],
    bEvents: [],
    cEvents: [],
    noGoalEvents: null,
    volumeChanges: [],
    planChanges: [],
    defaultTrainingDays: null,
    trainingDayChanges: [],
    useOpeners: false,
    vacations: [],
    ftpEvaluationMode: null,
    goalDiscipline: null,
    adHocPlanId: null,
  }
  schedulePlan(store, calendar, { input }, ids)
  calendar.annotate(AnnotationType.Note, addDays(raceDay, -8), 1, {
    title: 'New chain',
    text: 'Have the bike serviced, and ride it once before the race',
    colorId: AnnotationColorId.Note,
  })
  calendar.annotate(AnnotationType.TimeOff, addDays(raceDay, 1), 7, { title: 'At the sea', colorId: AnnotationColorId.TimeOff })

  calendar.plan(addDays(raceDay, 10 * 7), {
    name: 'Coast to Coast',
    notes: 'The ferry leaves at 6:30',
    discipline,
    racePriority: RacePriority.A,
    duration: '06:00:00',
    distance: 170_000,
    stressEstimateType: StressEstimateType.Uir,
    stressEstimateValue: 7,
  })
  const stages = [
    { name: 'Prologue', duration: '00:20:00', stressEstimateValue: 10 },
    { name: 'Over the Moor', duration: '03:10:00', stressEstimateValue: 7 },
    { name: 'Harbour Criterium', duration: '01:15:00', stressEstimateValue: 9 },
  ]
  planStageRace(store, calendar, addDays(raceDay, 4 * 7 - 2), {
    name: 'Tour of the Marshes',
    notes: 'Bring lights for the tunnel',
    targetDiscipline: CustomPlanDiscipline.RollingRoadRace,
    isTri: false,
    racePriority: RacePriority.B,
    stages: stages.map((stage, day) => ({ ...stage, day, stressEstimateType: StressEstimateType.Uir })),
  })
  const legs = [
    { type: ActivityType.Swimming, distance: 1500, duration: '00:30:00', stressEstimateValue: 45 },
    { type: ActivityType.Cycling, distance: 40_000, duration: '01:10:00', stressEstimateValue: 90 },
    { type: ActivityType.Running, distance: 10_000, duration: '00:50:00', stressEstimateValue: 70 },
  ]
  planStageRace(store, calendar, addDays(raceDay, 6 * 7), {
    name: 'Reservoir Triathlon',
    notes: '',
    targetDiscipline: CustomPlanDiscipline.OlympicTriathlon,
    isTri: true,
    racePriority: RacePriority.C,
    stages: legs.map((leg) => ({ ...leg, day: 0, name: 'Reservoir Triathlon' })),
  })

  const { name, duration, tss } = store.one('workout', member, easyRide)!
  repeat(store, member, addDays(monday, -4 * 7 + 2), {
    recurType: RecurType.CustomWeekly,
    weekDays: WeekDays.Wednesday,
    // The second week's ride of this weekly activity was cancelled because of an illness.
    excludedIndices: [1],
    dataTemplate: {
      name,
      workoutId: easyRide,
      duration: Duration.fromISO(duration).as('seconds'),
      timeOfDate: 'PT18H30M',
      stressEstimateType: StressEstimateType.Tss,
      stressEstimateValue: tss,
    },
  })
  repeat(store, member, addDays(monday, -8 * 7 + 5), {
    recurType: RecurType.CustomMonthly,
    dataTemplate: {
      name: 'Club Ride',
      openType: OpenType.GroupRide,
      duration: 3 * 3600,
      timeOfDate: 'PT9H',
      stressEstimateType: StressEstimateType.Uir,
      stressEstimateValue: 4,
    },
  })
}

interface StageRace {
  name: string
  notes: string
  targetDiscipline: CustomPlanDiscipline
  isTri: boolean
  racePriority: RacePriority
  /** Stages of the race. `day` counts the days of the race from 0. */
  stages: { day: number; [field: string]: unknown }[]
}

/** Puts a race over several days, or a triathlon, on the calendar. */
function planStageRace(store: Store, calendar: Calendar, startDate: string, { stages, ...race }: StageRace) {
  const { targetDiscipline: discipline, racePriority } = race
  const plannedActivityGroupId = randomUUID()
  const activities = stages.map(({ day, ...stage }) =>
    calendar.plan(addDays(startDate, day), { discipline, racePriority, plannedActivityGroupId, ...stage }),
  )
  const effort = { duration: null, stressEstimateType: StressEstimateType.None, stressEstimateValue: 0 }
  annotateStageRace(store, calendar, {
    ...race,
    ...effort,
    startDate,
    endDate: activities.at(-1)!.date,
    plannedActivityGroupId,
    activities,
  })
}

function repeat(
  store: Store,
  memberId: number,
  startDate: string,
  { dataTemplate, ...rule }: { dataTemplate: object; [field: string]: unknown },
) {
  const who = { memberId, creatorId: memberId, created: startDate }
  const always = { endDate: null, occurrences: null, excludedIndices: [], modifierId: null, recurEvery: 1, weekDays: WeekDays.None }
  store.write('calendarRecurrence', memberId, {
    id: randomUUID(),
    ...who,
    ...always,
    templateType: RecurrenceTemplateType.PlannedActivity,
    startDate,
    ...rule,
    dataTemplate: { ...who, type: ActivityType.Cycling, date: startDate, notes: '', racePriority: RacePriority.None, ...dataTemplate },
  })
}
