/*
 * Tests how calendar entries derive their last day, their kind and the data of that kind. The
 * first test reads an entry back from a test database and then changes the member's time zone in
 * the same context. The others build unsaved entries from a one-day note with some fields
 * replaced.
 */
import { DateTime, Duration } from 'luxon'
import { runInAction } from 'mobx'
import { expect, test } from 'vitest'
import type { AnnotationRow } from '../db/tables/annotations'
import { openTestContext } from '../domain/test-context'
import { AnnotationType, CustomPlanDiscipline } from '../enums/calendar'
import { PlanKind } from '../enums/planning'
import { annotationsOfGroup, annotationToVacation, createAnnotation, PlannedActivityGroup } from './annotations'

const { CustomPlanBlock, CustomPlanStart, Note, PlanStart, PlanWeek, StageRace, TimeOff } = AnnotationType
const days = (count: number) => Duration.fromObject({ days: count })
const annotationRow = (fields: Partial<AnnotationRow>) => createAnnotation({ memberId: 7, date: DateTime.utc(2026, 3, 27), ...fields })
const show = (fields: Partial<AnnotationRow>) => new PlannedActivityGroup(annotationRow(fields))

test('time off ends on its last day in every zone, also when summer time begins in between', async () => {
  const { db, members } = await openTestContext()
  await db.annotations.saveBatch([
    annotationRow({ id: 'off', typeId: TimeOff, duration: days(5), plannedActivityGroupId: 'plan' }),
    annotationRow({ id: 'note' }),
  ])
  const [off] = await annotationsOfGroup(db, 'plan')
  for (const zone of ['America/Los_Angeles', 'Europe/Berlin', 'Pacific/Auckland']) {
    // The dates are computed when they are read, so the same entry shows midnight of whichever
    // zone is set now.
    runInAction(() => (members.timezoneId = zone))
    const shown = [off!.renderDate, off!.renderEndDate].map((date) => date.toFormat('MM-dd HH:mm z'))
    // The first day counts, so five days from 27 March end on 31 March. In Berlin the clock skips
    // an hour on 29 March, which must not move the end.
    expect(shown).toEqual([`03-27 00:00 ${zone}`, `03-31 00:00 ${zone}`])
  }
  expect(annotationToVacation(off!)).toMatchObject({ startDate: DateTime.utc(2026, 3, 27), endDate: DateTime.utc(2026, 3, 31) })
})

// Hours are rounded to whole days, at least one: 47 / 24 and 49 / 24 both give 2, so the entry
// ends on the 28th. A duration of 0 still fills the 27th.
test.each([
  [0, 27],
  [24, 27],
  [47, 28],
  [49, 28],
])('an annotation of %i hours ends on the %ith', (hours, last) => {
  expect(show({ duration: Duration.fromObject({ hours }) }).endDate).toEqual(DateTime.utc(2026, 3, last))
})

test('an annotation tells its kind, and has the data of that kind', () => {
  const start = DateTime.utc(2026, 3, 30)
  const race = {
    Name: 'Tour',
    Notes: null,
    StartDate: start,
    EndDate: start,
    Duration: 7200,
    RacePriority: 1,
    StressEstimateType: 1,
    StressEstimateValue: 200,
    TargetDiscipline: CustomPlanDiscipline.Criterium,
    IsTri: false,
  }
  const group = { plannedActivityGroupId: 'group' }
  // The order matters: the expected lists below match these entries by position.
  const kinds = [
    show({ ...group, typeId: PlanStart, data: 101 }),
    show({ ...group, typeId: PlanWeek, data: 101 }),
    show({ ...group, typeId: CustomPlanStart, data: { id: 'plan' } }),
    show({ ...group, typeId: CustomPlanBlock, data: { id: 'block', start } }),
    show({ ...group, typeId: CustomPlanBlock, data: { id: 'block' } }),
    show({ ...group, typeId: StageRace, data: race }),
    show({ ...group, typeId: StageRace, data: { ...race, IsTri: true, Duration: 0 } }),
    show({ ...group, typeId: TimeOff }),
    show({ typeId: Note }),
  ]
  // The week entry carries 101 too, but a plan's number is read from plan starts alone. A block
  // without a start gives null.
  const told = kinds.map((kind) => [kind.plannedActivityGroupType, kind.planId, kind.customPlanId, kind.customPlanBlockData])
  expect(told).toEqual([
    [PlanKind.Plan, 101, null, null],
    [null, null, null, null],
    [PlanKind.CustomPlan, null, 'plan', null],
    [null, null, null, { id: 'block', start }],
    [null, null, null, null],
    [PlanKind.StageEvent, null, null, null],
    [PlanKind.TriathlonEvent, null, null, null],
    [null, null, null, null],
    [null, null, null, null],
  ])
  expect(kinds.map((kind) => [kind.isCustomPlan, kind.isCustomPlanHiatus])).toEqual([
    ...Array(7).fill([true, false]),
    [false, true],
    [false, false],
  ])
  const [tour, triathlon] = kinds.slice(5).map(({ stageEventData }) => stageEventData)
  const { Criterium } = CustomPlanDiscipline
  expect(tour).toMatchObject({ name: 'Tour', startDate: start, discipline: -1, targetDiscipline: Criterium })
  // The stored duration is in seconds, so 7200 becomes 2 hours, and 0 means that there is none.
  expect([tour!.duration!.as('hours'), triathlon!.duration]).toEqual([2, null])
  // For a triathlon the stored target discipline moves to `discipline`, and `targetDiscipline` is
  // null.
  expect(triathlon).toMatchObject({ discipline: Criterium, targetDiscipline: null })
})
