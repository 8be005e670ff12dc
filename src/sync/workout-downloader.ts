import type { WorkoutsEndpoint } from '../api/endpoints/workouts'
import { CancellationTokenSource } from '../api/http/cancellation'
import { type Clock, systemClock } from '../core/clock'
import type { WorkoutRow } from '../db/tables/workouts'
import { workoutFromRecord } from '../domain/web-records/workouts'
import type { MemberWorkoutService } from '../domain/workouts/services'
import type { WorkoutDataRepository } from '../domain/workouts/workout-data-repository'
import type { MemberService } from '../members/member-service'

export class WorkoutDownloadTimeoutError extends Error {
  override name = 'WorkoutDownloadTimeoutError'

  constructor(workoutId: number, milliseconds: number) {
    super(`Workout ${workoutId} download timed out after ${milliseconds} ms`)
  }
}

type Downloaded = Partial<WorkoutRow> & Pick<WorkoutRow, 'id'>

/** In milliseconds. A member who waits for a ride gives up sooner than one who keeps the workout. */
const limits = { toRide: 10_000, toKeep: 180_000 }

/** Fetches single workouts that the next sync would bring, such as one made on the web a minute ago. */
export class WorkoutDownloader {
  readonly #inflightDownloads = new Map<string, Promise<Downloaded>>()

  constructor(
    private readonly endpoint: Pick<WorkoutsEndpoint, 'get'>,
    private readonly workouts: Pick<WorkoutDataRepository, 'saveWithWorkoutFileContents'>,
    private readonly memberWorkouts: Pick<MemberWorkoutService, 'findOrAddEntity'>,
    private readonly members: Pick<MemberService, 'current'>,
    private readonly clock: Clock = systemClock,
  ) {}

  /** It's one of the member's own from then on. */
  async downloadWorkout(workoutId: number): Promise<void> {
    const { current } = this.members
    if (!current) throw new Error('Cannot claim a workout without a signed-in member')
    const { id } = await this.downloadWorkoutData(workoutId, limits.toKeep)
    await this.memberWorkouts.findOrAddEntity({ memberId: current.id, workoutId: id })
  }

  /** Who asks for the same one meanwhile gets the same answer. */
  downloadWorkoutData(workoutId: number, limit = limits.toRide): Promise<Downloaded> {
    const key = `${workoutId}:${limit}`
    const running = this.#inflightDownloads.get(key)
    if (running) return running
    const download = this.#download(workoutId, limit).finally(() => this.#inflightDownloads.delete(key))
    this.#inflightDownloads.set(key, download)
    return download
  }

  /** What is being written when the time is over is still written. */
  #download(workoutId: number, limit: number): Promise<Downloaded> {
    const cancellation = new CancellationTokenSource()
    return new Promise((resolve, reject) => {
      const endWaiting = this.clock.after(limit, () => {
        reject(new WorkoutDownloadTimeoutError(workoutId, limit))
        cancellation.cancel(`Workout ${workoutId} download timed out`)
      })
      this.#fetchAndSave(workoutId, cancellation).then(resolve, reject).finally(endWaiting)
    })
  }

  async #fetchAndSave(workoutId: number, { token }: CancellationTokenSource): Promise<Downloaded> {
    const record = await this.endpoint.get(workoutId, token)
    if (record?.Id !== workoutId) throw new Error('Endpoint did not return the workout')
    token.throwIfAborted()
    const workout = { ...workoutFromRecord(record), id: workoutId }
    await this.workouts.saveWithWorkoutFileContents(workout, record.Data ?? null)
    return workout
  }
}
