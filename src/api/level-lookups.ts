import type { HttpClient } from './http/client'

/** How demanding something is in a zone of training. */
interface ZoneLevel {
  /** A `ProgressionId`. */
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

/** For workouts and rides whose levels aren't on this computer. */
export class ProgressionLevelLookup {
  constructor(private readonly http: HttpClient) {}

  async getWorkoutLevel(workoutId: number): Promise<WebWorkoutLevel> {
    return (await this.http.get(`v1/workout-level/workout-difficulty?workoutId=${workoutId}`)).data
  }

  async getRideLevel(rideId: string): Promise<WebWorkoutLevel> {
    return (await this.http.get(`v1/workout-level/ride-difficulty?rideId=${encodeURIComponent(rideId)}`)).data
  }
}

/** What a ride has reached in each zone, beside what its workout asked for. */
export class WorkoutScoringLevelLookup {
  constructor(private readonly http: HttpClient) {}

  async getWorkoutScoringLevelsById(rideId: string): Promise<WebScoringLevels> {
    return (await this.http.get(`v1/activities/${encodeURIComponent(rideId)}/levels`, { camelCase: true })).data
  }
}
