import { MessageBus } from '../core/bus/message-bus'
import { TestClock } from '../core/clock'
import { ObservableValue } from '../core/observable-value'
import type { DeviceState } from '../devices/model/active-device-subject'
import { emptySecond } from '../domain/rides/file/ride-lines'
import { beatsBy } from '../platform/node/beat'
import { PlayerClockFactory } from './clock'
import { type CourseInputs, makeCourseAtTick } from './course/course-at-tick'
import { DynamicCourseFactory } from './course/dynamic-course'
import { createWorkoutPlayer, type PlayerInitResult, type WorkoutPlayerArguments } from './player-core'
import { PlayerLogger } from './player-logger'
import type { RecordedRide, TickToRecord } from './ride-persistence'

/** A workout for tests: a minute at 50 % of FTP, then a minute at 90 % whose last 20 seconds are the cooldown. */
const course: CourseInputs = {
  workoutId: 7,
  sparsePoints: [0, 60, 60, 120].map((seconds, index) => ({ seconds, ftpPercent: index < 2 ? 50 : 90 })),
  intervals: [
    { name: 'Workout', start: 0, end: 120, isFake: false, isTest: false },
    { name: 'Tempo', start: 60, end: 100, isFake: false, isTest: false },
  ],
  basedOnFtp: 200,
  trainerModes: [],
  workoutTexts: [],
  isRampTest: false,
  intensity: 100,
}

export const noReadings: DeviceState = {
  cadence: null,
  instantaneousPower: null,
  smoothedPower: null,
  heartRate: null,
  speed: null,
  isPowerAvailable: false,
  isPedalingAvailable: false,
  powerSource: null,
}

export interface TestRide extends Partial<Omit<PlayerInitResult, 'course'>> {
  course?: Partial<CourseInputs>
  args?: Partial<WorkoutPlayerArguments>
}

/** For tests: everything that a workout player needs. The test controls the time; recording and trainer are simulated and only listen. */
export function playerArguments({ course: courseChanges, args, ...ride }: TestRide = {}) {
  const time = new TestClock(Date.UTC(2024, 2, 5, 18))
  const messageBus = new MessageBus()
  const lines: string[] = []
  const write = (line: unknown) => void lines.push(String(line))
  const log = { log: write, logWithIndexing: write, logWithoutIndexing: write }
  const loggers = { makeTaggedLogger: () => log as any }
  const devices = new ObservableValue<DeviceState>(noReadings)
  const recorded: TickToRecord[] = []
  const pauses: Date[] = []
  const tickData = { workoutData: [], sparseCourseData: [], extendIntervals: [], mostRecentRealTick: emptySecond(0) }
  const all: WorkoutPlayerArguments = {
    memberSnapshot: { id: 5, ftp: 200, username: 'anna' },
    initResult: {
      course: makeCourseAtTick({ ...course, ...courseChanges }),
      guid: 'ride',
      plannedActivityIdToAssociate: null,
      recommendationReason: null,
      groupSessionInfo: null,
      previouslyRecordedData: null,
      workout: { workoutId: 7, ftpMultiplier: 0, name: 'Hills', isRampTest: false, isTest: false },
      ftp: null,
      originalFtp: null,
      ...ride,
    },
    messageBus,
    logger: new PlayerLogger(log),
    activeDeviceSubject: {
      subscribeToDeviceState: (listener) => devices.subscribe(listener),
      rrIntervals: { open: () => ({ take: () => null, close() {} }) },
    },
    dynamicCourseFactory: new DynamicCourseFactory(loggers),
    ridePersistenceFactory: {
      makeRidePersistence(recordedRide: RecordedRide) {
        recordedRide.subscribeToWillTick((tick) => recorded.push(tick))
        recordedRide.subscribeToPausedRecordingTick(({ timestamp }) => pauses.push(timestamp))
        return { tickData, written: async () => {}, flushed: async () => 'flushed' }
      },
    },
    trainerControlFactory: {
      makeTrainerControl: () => ({ mostRecentPowerMatchLog: null, mostRecentPowerMeterAndTrainerDifferencesLog: null }) as any,
    },
    workoutPlayerClockFactory: new PlayerClockFactory(messageBus, loggers, beatsBy(time)),
    classificationService: { queueRideForClassification() {}, async classifyQueuedRideData() {} },
    memberService: { current: { hasRole: () => false } as any },
    shouldMockRide: null,
    ...args,
  }
  return { args: all, time, messageBus, lines, devices, recorded, pauses }
}

export async function testPlayer(ride?: TestRide) {
  const world = playerArguments(ride)
  return { ...world, player: await createWorkoutPlayer(world.args) }
}
