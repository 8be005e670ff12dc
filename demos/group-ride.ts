// Opens several instances of the application on this computer that ride one workout together: npm run ride:group
import { once } from 'node:events'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { parseArgs } from 'node:util'
import { Guest } from '../standins/riders/guest'
import { startWebService } from '../standins/web-service/server'
import { clientOf } from '../standins/web-service/test-client'
import display from '../tests/display'
import { createWorkout, groupRiders, joinWorkout, type OpenGroupRider, openGroupRider, turnCameraOn } from './shared/group-ride'

const usage = `npm run ride:group -- [OPTIONS]
  --riders 3       so many applications, up to ${groupRiders.length}
  --guests 0       so many more ride along without an application and a picture, up to 11 in all
  --workout 2103   another workout
  --shots FOLDER   rides for a moment, puts a picture of each window there, and ends`

const text = { type: 'string' } as const
const { values } = parseArgs({ options: { riders: text, guests: text, workout: text, shots: text, help: { type: 'boolean' } } })
const [riderCount, guestCount, workoutId] = [values.riders ?? 3, values.guests ?? 0, values.workout ?? 2103].map(Number) as [
  number,
  number,
  number,
]
const isWhole = [riderCount, guestCount, workoutId].every(Number.isInteger)
if (values.help || !isWhole || riderCount < 1 || riderCount > groupRiders.length || guestCount < 0 || riderCount + guestCount > 11) {
  console.log(usage)
  process.exit(values.help ? 0 : 2)
}

const endDisplay = process.env.DISPLAY ? undefined : await display()
const service = await startWebService({ newWorkouts: true })
console.log(`The web service answers at ${service.url}. ${riderCount} applications start…`)
const riders: OpenGroupRider[] = []
const guests: Guest[] = []

try {
  // The applications start one after another: all at once, each of them would be slow.
  for (const { username } of groupRiders.slice(0, riderCount)) riders.push(await openGroupRider(service, username))
  const code = await createWorkout(service, riders[0]!.username, workoutId)
  // The first rider who joins becomes the host, who can start the group ride.
  for (const rider of riders) await joinWorkout(rider, code)
  for (const { main } of riders) await turnCameraOn(main)
  for (let number = 1; number <= guestCount; number++) {
    const name = `guest ${number}`
    service.member(name, { firstName: name }, 'ride-on')
    const { id, member: creator, roomId } = (await clientOf(service, name, 'ride-on')(`POST v1/groupworkouts/join/${code}`)).body
    const guest = new Guest(name, 2000 + number, () => service.url)
    guests.push(guest)
    await guest.join({ id, creator, roomId, workoutId })
    guest.ride()
  }
  const names = riders.map(({ firstName, color }) => `${firstName} (${color})`).join(', ')
  console.log(
    `${names}${guestCount ? ` and ${guestCount} guests` : ''} are in the room ${code}. ${riders[0]!.firstName} is the host and can start.`,
  )

  if (values.shots) {
    mkdirSync(values.shots, { recursive: true })
    await riders[0]!.main.getByTestId('startStopWorkoutButton').click()
    // Waits until the countdown is over and the first seconds of the group ride have passed.
    await wait(15_000)
    for (const { username, main } of riders) await main.screenshot({ path: join(values.shots, `${username}.png`) })
  } else {
    console.log('Ctrl+C ends all of it.')
    // The group ride goes on for the others when one application is closed or killed.
    await Promise.race([once(process, 'SIGINT'), once(process, 'SIGTERM'), Promise.all(riders.map(({ app }) => app.ended()))])
  }
} finally {
  for (const guest of guests) guest.leave()
  await Promise.all(riders.map(({ end }) => end()))
  await service.close()
  await endDisplay?.()
}
process.exit()
