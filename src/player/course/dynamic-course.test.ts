import { expect, test } from 'vitest'
import { ObservableValue } from '../../core/observable-value'
import { SimpleEmitter } from '../../core/simple-emitter'
import { FtpTestWorkouts } from '../../domain/ftp'
import type { ExtendInterval } from '../../domain/rides/course'
import { type ControlMessage, type PlayerInternalEvent, PlayerMessage, PlayerStageType, type StageRecord } from '../commands'
import { makeCourseAtTick } from './course-at-tick'
import { DynamicCourseFactory } from './dynamic-course'

const interval = (name: string, start: number, end: number) => ({ name, start, end, isFake: false, isTest: false })
const points = (text: string) =>
  text.split(' ').map((point) => ({ seconds: Number(point.split(',')[0]), ftpPercent: Number(point.split(',')[1]) }))
const initial = {
  workoutId: 7,
  sparsePoints: points('0,50 300,50 300,90 900,90 900,40 1200,40'),
  intervals: [interval('Workout', 0, 1200), interval('Tempo', 300, 900)],
  basedOnFtp: 200,
  trainerModes: [],
  workoutTexts: [{ startTicks: 310, durationTicks: 8, text: 'Tempo', rampTestCooldownOffset: null }],
  isRampTest: false,
  intensity: 100,
}

function riding(workoutId = 7) {
  const stage = new ObservableValue<StageRecord>({ stage: PlayerStageType.Running, completionType: null })
  const messages = new SimpleEmitter<ControlMessage>()
  const ticks = new SimpleEmitter<{ tick: number }>()
  const over = new SimpleEmitter()
  const logged: string[] = []
  const committed: string[] = []
  const events: PlayerInternalEvent['type'][] = []
  const log = { logWithIndexing: (line: string) => logged.push(line) }
  const course = new DynamicCourseFactory({ makeTaggedLogger: () => log as any }).makeDynamicCourse(
    makeCourseAtTick({ ...initial, workoutId, isRampTest: workoutId === FtpTestWorkouts.RampTest }),
    {
      subscribeToStage: (listener) => stage.subscribe(listener),
      subscribeToControlMessages: (listener) => messages.subscribe(listener),
      subscribeToTick: (listener) => ticks.subscribe(listener),
      subscribeToDispose: (listener) => over.subscribe(listener),
      publishInternalEvent: ({ type }) => events.push(type),
    },
  )
  course.didCommitExtendIntervalEvents.subscribe(({ start, duration, undo }: ExtendInterval) =>
    committed.push(`${undo ? '-' : '+'}${duration} at ${start}`),
  )
  const ask = (requestedAtTick: number, duration: number) =>
    messages.emit({ type: PlayerMessage.ExtendIntervalRequested, undo: !duration, duration, requestedAtTick, isWarmupExtendable: true })
  return {
    stage,
    messages,
    over,
    logged,
    committed,
    events,
    course,
    play: (tick: number) => ticks.emit({ tick }),
    extend: ask,
    undo: (tick: number) => ask(tick, 0),
    text: () => course.courseEvents.value.sparsePoints.map(({ seconds, ftpPercent }) => `${seconds},${ftpPercent}`).join(' '),
    steps: () => course.courseEvents.value.intervals.map(({ name, start, end }) => `${name} ${start}-${end}`),
  }
}

test('a longer warmup moves everything after it, and undoing two extensions restores the course', () => {
  const { play, extend, undo, text, course, committed, logged } = riding()
  extend(0, 60)
  expect({ logged, committed }).toEqual({ logged: [], committed: [] })
  play(100)
  extend(100, 60)
  extend(100, 30)
  expect(text()).toBe('0,50 390,50 390,90 990,90 990,40 1290,40')
  expect(course.courseEvents.value.workoutTexts[0]!.startTicks).toBe(400)
  expect(course.courseEvents.value.intervals.map(({ end }) => end)).toEqual([1290, 990])
  for (let times = 0; times < 3; times++) undo(100)
  expect(text()).toBe('0,50 300,50 300,90 900,90 900,40 1200,40')
  expect(committed).toEqual(['+60 at 300', '+30 at 360', '-30 at 360', '-60 at 300'])
  expect(logged).toEqual(['No extend interval to undo'])
})

test.each([
  ['what was ridden of the added time stays', 320, 320, ['+60 at 300', '-60 at 300', '+20 at 300']],
  ['what the rider only looks at is not ridden', 320, 1000, ['+60 at 300', '-60 at 300', '+20 at 300']],
  ['a rider who looks back keeps none of it', 320, 200, ['+60 at 300', '-60 at 300']],
  ['all of it is ridden', 360, 360, ['+60 at 300']],
])("an undo removes only the part that wasn't ridden: %s", (_, tick, lookingAt, expected) => {
  const { play, extend, undo, committed } = riding()
  play(100)
  extend(100, 60)
  play(tick)
  undo(lookingAt)
  expect(committed).toEqual(expected)
})

test('a rider who goes back in the workout after an undo can also undo what was ridden of the added time', () => {
  const { play, extend, undo, text } = riding()
  play(100)
  extend(100, 60)
  extend(100, 30)
  play(370)
  undo(370)
  play(200)
  undo(200)
  expect(text()).toBe('0,50 360,50 360,90 960,90 960,40 1260,40')
})

test('neither the main part of a workout nor a finished ride can be extended', () => {
  const { play, extend, stage, text, logged } = riding()
  play(400)
  extend(400, 60)
  stage.emit({ stage: PlayerStageType.WorkoutComplete, completionType: 1 })
  extend(1000, 60)
  expect(logged).toEqual(['Can\'t extend interval. {"tick":400,"stage":0}', 'Can\'t extend interval. {"tick":1000,"stage":2}'])
  expect(text()).toBe('0,50 300,50 300,90 900,90 900,40 1200,40')
})

test('changing the intensity changes every target, whatever the intensity was before', () => {
  const { messages, text, course } = riding()
  const change = (percentChange: number, value: number) =>
    messages.emit({ type: PlayerMessage.IntensityChangeRequested, percentChange, value })
  change(5, 105)
  expect(text()).toBe('0,52.5 300,52.5 300,94.5 900,94.5 900,42 1200,42')
  change(-5, 100)
  expect({ text: text(), intensity: course.courseEvents.value.intensity }).toEqual({
    text: '0,50 300,50 300,90 900,90 900,40 1200,40',
    intensity: 100,
  })
})

test('a ramp test is planned two minutes ahead, and gets one cooldown, from where the rider stops', () => {
  const { play, messages, text, steps, events, logged, course, over } = riding(FtpTestWorkouts.RampTest)
  expect(steps()).toEqual(['Workout 0-360000', 'Warmup 0-300', 'Step 1 300-360', 'Step 2 360-420'])
  play(299)
  expect(course.courseEvents.value.lastTickToDisplay).toBe(420)
  play(300)
  expect(text()).toBe('0,46 300,46 300,52 360,52 360,58 420,58 420,64 480,64')
  play(430)
  const cool = () => messages.emit({ type: PlayerMessage.CreateRampTestCooldown, cooldownFtp: 100 })
  cool()
  cool()
  expect(text()).toBe('0,46 300,46 300,52 360,52 360,58 420,58 420,64 430,64 430,20 730,15')
  expect(steps()).toEqual(['Workout 0-730', 'Warmup 0-300', 'Step 1 300-360', 'Step 2 360-420', 'Step 3 420-430', 'Cooldown 430-730'])
  expect({ events, logged }).toEqual({ events: ['RAMP_TEST_COOLDOWN_CREATED'], logged: ["Can't create ramp test cooldown twice."] })
  play(700)
  over.emit()
  play(900)
  expect(course.courseEvents.value.lastTick).toBe(730)
})
