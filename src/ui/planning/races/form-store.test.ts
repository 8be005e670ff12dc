import { expect, test } from 'vitest'
import { CustomPlanDiscipline, RacePriority } from '../../../enums/calendar'
import { EventFormStore, type RaceOwner } from './form-store'
import { newRace, newTour, newTriathlon, raceSurroundings, SceneOwner } from './test-races'

const { members } = raceSurroundings
const minutes = (count: number) => newRace().duration!.shiftTo('minutes').set({ minutes: count })

function openRace(parts: Partial<RaceOwner> = {}, event = newRace()) {
  const vm = new SceneOwner(parts)
  return { vm, store: new EventFormStore(vm, members, { event }) }
}

function openTour(event = newTour()) {
  const vm = new SceneOwner()
  return { vm, store: new EventFormStore(vm, members, { event, viewType: 'stage' }) }
}

test('an A race shows an error below its date if another one is too close, and can be saved one day later', async () => {
  const goal = { id: 'goal', racePriority: RacePriority.A, date: newRace().date!.plus({ weeks: 10 }) }
  const { vm, store } = openRace({ aEvents: [goal] })
  store.updateRaceDate(goal.date.minus({ weeks: 8 }))
  expect({ nextStage: await store.nextStage(false), taken: vm.taken }).toEqual({ nextStage: false, taken: [] })
  expect(store.getFirstErrorMessage('date')).toBe('Your A races should be at least 8 weeks apart.')
  store.updateRaceDate(goal.date.minus({ weeks: 8, days: 1 }))
  expect({
    firstErrorMessage: store.getFirstErrorMessage('date'),
    nextStage: await store.nextStage(false),
    takenCount: vm.taken.length,
  }).toEqual({ firstErrorMessage: null, nextStage: true, takenCount: 1 })
})

test('the form stays open and shows the reason if a race is refused', async () => {
  const refuse = () => Promise.reject(new Error('No such day'))
  const { store } = openRace({ addEvent: refuse })
  expect({ nextStage: await store.nextStage(false), saveError: store.saveError, isSaving: store.isSaving }).toEqual({
    nextStage: false,
    saveError: 'No such day',
    isSaving: false,
  })
})

test('a missing or negative stress score shows an error below its field', async () => {
  for (const tss of [null, -1]) {
    const { store } = openRace()
    store.updateStressEstimateValues({ stressEstimateType: 1, stressEstimateValue: -1, tss })
    expect({ nextStage: await store.nextStage(false), firstErrorMessage: store.currentViewEvent.getFirstErrorMessage('tss') }).toEqual({
      nextStage: false,
      firstErrorMessage: 'Stress estimate value must be a positive value',
    })
  }
})

test('a new stage has the day of the previous one, and after a stage was discarded, the last remaining one is shown', async () => {
  const { vm, store } = openTour()
  await store.nextStage(true)
  store.updateRaceDate(newRace().date)
  expect(store.disableAddStage).toBe(true)
  for (let count = 0; count < 3; count++) {
    if (count > 0) await store.saveCurrentAndGotoNewStage()
    store.stageRace!.getEvent(store.currentViewEventId)!.updateDuration(minutes(120))
  }
  const { stages } = store.stageRace!
  expect(stages.map(({ date }) => date)).toEqual([newRace().date, newRace().date, newRace().date])
  store.setModelProp('name')('')
  expect({ disableAddStage: store.disableAddStage, nextStage: await store.nextStage(false) }).toEqual({
    disableAddStage: true,
    nextStage: false,
  })
  store.setConfirmDiscardStage(store.currentViewEventId)
  store.discardStage()
  expect({ currentViewEventId: store.currentViewEventId, disableAddStage: store.disableAddStage }).toEqual({
    currentViewEventId: stages[1]!.id,
    disableAddStage: false,
  })
  expect({ nextStage: await store.nextStage(false), taken: vm.taken }).toEqual({ nextStage: true, taken: [store.stageRace] })
})

test('no stage can be added beyond the maximum', () => {
  const { store } = openTour()
  for (let count = 0; count < 25; count++) store.setAndGotoNextEvent()
  expect({ stagesCount: store.stageRace!.stages.length, currentPosition: store.currentPosition, showNext: store.showNext }).toEqual({
    stagesCount: 21,
    currentPosition: 20,
    showNext: false,
  })
})

test('a race can become a triathlon, a stage race and a single race again, and keeps the fields that they share', () => {
  const { store } = openRace()
  const { id, name, date } = store.planEvent!
  store.updateDiscipline(CustomPlanDiscipline.SprintTriathlon)
  store.setAndGotoNextEvent()
  expect({ isTriRace: store.isTriRace, distance: store.triSwim!.distance }).toEqual({ isTriRace: true, distance: 750 })
  store.goBack()
  store.updateDiscipline(CustomPlanDiscipline.DISPLAY_ONLY_STAGE_RACE)
  store.updateDiscipline(CustomPlanDiscipline.UNSPECIFIED_EVENT_TYPE)
  expect({ isTriRace: store.isTriRace, isStageOverview: store.isStageOverview, stages: store.stageRace!.stages }).toEqual({
    isTriRace: false,
    isStageOverview: true,
    stages: [],
  })
  store.updateDiscipline(CustomPlanDiscipline.Gravel)
  expect(store.currentViewEvent).toMatchObject({ id, name, date, discipline: CustomPlanDiscipline.Gravel, tss: newRace().tss })
})

test('a triathlon on the day of another goal shows an error below its priority, as a whole and on one of its legs', async () => {
  const event = newTriathlon()
  const aEvents = [{ id: 'goal', racePriority: RacePriority.A, date: event.date }]
  for (const currentViewEventId of ['', event.events[0]!.id]) {
    const store = new EventFormStore(new SceneOwner({ aEvents }), members, { event, viewType: 'stage', currentViewEventId })
    expect(await store.nextStage(false)).toBe(false)
    expect(store.getFirstErrorMessage('racePriority')).toBe('Your A races should be at least 8 weeks apart.')
  }
})
