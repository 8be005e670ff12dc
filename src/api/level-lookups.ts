import type { HttpClient } from './http/client'

/** The difficulty of a workout or ride in one training zone. */
interface ZoneLevel {
  /** The number of the training zone, a `ProgressionId`. */
  zone: number
  level: number
}

export interface WebWorkoutLevel {
  primary: ZoneLevel
  secondary: ZoneLevel[]
}

export interface WebScoringLevels {
  zones: { progressionId: number; achievedLevel: number; targetLevel: number; isPrimary: boolean }[]
  levelSource: number
}

/** Asks the web service for the levels of difficulty of workouts and rides that aren't stored on this computer. */
export class ProgressionLevelLookup {
  constructor(private readonly http: HttpClient) {}

  async getWorkoutLevel(workoutId: number): Promise<WebWorkoutLevel> {
    return (await this.http.get(`v1/workout-level/workout-difficulty?workoutId=${workoutId}`)).data
  }

  async getRideLevel(rideId: string): Promise<WebWorkoutLevel> {
    return (await this.http.get(`v1/workout-level/ride-difficulty?rideId=${encodeURIComponent(rideId)}`)).data
  }
}

/** Asks the web service which level of difficulty a ride has reached in each training zone, and which levels its workout has. */
export class WorkoutScoringLevelLookup {
  constructor(private readonly http: HttpClient) {}

  async getWorkoutScoringLevelsById(rideId: string): Promise<WebScoringLevels> {
    return (await this.http.get(`v1/activities/${encodeURIComponent(rideId)}/levels`, { camelCase: true })).data
  }
}
