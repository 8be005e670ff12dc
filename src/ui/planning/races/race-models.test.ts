import { DateTime, Duration } from 'luxon'
import { expect, test, vi } from 'vitest'
import { ActivityType, StressEstimateType } from '../../../enums/activity'
import { CustomPlanDiscipline, RacePriority } from '../../../enums/calendar'
import { disciplineOptions } from './discipline-options'
import { PlanEventModel, type RaceValues } from './plan-event'
import type { RaceSurroundings } from './race-model'
import { StageEventModel } from './stage-event'

const { Swimming, Cycling, Running } = ActivityType
const day = (text: string) => DateTime.fromISO(text, { zone: 'utc' })
const minutes = (count: number) => Duration.fromMillis(count * 60_000)

// Data with which the races are validated. Their training plan begins on a Wednesday.
const surroundings: RaceSurroundings = {
  planStartDate: day('2026-06-10'),
  members: { todaysDate: day('2026-06-01'), current: { isMetric: true } },
  existingPlans: [{ id: 'base', name: 'Base', start: day('2026-09-16'), end: day('2026-10-14') }],
}
const race: RaceValues = { name: 'Hill Climb', discipline: CustomPlanDiscipline.TimeTrial, date: day('2026-07-01'), duration: minutes(60) }

test.each<[RaceValues, field: string, message: string | null]>([
  [{}, 'date', null],
  [{ name: '  ' }, 'name', 'Please enter a title.'],
  [{ discipline: CustomPlanDiscipline.UNSPECIFIED_EVENT_TYPE }, 'discipline', 'Please select a discipline.'],
  [{ discipline: null }, 'discipline', 'Please select a discipline.'],
  [{ duration: null }, 'duration', 'Please enter a duration.'],
  [{ duration: null, type: Swimming, distance: 1500 }, 'duration', null],
  [{ isManualComplete: true, actualDuration: minutes(0) }, 'actualDuration', 'Please enter a duration.'],
  [{ date: null }, 'date', 'Please enter a valid date.'],
  [{ date: day('2028-06-02') }, 'date', 'Please enter a valid date.'],
  [{ date: day('2026-06-09'), racePriority: RacePriority.B }, 'date', 'Cannot plan this far in the past.'],
  [{ date: day('2026-06-14') }, 'date', 'Events must be after the week of the plan start.'],
  [{ date: day('2026-06-14'), racePriority: RacePriority.B }, 'date', null],
  [{ date: day('2026-06-15') }, 'date', null],
  [
    { date: day('2026-09-07') },
    'date',
    "This event's rest week will occur during or after Base. Choose a different date or add this event to your existing plan.",
  ],
  [{ date: day('2026-09-07'), racePriority: RacePriority.B }, 'date', null],
  [
    { date: day('2026-12-01') },
    'date',
    'This event occurs during or after Base. Choose a different date or add this event to your existing plan.',
  ],
])('with %j, the %s of a race has the error %s', (values, field, message) => {
  const model = new PlanEventModel(surroundings, { ...race, ...values })
  expect({ validateFormSync: model.validateFormSync(), firstErrorMessage: model.getFirstErrorMessage(field) }).toEqual({
    validateFormSync: message === null,
    firstErrorMessage: message,
  })
})

test('a race without a priority gets the highest one', () => {
  expect(new PlanEventModel(surroundings, { racePriority: RacePriority.None }).racePriority).toBe(RacePriority.A)
})

test('the stress score of a race is calculated from its rating and duration, that of a swim is entered', () => {
  const model = new PlanEventModel(surroundings, race)
  model.updateStressEstimateValues({ stressEstimateType: StressEstimateType.Uir, stressEstimateValue: 10, tss: 100 })
  model.updateDuration(minutes(30))
  expect(model.tss).toBe(50)
  const swim = new PlanEventModel(surroundings, { ...race, type: Swimming })
  swim.updateDistance('1500')
  expect({ distance: swim.distance, stressEstimateType: swim.stressEstimateType, stressEstimateValue: swim.stressEstimateValue }).toEqual({
    distance: 1500,
    stressEstimateType: StressEstimateType.Tss,
    stressEstimateValue: -1,
  })
  swim.updateDistance('far')
  swim.updateDistance('-50')
  expect(swim.distance).toBe(1500)
})

test('for a race that is over, the fields change the actual values', () => {
  const model = new PlanEventModel(surroundings, { ...race, notes: 'Start slowly', tss: 80, isManualComplete: true })
  const { notes } = model.fieldProps
  expect({ label: notes.label, notes: notes.value }).toEqual({ label: 'Actual Description (Optional)', notes: 'Start slowly' })
  notes.onChange('')
  model.updateDuration(minutes(50))
  expect(new PlanEventModel(surroundings, model).fieldProps.notes.value).toBe('')
  expect(model).toMatchObject({ notes: 'Start slowly', duration: minutes(60), actualDuration: minutes(50), actualTss: 80 })
})

test('a finished leg has its actual duration, not an estimated one', () => {
  const leg = { ...race, duration: null, distance: 40_000, isManualComplete: true, actualDuration: minutes(90) }
  const { fieldProps } = new PlanEventModel({ ...surroundings, isTri: true }, leg)
  expect(fieldProps.duration!.value).toEqual(minutes(90))
})

test('the legs of a triathlon have the distances of its discipline, and keep their order', () => {
  const triathlon = new StageEventModel(
    { ...surroundings, isTri: true },
    { discipline: CustomPlanDiscipline.OlympicTriathlon, name: 'Lake' },
  )
  for (const type of [Swimming, Cycling, Running, Cycling]) triathlon.addEvent(triathlon.generateNewPlanEventFromStageEvent(type))
  triathlon.sortEventsByDate()
  triathlon.updateTriRaceDates(day('2026-07-01'))
  const legs = triathlon.events.map((leg) => [leg.type, leg.distance, leg.duration!.as('seconds'), leg.tss, leg.date!.toISODate()])
  expect(legs).toEqual([
    [Swimming, 1500, 1800, 0, '2026-07-01'],
    [Cycling, 40_000, 5600, 0, '2026-07-01'],
    [Running, 10_000, 4200, 0, '2026-07-01'],
  ])
  expect({ canAddMoreEvents: triathlon.canAddMoreEvents, validateFormSync: triathlon.validateFormSync() }).toEqual({
    canAddMoreEvents: false,
    validateFormSync: true,
  })
  triathlon.updateTriRaceDates(day('2026-06-14'))
  triathlon.validateFormSync()
  expect(triathlon.getFirstErrorMessage('date')).toBe('Events must start a minimum of one week after your plan starts.')
})

test('a stage race lasts from its first to its last stage, and its stages take its discipline and priority', () => {
  const tour = new StageEventModel(surroundings, { name: 'Tour', events: [{ ...race, date: day('2026-07-03') }, race] })
  tour.sortEventsByDate()
  tour.updateDiscipline(CustomPlanDiscipline.Criterium)
  tour.updateRacePriority(RacePriority.B)
  expect({ startDate: tour.startDate, endDate: tour.endDate }).toEqual({ startDate: day('2026-07-01'), endDate: day('2026-07-03') })
  expect(tour.events.map(({ date, discipline, racePriority }) => [date!.day, discipline, racePriority])).toEqual([
    [1, CustomPlanDiscipline.Criterium, RacePriority.B],
    [3, CustomPlanDiscipline.Criterium, RacePriority.B],
  ])
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  tour.removeEvent('unknown')
  expect({ eventsCount: tour.events.length, lastCall: warn.mock.lastCall, validateFormSync: tour.validateFormSync() }).toEqual({
    eventsCount: 2,
    lastCall: ['Event not found in list'],
    validateFormSync: true,
  })
})

test('disciplines are listed below their categories, with stage races last', () => {
  const options = disciplineOptions()
  const names = options.filter(({ disabled }) => disabled).map(({ text, value }) => `${text} ${value}`)
  expect(names.filter((name) => !name.startsWith('-'))).toEqual(['Road Racing -5', 'Triathlon -7', 'Off-Road -9', 'Other -11'])
  expect([options.length, options[0], options.at(-1)!.text]).toEqual([
    27,
    { text: 'Please select a discipline', value: -2, useAsTargetDiscipline: true, disabled: false },
    'Stage Race',
  ])
  expect(disciplineOptions(true).at(-1)!.text).toBe('Short Track')
})
