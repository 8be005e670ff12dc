import { expect, test } from 'vitest'
import { TestClock } from '../core/clock'
import { WorkoutDownloader } from './workout-downloader'

function downloader(answer: Promise<any>) {
  const stored = [] as unknown[]
  const clock = new TestClock()
  const asked = [] as number[]
  const get = (id: unknown) => {
    asked.push(Number(id))
    return answer
  }
  const workouts = { saveWithWorkoutFileContents: async ({ id, name }: any, text: string | null) => void stored.push([id, name, text]) }
  const own = { findOrAddEntity: async (row: object) => void stored.push(row) as any }
  return { stored, clock, asked, service: new WorkoutDownloader({ get }, workouts, own, { current: { id: 5 } as any }, clock) }
}

test('a workout that is requested twice at the same time is downloaded once, with its file', async () => {
  const { service, stored, asked, clock } = downloader(Promise.resolve({ Id: 7, Name: 'Hills', Data: 'text' }))
  await Promise.all([service.downloadWorkoutData(7), service.downloadWorkoutData(7)])
  expect({ asked, stored }).toEqual({ asked: [7], stored: [[7, 'Hills', 'text']] })
  await service.downloadWorkout(7)
  expect({ stored: stored.at(-1), waiting: clock.waiting }).toEqual({ stored: { memberId: 5, workoutId: 7 }, waiting: 0 })
})

test('a download fails if the service does not have the workout, or does not answer in time', async () => {
  await expect(downloader(Promise.resolve(undefined)).service.downloadWorkoutData(7)).rejects.toThrow('Endpoint did not return the workout')
  const { service, clock } = downloader(new Promise(() => {}))
  const download = service.downloadWorkoutData(7)
  clock.pass(10_000)
  await expect(download).rejects.toMatchObject({
    name: 'WorkoutDownloadTimeoutError',
    message: 'Workout 7 download timed out after 10000 ms',
  })
})
