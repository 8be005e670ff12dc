import type { HttpClient } from './http/client'

/** The difficulty of a workout or ride in one training zone. */
interface ZoneLevel {
  /** The number of the zone, a `ProgressionId`. */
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

/** Fetches the levels of workouts and rides that aren't stored on this computer. */
export class ProgressionLevelLookup {
  constructor(private readonly http: HttpClient) {}

  async getWorkoutLevel(workoutId: number): Promise<WebWorkoutLevel> {
    return (await this.http.get(`v1/workout-level/workout-difficulty?workoutId=${workoutId}`)).data
  }

  async getRideLevel(rideId: string): Promise<WebWorkoutLevel> {
    return (await this.http.get(`v1/workout-level/ride-difficulty?rideId=${encodeURIComponent(rideId)}`)).data
  }
}

/** Fetches the levels that a ride has reached in each zone, together with the levels of its workout. */
export class WorkoutScoringLevelLookup {
  constructor(private readonly http: HttpClient) {}

  async getWorkoutScoringLevelsById(rideId: string): Promise<WebScoringLevels> {
    return (await this.http.get(`v1/activities/${encodeURIComponent(rideId)}/levels`, { camelCase: true })).data
  }
}
