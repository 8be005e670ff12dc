import { describeError } from '../../core/logging/errors'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { PlannedActivityStatus } from '../../enums/planning'
import type { HttpClient } from '../http/client'
import type { WebRecord } from './planning/calendar-changes'
import { ApiEndpoint } from './sync-endpoint'

/** A workout of a zone and a profile, on a day such as "2026-03-04". */
export interface ProgressionQuery {
  memberId: number
  profileId: number
  progressionId: number
  /** In minutes. */
  duration: number
  date: string
}

export interface WorkoutQuery {
  memberId: number
  workoutId: number
  date: string
}

export interface ComparisonQuery {
  memberId: number
  workoutId: number
  activityId: string
}

/** What administrators see of the model behind the advice. */
export class AnalysisEndpoint extends ApiEndpoint {
  constructor(
    http: HttpClient,
    private readonly log: Pick<TaggedLogger, 'log'>,
  ) {
    super(http, 'v1/rpe/admin')
  }

  getProgressionPrediction(query: ProgressionQuery): Promise<any> {
    return this.#get(`progression?${queryOf(query)}`)
  }

  getWorkoutPrediction(query: WorkoutQuery): Promise<any> {
    return this.#get(`workout?${queryOf(query)}`)
  }

  getRideAnalysis(rideId: string): Promise<any> {
    return this.#get(`analyze-ride/${encodeURIComponent(rideId)}`)
  }

  getPlannedActivityAnalysis(id: string): Promise<any> {
    return this.#get(`analyze-planned-activity/${encodeURIComponent(id)}`)
  }

  getComparison(query: ComparisonQuery): Promise<any> {
    return this.#get(`compare?${queryOf(query)}`)
  }

  /** Answers the planned activity as it is now. */
  setPlannedActivityStatus(id: string, status: PlannedActivityStatus): Promise<WebRecord> {
    const path = `planned-activity/${encodeURIComponent(id)}/set-status`
    return this.#logged(path, async () => (await this.http.put(`${this.path}/${path}`, { status })).data)
  }

  #get(path: string): Promise<any> {
    return this.#logged(path, async () => (await this.http.get(`${this.path}/${path}`, { camelCase: true })).data)
  }

  async #logged<T>(path: string, request: () => Promise<T>): Promise<T> {
    try {
      return await request()
    } catch (error) {
      this.log.log(`Error calling "${this.path}/${path}" ${describeError(error)}`)
      throw error
    }
  }
}

const queryOf = (query: object) => new URLSearchParams(Object.entries(query).map(([name, value]) => [name, String(value)])).toString()
