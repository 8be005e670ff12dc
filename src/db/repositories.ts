import type { EntityChangeManager } from './changes'
import type { DbConnection } from './connection'
import type { Member } from './query-builder'
import { type Keyed, Repository } from './repository'
import type { TableShape } from './shapes'
import { trainer } from './tables/devices'
import { member } from './tables/member'
import { calendarRecurrence, externalWorkoutSyncRecord, plannedActivity } from './tables/planning'
import { cyclingProgressionLevel, cyclingProgressionLevelsHistory } from './tables/progression'
import { surveyResponse } from './tables/rides'
import { type MassUpdate, massUpdate } from './tables/system'
import {
  memberWorkout,
  partialWorkout,
  type WorkoutTranslation,
  workoutFavorite,
  workoutLevelView,
  workoutTranslation,
} from './tables/workouts'

/** The base of a repository that is found in the container by its class. */
export function repositoryOf<R extends Keyed>(shape: TableShape<R>) {
  return class extends Repository<R> {
    constructor(connection: DbConnection, entityChangeManager: EntityChangeManager, memberScope?: () => Member | undefined) {
      super(connection, shape, entityChangeManager, memberScope)
    }
  }
}

export class CalendarRecurrenceRepository extends repositoryOf(calendarRecurrence) {}
export class CyclingProgressionLevelRepository extends repositoryOf(cyclingProgressionLevel) {}
export class CyclingProgressionLevelsHistoryRepository extends repositoryOf(cyclingProgressionLevelsHistory) {}
export class ExternalWorkoutSyncRecordRepository extends repositoryOf(externalWorkoutSyncRecord) {}
export class MemberRepository extends repositoryOf(member) {}
export class MemberWorkoutRepository extends repositoryOf(memberWorkout) {}
export class PartialWorkoutRepository extends repositoryOf(partialWorkout) {}
export class PlannedActivityRepository extends repositoryOf(plannedActivity) {}
export class SurveyResponseRepository extends repositoryOf(surveyResponse) {}
export class TrainerRepository extends repositoryOf(trainer) {}
export class WorkoutFavoriteRepository extends repositoryOf(workoutFavorite) {}
export class WorkoutLevelViewRepository extends repositoryOf(workoutLevelView) {}

export class WorkoutTranslationRepository extends repositoryOf(workoutTranslation) {
  async findLocale(id: number, locale: WorkoutTranslation['locale']) {
    return (await this.all({ filter: { id, locale }, limit: { limit: 1, offset: 0 } }))[0] ?? null
  }
}

export class MassUpdateRepository extends repositoryOf(massUpdate) {
  /** Each member has a row of their own under the update's id. */
  override delete({ id, memberId }: Pick<MassUpdate, 'id' | 'memberId'>, source?: string) {
    return this.deleteBy({ sql: 'DELETE FROM MassUpdate WHERE id = ? AND memberId = ?', values: [id, memberId] }, id, source)
  }
}
