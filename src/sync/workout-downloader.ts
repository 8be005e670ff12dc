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

/**
 * Milliseconds that the download of a workout may take. A member who wants to ride it now waits less long than one who adds it to their own
 * workouts.
 */
const limits = { toRide: 10_000, toKeep: 180_000 }

/** Downloads a single workout at once, without waiting for the next sync. It may have been made on the website a minute ago. */
export class WorkoutDownloader {
  readonly #inflightDownloads = new Map<string, Promise<Downloaded>>()

  constructor(
    private readonly endpoint: Pick<WorkoutsEndpoint, 'get'>,
    private readonly workouts: Pick<WorkoutDataRepository, 'saveWithWorkoutFileContents'>,
    private readonly memberWorkouts: Pick<MemberWorkoutService, 'findOrAddEntity'>,
    private readonly members: Pick<MemberService, 'current'>,
    private readonly clock: Clock = systemClock,
  ) {}

  /** Downloads a workout, and adds it to the member's own workouts. */
  async downloadWorkout(workoutId: number): Promise<void> {
    const { current } = this.members
    if (!current) throw new Error('Cannot claim a workout without a signed-in member')
    const { id } = await this.downloadWorkoutData(workoutId, limits.toKeep)
    await this.memberWorkouts.findOrAddEntity({ memberId: current.id, workoutId: id })
  }

  /** Downloads a workout. If it's already being downloaded for another caller, both get the same result. */
  downloadWorkoutData(workoutId: number, limit = limits.toRide): Promise<Downloaded> {
    const key = `${workoutId}:${limit}`
    const running = this.#inflightDownloads.get(key)
    if (running) return running
    const download = this.#download(workoutId, limit).finally(() => this.#inflightDownloads.delete(key))
    this.#inflightDownloads.set(key, download)
    return download
  }

  /** Rejects when the time limit is over. If the workout is being written to the disk at that moment, that is still completed. */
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
