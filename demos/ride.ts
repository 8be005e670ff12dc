import { parseArgs } from 'node:util'
import type { TaggedLogger } from '../src/core/logging/tagged-logger'
import { workouts } from '../src/db/seed/catalogue'
import { isRampTest } from '../src/domain/ftp'
import { TickStatus } from '../src/domain/rides/ride-lines'
import { PlayerMessage, PlayerStageType } from '../src/player/commands'
import type { CourseAtTick } from '../src/player/course/course-at-tick'
import { TickRecorder } from '../src/player/tick-recorder'
import { rideHere } from './shared/ride-here'
import { rideInApplication } from './shared/ride-in-application'

const usage = `npm run ride -- [OPTIONS]
  --workout ID          another workout than the one of an hour; 385142 is the ramp test
  --speed 1             in real time
  --app                 in the main window of the application, on the simulated trainer
  --GF-data-dir=FOLDER  the ride joins those of the application that has its data there
  --resume              the ride there that was cut off goes on
  --do "300 stop, 320 pedal"
                        what happens at which second after the start:
    stop, pedal         the rider stops, which pauses the ride, and goes on
    lose, find          the sensors fall silent, and are back
    fail                a part of the screen throws at the next second
    extend 300          so many seconds more of the warmup or the cooldown
    undo                without them
    intensity 95        in percent
    seek 600            to this second of the workout
    cooldown 240        ends a ramp test with this FTP
    ftp 250             takes it as the new one
    save, discard       ends the ride`

const { values } = parseArgs({
  options: {
    ...{ workout: { type: 'string' }, speed: { type: 'string' }, do: { type: 'string' }, 'GF-data-dir': { type: 'string' } },
    ...{ resume: { type: 'boolean' }, app: { type: 'boolean' } },
  },
})
const workout = workouts.find(({ id }) => id === Number(values.workout ?? 2103))
const usual = isRampTest(workout?.id) ? '1080 cooldown 240, 1100 ftp 240' : '600 stop, 630 pedal, 1200 lose, 1230 find'
const plan = (values.do ?? usual).split(',').map((one) => {
  const [second, name = '', value] = one.trim().split(/\s+/)
  return { second: Number(second), name, value: Number(value) }
})
function refuse(): never {
  console.error(usage)
  process.exit(2)
}
if (!workout || (values.speed && values.speed !== '1')) refuse()

const log = { log() {}, logWithIndexing: (line: string) => console.log(line), logWithoutIndexing() {} } as unknown as TaggedLogger
const time = (seconds: number) => `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`.padStart(6)
let second = 0
const options = {
  ...{ workoutId: workout.id, length: workout.duration.as('seconds'), resume: values.resume ?? false },
  ...{ folder: values['GF-data-dir'], log, tell: (change: string) => console.log(`${time(second)}  ${change}`) },
}
const ride = values.app ? await rideInApplication(options) : await rideHere({ ...options, isReal: values.speed !== undefined })
const { player, store } = ride
const { rider: member, loggers, rides, rideFiles } = store
const { guid, workoutInfo } = player.workoutLoaded

let course!: CourseAtTick
let stage: PlayerStageType | null = null
const recorder = new TickRecorder(loggers, undefined, { getFtp: () => member.ftp, getCourse: () => course, onIntervalSummaryUpdated() {} })
recorder.intervalCompletedEvents.subscribe((summary) => {
  const { startTick, endTick, isFake, averageTargetPower, averagePower, averageHeartRate, averageCadence } = summary
  const figures = `target ${averageTargetPower} W, ridden ${averagePower} W, ${averageHeartRate} bpm, ${averageCadence} rpm`
  console.log(`${time(startTick)} -${time(endTick)}  ${(isFake ? '' : summary.name).padEnd(18)} ${figures}`)
})
player.onCourseChange((changed) => recorder.rebuildTracker((course = changed)))
if (player.previouslyRecordedData) recorder.recordPreviouslyRecordedData(player.previouslyRecordedData)
player.onStageChange((current) => (stage = current))
player.onTick(({ tick, deviceState, targetWatts }) => {
  recorder.markTickPlayed(tick)
  recorder.recordTick(tick, deviceState, targetWatts)
  recorder.onTickToDisplayChanged(tick)
  recorder.notifyTickRecorded(tick)
})

const happenings: Record<string, (value: number) => void> = {
  stop() {
    ride.pedal(false)
    player.onControlMessage({ type: PlayerMessage.Pause })
  },
  pedal() {
    ride.pedal(true)
    player.onControlMessage({ type: PlayerMessage.Play })
  },
  lose: () => ride.measure(false),
  find: () => ride.measure(true),
  fail: () => ride.fail(),
  extend: (duration) => extend({ duration, undo: false }),
  undo: () => extend({ duration: 0, undo: true }),
  intensity: (value) =>
    player.onControlMessage({ type: PlayerMessage.IntensityChangeRequested, value, percentChange: value - course.intensity }),
  seek: (tick) => player.onControlMessage({ type: PlayerMessage.Seek, tick }),
  cooldown: (cooldownFtp) => player.onControlMessage({ type: PlayerMessage.CreateRampTestCooldown, cooldownFtp }),
  ftp: (recommendedFtp) => player.onControlMessage({ type: PlayerMessage.FtpPromptResponse, accept: true, recommendedFtp }),
  save: () => player.onControlMessage({ type: PlayerMessage.Save }),
  discard: () => player.onControlMessage({ type: PlayerMessage.Discard }),
}
const extend = (request: { duration: number; undo: boolean }) =>
  player.onControlMessage({
    type: PlayerMessage.ExtendIntervalRequested,
    ...request,
    requestedAtTick: recorder.lastPlayedTick ?? 0,
    isWarmupExtendable: true,
  })

if (plan.some(({ second, name }) => !Number.isInteger(second) || !(name in happenings))) refuse()

console.log(`${member.firstName} rides "${workoutInfo.name}" with an FTP of ${member.ftp} W`)
player.onControlMessage({ type: PlayerMessage.Play })
const isOver = () => stage === PlayerStageType.WorkoutComplete || stage === PlayerStageType.Discarded
for (; !isOver(); second++) {
  for (const { name, value } of plan.filter((one) => one.second === second)) {
    console.log(`${time(second)}  ${name} ${Number.isNaN(value) ? '' : value}`)
    happenings[name]!(value)
  }
  await ride.pass()
}
await ride.stored()
player.onControlMessage({ type: PlayerMessage.Dispose })

const { workoutData, extendIntervals } = await rideFiles.readData(guid)
const ridden = workoutData.filter(({ status }) => status !== TickStatus.Paused)
const powers = new Map(ridden.map(({ ticks, power }) => [ticks, power]))
const lost = recorder.recordedTicks.filter(({ ticks, power }) => powers.get(ticks) !== power)
console.log('On the screen  ', recorder.workoutSummary.summary)
console.log('In the file    ', {
  ...{ seconds: ridden.length, pausedSeconds: workoutData.length - ridden.length },
  added: extendIntervals.map(({ start, duration }) => `${duration} s at ${time(start).trim()}`),
})
const [record] = await rides.all({ filter: { id: guid } })
const stored = Object.entries(record ?? {}).filter(([, value]) => value !== null && value !== false)
console.log(
  'In the database',
  Object.fromEntries(stored.map(([column, value]) => [column, typeof value === 'object' ? String(value) : value])),
)
const isWhole = record?.isDeleted || (lost.length === 0 && powers.size === ridden.length)
if (!isWhole) console.error(`The file isn't what was ridden: ${lost.length} seconds differ, ${ridden.length - powers.size} are there twice`)
await ride.end()
process.exit(isWhole ? 0 : 1)
