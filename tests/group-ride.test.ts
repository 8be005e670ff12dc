import { setTimeout as wait } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import {
  createWorkout,
  type GroupRiderName,
  joinWorkout,
  type OpenGroupRider,
  openGroupRider,
  turnCameraOn,
} from '../demos/shared/group-ride'
import { startWebService } from '../standins/web-service/server'
import { clientOf } from '../standins/web-service/test-client'

/**
 * Describes how a rider sees the only other one, as in "red, rides": the colour of the other's video, and whether power and target are
 * above 0.
 */
const seen = async ({ main }: OpenGroupRider) => {
  const card = main.getByTestId('riderVideoCard')
  if ((await card.count()) !== 1) return `${await card.count()} cards`
  const color = await card.locator('video').evaluate((video: HTMLVideoElement) => {
    const context = new OffscreenCanvas(1, 1).getContext('2d')!
    context.drawImage(video, 0, 0, 1, 1)
    const parts = [...context.getImageData(0, 0, 1, 1).data].slice(0, 3)
    const most = Math.max(...parts)
    return most > 60 ? ['red', 'green', 'blue'][parts.indexOf(most)] : 'black'
  })
  return `${color}, ${/Power[1-9]\d*\/\d/.test((await card.textContent())!) ? 'rides' : 'rests'}`
}

const startOrPause = ({ main }: OpenGroupRider) => main.getByTestId('startStopWorkoutButton')

test('Two riders of a group see each other, follow their host, and ride on when one loses the connection or leaves', {
  timeout: 600_000,
}, async () => {
  const service = await startWebService()
  onTestFinished(() => service.close())
  const open = async (name: GroupRiderName) => {
    const rider = await openGroupRider(service, name)
    onTestFinished(() => rider.end())
    return rider
  }
  const riders = [await open('anna'), await open('ben')]
  const code = await createWorkout(service, 'anna', 2103)
  for (const rider of riders) {
    await joinWorkout(rider, code)
    await turnCameraOn(rider.main)
  }

  // Finds out who is the host. That's the rider who entered the room first, unless a busy machine cut that rider's connection for a moment.
  const leads = () => Promise.all(riders.map((rider) => startOrPause(rider).count()))
  await expect.poll(async () => (await leads()).toSorted()).toEqual([0, 1])
  const [host, guest] = ((await leads())[0] ? riders : riders.toReversed()) as [OpenGroupRider, OpenGroupRider]
  await startOrPause(host).click()
  await expect.poll(() => seen(host)).toBe(`${guest.color}, rides`)
  await expect.poll(() => seen(guest)).toBe(`${host.color}, rides`)

  const isPaused = ({ main }: OpenGroupRider) => main.getByText('Workout Paused').isVisible()
  await host.main.keyboard.press('Space')
  await expect.poll(() => isPaused(guest)).toBe(true)
  // Waits before the next key press, which the application would otherwise ignore as accidental.
  await wait(500)
  await host.main.keyboard.press('Space')
  await expect.poll(() => isPaused(guest)).toBe(false)

  // Keeps the guest from reconnecting for a moment, so that the host sees the cut connection.
  service.set({ blocked: 'lobby' })
  expect((await clientOf(service)('POST standin/rooms', { username: guest.username })).body).toEqual({ cutOff: 1 })
  await startOrPause(guest).waitFor({ state: 'attached' })
  service.set({ blocked: null })
  await startOrPause(guest).waitFor({ state: 'detached' })
  await expect.poll(() => seen(host)).toBe(`${guest.color}, rides`)

  await host.app.kill()
  await startOrPause(guest).waitFor({ state: 'attached' })
  await guest.main.keyboard.press('Space')
  await expect.poll(() => isPaused(guest)).toBe(true)
})
