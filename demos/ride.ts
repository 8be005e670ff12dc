import { parseArgs } from 'node:util'
import type { TaggedLogger } from '../src/core/logging/tagged-logger'
import { workouts } from '../src/db/seed/catalogue'
import { isRampTest } from '../src/domain/ftp'
import { TickStatus } from '../src/domain/rides/file/ride-lines'
import { openScreen } from './shared/player-screen'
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
    pause, play         the buttons for the same
    lose, find          the sensors fall silent, and are back
    fail                a part of the screen throws at the next second
    extend 300          so many seconds more of the warmup or the cooldown
    undo                without them
    intensity 95        in percent
    seek 600            shows this second of the workout, in a pause; the ride goes on from there
    skip                to the next interval
    end                 the button that ends the ride
    press Resume        this button of the dialog; 5 seconds after it has opened the rider presses the first one
    save, discard       ends the ride with these buttons`

const { values } = parseArgs({
  options: {
    workout: { type: 'string' },
    speed: { type: 'string' },
    do: { type: 'string' },
    'GF-data-dir': { type: 'string' },
    resume: { type: 'boolean' },
    app: { type: 'boolean' },
  },
})
const workout = workouts.find(({ id }) => id === Number(values.workout ?? 2103))
const usual = isRampTest(workout?.id) ? '1080 stop, 1110 pedal' : '600 stop, 630 pedal, 1200 lose, 1230 find'
const plan = (values.do ?? usual).split(',').map((one) => {
  const [second, name = '', ...value] = one.trim().split(/\s+/)
  return { second: Number(second), name, value: value.join(' ') }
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
  workoutId: workout.id,
  length: workout.duration.as('seconds'),
  resume: values.resume ?? false,
  folder: values['GF-data-dir'],
  log,
  tell: (change: string) => console.log(`${time(second)}  ${change}`),
}
const ride = values.app ? await rideInApplication(options) : await rideHere({ ...options, isReal: values.speed !== undefined })
const { store } = ride
const { rider: member, rides, rideFiles } = store
const { guid, workoutInfo } = ride.player.workoutLoaded
const screen = openScreen(ride, { workoutId: workout.id, isResumed: options.resume, log, tell: options.tell })
const { player } = screen
player.intervalCompletedEvents.subscribe((summary) => {
  const { startTick, endTick, isFake, averageTargetPower, averagePower, averageHeartRate, averageCadence } = summary
  const figures = `target ${averageTargetPower} W, ridden ${averagePower} W, ${averageHeartRate} bpm, ${averageCadence} rpm`
  console.log(`${time(startTick)} -${time(endTick)}  ${(isFake ? '' : summary.name).padEnd(18)} ${figures}`)
})

const end = () => player.onEndWorkoutClick({ navigateAway() {} })
const happenings: Record<string, (value: string) => void> = {
  stop: () => ride.pedal(false),
  pedal: () => ride.pedal(true),
  pause: () => player.pause(),
  play: () => player.play(),
  lose: () => ride.measure(false),
  find: () => ride.measure(true),
  fail: () => ride.fail(),
  extend: (seconds) => player.extendCurrentInterval(Number(seconds)),
  undo: () => player.undoExtendInterval(),
  intensity: (value) => player.intensityChange(Number(value) - player.intensity),
  seek: (tick) => player.requestSeek(Number(tick)),
  skip: () => void player.skipToNextInterval(),
  end,
  press: (button) => screen.press(button),
  save() {
    end()
    screen.press('Save & Close')
  },
  discard() {
    end()
    screen.press('Discard & Close')
    screen.press('Discard')
  },
}

if (plan.some(({ second, name }) => !Number.isInteger(second) || !(name in happenings))) refuse()

console.log(`${member.firstName} rides "${workoutInfo.name}" with an FTP of ${member.ftp} W`)
await ride.pass()
if (player.isRampTest) player.displayRampTestIntroIfNeeded(() => {})
else player.play()
while (player.playerStage === null) {
  await ride.pass()
  screen.look()
}
for (; !player.isWorkoutEndedByAnyMeans || player.isShowingFtpPrompt; second++) {
  for (const { name, value } of plan.filter((one) => one.second === second)) {
    console.log(`${time(second)}  ${name} ${value}`)
    happenings[name]!(value)
  }
  await ride.pass()
  screen.look()
}
await ride.stored()
player.dispose()

const { workoutData, extendIntervals } = await rideFiles.readData(guid)
const ridden = workoutData.filter(({ status }) => status !== TickStatus.Paused)
const powers = new Map(ridden.map(({ ticks, power }) => [ticks, power]))
const lost = player.recordedTicks.filter(({ ticks, power }) => powers.get(ticks) !== power)
console.log('On the screen  ', player.workoutSummary.summary)
console.log('In the file    ', {
  seconds: ridden.length,
  pausedSeconds: workoutData.length - ridden.length,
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
