import { DateTime } from 'luxon'
import { expect, test } from 'vitest'
import { demoMember } from '../../standins/web-service/seeds/members'
import { serviceForTests } from '../../standins/web-service/test-client'
import { CustomPlansClient } from '../api/endpoints/planning/custom-plans'
import { PlanBuilderEndpoint } from '../api/endpoints/planning/plan-builder'
import { clientFor } from '../api/test-client'
import { readRecord } from '../domain/web-records/fields'
import { ActivityType } from '../enums/activity'
import { AnnotationType, CustomPlanDiscipline } from '../enums/calendar'
import { OpenType } from '../enums/planning'
import { type PlanBuilderInput, planChangesByStart, planInputFromRecord, planInputToRecord, planPhaseFields, planToRecord } from './plans'

const { running } = serviceForTests()

const day = (date: string) => DateTime.fromISO(date, { zone: 'utc' })
const span = { start: day('2026-08-17'), end: day('2026-08-23') }
const slot = { activityType: ActivityType.Cycling, day: 2, useOutsideAlternatives: true, timeOfDay: '18:30:00' }
const week = [[], [{ ...slot, preferredDuration: 60, openType: OpenType.None }], [], [], [], [], []]
const input: PlanBuilderInput = {
  name: 'Summer',
  startDate: day('2026-08-03'),
  noGoalEvents: { end: day('2026-09-27') },
  aEvents: [],
  bEvents: [],
  cEvents: [],
  useOpeners: false,
  vacations: [
    {
      id: 'off',
      title: 'Sea',
      description: '',
      typeId: AnnotationType.TimeOff,
      colorId: 25,
      startDate: day('2026-08-31'),
      endDate: day('2026-09-06'),
      adaptAroundVacation: true,
      isExisting: true,
    },
    {
      id: 'fair',
      title: 'Village fair',
      description: '',
      typeId: AnnotationType.TimeOff,
      colorId: 25,
      startDate: day('2026-09-12'),
      endDate: null,
      adaptAroundVacation: true,
      isExisting: true,
    },
  ],
  discipline: CustomPlanDiscipline.RoadEndurance,
  goalDiscipline: null,
  experienceLevel: 2,
  defaultVolume: 1,
  volumeChanges: [{ ...span, change: 2 }],
  defaultTrainingDays: week,
  trainingDayChanges: [
    { ...span, change: week },
    { ...span, change: null },
  ],
  planChanges: [],
  ftpEvaluationMode: 0,
  adHocPlanId: null,
  useMastersPlan: false,
}

test('a plan that was saved comes back from the service unchanged, with its dates', async () => {
  const builder = new PlanBuilderEndpoint(clientFor(running().url, demoMember.username, demoMember.password))
  // The dates on a form may be midnights in the member's time zone instead of UTC.
  const inAuckland = { ...input, startDate: input.startDate.setZone('Pacific/Auckland', { keepLocalTime: true }) }
  const { CustomPlanId } = await builder.savePlan(planToRecord(inAuckland, {}, 1001, DateTime.utc()))
  const { Input } = await builder.fetchCustomPlan(CustomPlanId!)
  expect(planInputFromRecord(Input)).toEqual(input)
  expect(planInputToRecord(planInputToRecord(input) as PlanBuilderInput)).toEqual(planInputToRecord(input))

  const [plan] = await new CustomPlansClient(builder.http, { log() {} }).getCurrent()
  expect(readRecord(planPhaseFields, plan!)).toMatchObject({
    id: CustomPlanId,
    name: 'Summer',
    start: input.startDate,
    end: day('2026-09-27'),
  })
})

test('fields that the service leaves out are empty', () => {
  const lists = { vacations: [], volumeChanges: [], trainingDayChanges: [], planChanges: [] }
  expect(planInputFromRecord({ Name: 'Old', PlanChanges: null })).toEqual({
    name: 'Old',
    ...lists,
    noGoalEvents: null,
    defaultTrainingDays: null,
  })
  expect(planInputFromRecord({ NoGoalEvents: {} }).noGoalEvents).toEqual({ end: null })
})

test('of two changes that begin on the same day, the later one counts', () => {
  const changes = [1, 2].map((change) => ({ ...span, change }))
  expect([...planChangesByStart(changes).values()]).toEqual([changes[1]])
})
