import { setTimeout as wait } from 'node:timers/promises'
import { systemClock } from '../../src/core/clock'
import { ObservableValue } from '../../src/core/observable-value'
import { SimpleEmitter } from '../../src/core/simple-emitter'
import type { DeviceState } from '../../src/devices/model/active-device-subject'
import type { ExtendInterval } from '../../src/domain/rides/course'
import { translate } from '../../src/members/locale/catalog'
import { type ControlMessage, PlayerStageType } from '../../src/player/commands'
import { type CourseAtTick, type CourseInputs, makeCourseAtTick } from '../../src/player/course/course-at-tick'
import type { CourseTick, WorkoutPlayer } from '../../src/player/player-core'
import { StageMachine } from '../../src/player/stage-machine'
import { Simulator } from '../../standins/devices/link'
import { openReadyApplication } from './ready-application'
import type { RideOptions, SteeredRide } from './ride-here'
import { openRideStore } from './ride-store'

/**
 * Global objects of the main window's page: its services, which can be got by name, and the ride that the function `begin` creates there.
 */
declare const services: { get(name: symbol): any }
declare const ridden: { player: WorkoutPlayer; news: News }

/** Everything that has happened in the ride since this demo last asked for it. */
interface News {
  /**
   * Seconds of the ride and sensor readings in the order of their arrival. The order matters: a second that came after newer readings would
   * show old values.
   */
  played: (CourseTick | DeviceState)[]
  stages: (PlayerStageType | null)[]
  courses: CourseInputs[]
  extensions: ExtendInterval[]
  lines: string[]
}

// All functions from here to `fail` run in the main window's page.

async function begin(workoutId: number, resume: boolean) {
  const { current, memberSettingService } = services.get(Symbol.for('MemberService'))
  const preparation = services.get(Symbol.for('RidePreparation'))
  const trainer = services.get(Symbol.for('TrainerModeConfigurationSession'))
  const news: News = { played: [], stages: [], courses: [], extensions: [], lines: [] }
  const ride = resume
    ? await preparation.resumedRide(memberSettingService.value('crashedRideId'))
    : await preparation.newRide({ workoutId, basedOnFtp: current.ftp })
  const player: WorkoutPlayer = await services.get(Symbol.for('PlayerBuilder')).build(ride, {
    notices: { show: (_: string, { text }: { text: string }) => news.lines.push(text) },
    async refreshDayStatus() {},
  })
  player.onStageChange((stage) => news.stages.push(stage))
  player.onCourseChange((course) => news.courses.push(course))
  player.onExtendIntervalCommitted((extension) => news.extensions.push(extension))
  player.subscribeToDeviceState((state) => news.played.push(state))
  let wasInErg: boolean | undefined
  player.onTick((tick) => {
    news.played.push(tick)
    const { isWorkoutInErgMode } = trainer
    if (wasInErg !== isWorkoutInErgMode) news.lines.push(isWorkoutInErgMode ? 'The trainer sets a target' : 'The trainer sets no target')
    wasInErg = isWorkoutInErgMode
  })
  Object.assign(globalThis, { ridden: { player, news } })
  return { loaded: player.workoutLoaded, previous: player.previouslyRecordedData }
}

function takeNews(): News {
  const { played, stages, courses, extensions, lines } = ridden.news
  return {
    played: played.splice(0),
    stages: stages.splice(0),
    courses: courses.splice(0),
    extensions: extensions.splice(0),
    lines: lines.splice(0),
  }
}

const send = (message: ControlMessage) => ridden.player.onControlMessage(message)

function fail() {
  const end = ridden.player.onTick(() => {
    end()
    throw new Error('A part of the screen has failed')
  })
}

/**
 * Rides a workout in the main window of the built application, on the simulated trainer. `npm run simulator` shows the commands that the
 * trainer gets.
 */
export async function rideInApplication({ workoutId, resume, folder, log, tell }: RideOptions): Promise<SteeredRide> {
  const { run, end, folder: data } = await openReadyApplication(folder)
  const { loaded, previous } = await run(begin, workoutId, resume)

  const ticks = new SimpleEmitter<CourseTick>()
  const courses = new ObservableValue<CourseAtTick | undefined>(undefined)
  // Keeps a copy of the ride's stage, such as riding or paused. The page reports its own stage only with the next news, and until then the
  // simulated rider would press the same button again.
  const stages = new StageMachine(log, () => {})
  const extensions = new SimpleEmitter<ExtendInterval>()
  const devices = new ObservableValue<DeviceState | undefined>(undefined)
  async function hear() {
    const news = await run(takeNews)
    for (const course of news.courses) courses.emit(makeCourseAtTick(course))
    for (const one of news.played) 'tick' in one ? ticks.emit(one) : devices.emit(one)
    for (const extension of news.extensions) extensions.emit(extension)
    for (const line of news.lines) tell(translate(line))
    const { Running, WorkoutComplete } = PlayerStageType
    if (stages.current.stage === Running && news.stages.includes(WorkoutComplete)) stages.dispatch({ type: 'END_TICK_REACHED' })
  }
  await hear()
  const simulator = new Simulator()
  const store = await openRideStore(data, systemClock, log)
  const start = performance.now()
  let passed = 0
  async function stored() {
    const isStored = async () => {
      const ride = await store.rides.find(loaded.guid)
      return !ride || ride.isStable || ride.isDeleted
    }
    for (let tries = 0; tries < 30 && !(await isStored()); tries++) await wait(1000)
  }
  return {
    player: {
      workoutLoaded: loaded,
      previouslyRecordedData: previous,
      onTick: (listener) => ticks.subscribe(listener),
      onStageChange: (listener) => stages.subscribe(({ stage }) => listener(stage)),
      onCourseChange: (listener) => courses.subscribe((course) => course && listener(course)),
      onNextTickChange: (listener) => ticks.subscribe(({ tick }) => listener(tick + 1)),
      onExtendIntervalCommitted: (listener) => extensions.subscribe(listener),
      subscribeToDeviceState: (listener) => devices.subscribe((state) => state && listener(state)),
      onDispose: () => () => {},
      onControlMessage(message) {
        void run(send, message)
        stages.dispatch(message)
      },
      flushed: stored,
    },
    store,
    clock: systemClock,
    stored,
    pedal: (isPedaling) => void simulator.call('tell', [isPedaling ? 'pedal' : 'stop']),
    measure: (isMeasuring) => void simulator.call('tell', [isMeasuring ? 'on' : 'off', 'strap']),
    fail: () => void run(fail),
    async pass() {
      await wait(start + 1000 * ++passed - performance.now())
      await hear()
    },
    async end() {
      await store.close()
      simulator.close()
      await end()
    },
  }
}
