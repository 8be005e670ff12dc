/*
 * Collects migrations that belong to no single area: small tables, indexes on `memberId`, and a
 * purge of stored log archives. All but the purge are plain SQL; the purge calls a service, which
 * is why the list is a function.
 */
import { type Migration, MigrationKind, rebuild, statements } from './migration'

export interface FailedArchives {
  /** Deletes archives of logs that couldn't be uploaded: old ones or, with `skipDates`, all. */
  purgeFailedLogArchives(skipDates: boolean): Promise<unknown>
}

/**
 * The rebuild of `MassUpdate` lets `memberId` be NULL. SQLite treats NULLs in such a key as
 * distinct, so the key doesn't stop two rows with the same id and no member.
 */
export const housekeepingMigrations = (failedArchives: FailedArchives): Migration[] => [
  statements(
    1556301120185,
    'SymptomTracking',
    'CREATE TABLE SymptomTracking (id INTEGER NOT NULL, trackingDate TEXT, updated TEXT, periodFlowId INTEGER, symptomsJson TEXT, PRIMARY KEY (id))',
  ),
  statements(
    1580932431101,
    'MemberIdIndexes',
    ...['PlannedActivity', 'WorkoutRecord', 'Workout', 'Annotation'].map(
      (table) => `CREATE INDEX idx_${table}_MemberId ON ${table} (memberId ASC)`,
    ),
  ),
  statements(
    1597861462204,
    'Create_TeamWorkout',
    'CREATE TABLE IF NOT EXISTS TeamWorkout (teamId int, workoutId int, CONSTRAINT PrimaryKey PRIMARY KEY (teamId, workoutId))',
    'DELETE FROM Team',
    'DELETE FROM TeamMember',
  ),
  statements(
    1603486634650,
    'AddMassUpdateTable',
    `CREATE TABLE MassUpdate (id TEXT NOT NULL, memberId INTEGER NOT NULL, isDone INTEGER NOT NULL, ranOnAppVersion TEXT NOT NULL,
       PRIMARY KEY (id, memberId))`,
  ),
  statements(
    1607441376482,
    'GeneralMassUpdates',
    ...rebuild(
      'MassUpdate',
      'id TEXT NOT NULL, memberId INTEGER NULL, isDone INTEGER NOT NULL, ranOnAppVersion TEXT NOT NULL, PRIMARY KEY (id, memberId)',
    ),
  ),
  {
    kind: MigrationKind.Both,
    timestamp: 1743697528863,
    name: 'PurgeLogFailed',
    // Awaited so that a failed purge also fails this migration.
    up: async () => void (await failedArchives.purgeFailedLogArchives(true)),
  },
]
