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

/** What the card of the only other rider shows: the colour of the picture, and the power, which has a target from the start on. */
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

test('Two who ride together see each other, follow their host, and go on when one is cut off or gone', { timeout: 600_000 }, async () => {
  const service = await startWebService()
  onTestFinished(() => service.close())
  const open = async (name: GroupRiderName) => {
    const rider = await openGroupRider(service, name)
    onTestFinished(() => rider.end())
    return rider
  }
  const [anna, ben] = [await open('anna'), await open('ben')]
  const code = await createWorkout(service, 'anna', 2103)
  for (const rider of [anna, ben]) {
    await joinWorkout(rider, code)
    await turnCameraOn(rider.main)
  }

  await expect(startOrPause(ben).count()).resolves.toBe(0)
  await startOrPause(anna).click()
  await expect.poll(() => seen(anna)).toBe('green, rides')
  await expect.poll(() => seen(ben)).toBe('red, rides')

  const isPaused = ({ main }: OpenGroupRider) => main.getByText('Workout Paused').isVisible()
  await anna.main.keyboard.press('Space')
  await expect.poll(() => isPaused(ben)).toBe(true)
  await anna.main.keyboard.press('Space')
  await expect.poll(() => isPaused(ben)).toBe(false)

  expect((await clientOf(service)('POST standin/rooms', { username: 'ben' })).body).toEqual({ cutOff: 1 })
  await startOrPause(ben).waitFor({ state: 'attached' })
  await startOrPause(ben).waitFor({ state: 'detached' })
  await expect.poll(() => seen(anna)).toBe('green, rides')

  await anna.app.kill()
  await startOrPause(ben).waitFor({ state: 'attached' })
  await ben.main.keyboard.press('Space')
  await expect.poll(() => isPaused(ben)).toBe(true)
})
