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

/** Time limits in milliseconds. A member who wants to ride the workout now gives up sooner than one who adds it to their own workouts. */
const limits = { toRide: 10_000, toKeep: 180_000 }

/** Downloads single workouts before the next sync does, such as one made on the web a minute ago. */
export class WorkoutDownloader {
  readonly #inflightDownloads = new Map<string, Promise<Downloaded>>()

  constructor(
    private readonly endpoint: Pick<WorkoutsEndpoint, 'get'>,
    private readonly workouts: Pick<WorkoutDataRepository, 'saveWithWorkoutFileContents'>,
    private readonly memberWorkouts: Pick<MemberWorkoutService, 'findOrAddEntity'>,
    private readonly members: Pick<MemberService, 'current'>,
    private readonly clock: Clock = systemClock,
  ) {}

  /** Downloads a workout, and adds it to the member's own. */
  async downloadWorkout(workoutId: number): Promise<void> {
    const { current } = this.members
    if (!current) throw new Error('Cannot claim a workout without a signed-in member')
    const { id } = await this.downloadWorkoutData(workoutId, limits.toKeep)
    await this.memberWorkouts.findOrAddEntity({ memberId: current.id, workoutId: id })
  }

  /** Downloads a workout. Callers that ask for the same one meanwhile share the download. */
  downloadWorkoutData(workoutId: number, limit = limits.toRide): Promise<Downloaded> {
    const key = `${workoutId}:${limit}`
    const running = this.#inflightDownloads.get(key)
    if (running) return running
    const download = this.#download(workoutId, limit).finally(() => this.#inflightDownloads.delete(key))
    this.#inflightDownloads.set(key, download)
    return download
  }

  /** Rejects when the time is over. A workout that is being written at that moment is still written completely. */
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
