/*
 * Creates the tables that hold the difficulty levels of workouts and activities, one column per
 * training zone. The zones are defined once, and both the column definitions and the view over
 * `WorkoutLevel` are generated from them. Earlier migrations made tables with one row per zone,
 * which later ones drop without copying their rows.
 */
import { ProgressionId } from '../../enums/progression'
import { statements } from './migration'

/**
 * Maps each column to the id of its zone. The ids become part of the SQL and of the row ids in the
 * view. A change here affects only databases that haven't run these migrations yet.
 */
const levelColumns = {
  endurance: ProgressionId.Endurance,
  tempo: ProgressionId.Tempo,
  sweetSpot: ProgressionId.SweetSpot,
  threshold: ProgressionId.Threshold,
  vo2Max: ProgressionId.VO2Max,
  anaerobic: ProgressionId.Anaerobic,
}
/**
 * Gives `endurance REAL, tempo REAL, …, primaryProgressionId INTEGER`. The columns may be NULL,
 * which means that there's no level in that zone.
 */
const levels = `${Object.keys(levelColumns)
  .map((column) => `${column} REAL`)
  .join(', ')}, primaryProgressionId INTEGER`

/**
 * The view skips zones without a level: a workout with only `endurance` 2.5 and `tempo` 3 yields
 * two rows. Each id is the row's id, an underscore and the zone's id, so it stays unique. `IS`
 * makes `isPrimary` 0 rather than NULL when no primary zone is set.
 */
export const levelMigrations = [
  statements(
    1657671083634,
    'AddWorkoutLevel_And_WorkoutRecordLevel',
    `CREATE TABLE WorkoutLevel (id INTEGER NOT NULL, workoutId INTEGER NOT NULL, progressionId INTEGER NOT NULL, level REAL NOT NULL,
       isPrimary BIT NOT NULL, updated BIGINT NOT NULL, PRIMARY KEY (id))`,
    `CREATE TABLE WorkoutRecordLevel (id INTEGER NOT NULL, workoutRecordId INTEGER NOT NULL, progressionId INTEGER NOT NULL,
       level REAL NOT NULL, isPrimary BIT NOT NULL, updated BIGINT NOT NULL, PRIMARY KEY (id))`,
  ),
  statements(
    1664886798014,
    'Update_WorkoutRecordLevel',
    'DROP TABLE IF EXISTS WorkoutRecordLevel',
    `CREATE TABLE WorkoutRecordLevel (id INTEGER NOT NULL, activityId TEXT NOT NULL, progressionId INTEGER NOT NULL, value REAL NOT NULL,
       isPrimary BIT NOT NULL, updated BIGINT NOT NULL, PRIMARY KEY (id))`,
  ),
  // These two migrations do nothing any more. They must stay in the list, because existing databases have recorded them.
  statements(1664892433399, 'Update_WorkoutLevel'),
  statements(1675121699102, 'Update_WorkoutLevel_With_Updated_Insert_Into'),
  statements(1667449933859, 'WorkoutRecordLevel_Remove_Table', 'DROP TABLE IF EXISTS WorkoutRecordLevel'),
  statements(
    1678120418465,
    'WorkoutLevelCreateIndex',
    'CREATE INDEX IF NOT EXISTS idx_WorkoutLevel_WorkoutId ON WorkoutLevel (workoutId ASC)',
  ),
  // The new table has one row for each workout, with its levels in all zones. The view has one row for each workout and zone, as the former
  // table had.
  statements(
    1732027787064,
    'NewWorkoutLevels',
    'DROP VIEW IF EXISTS WorkoutLevelView',
    'DROP TABLE IF EXISTS WorkoutLevel',
    `CREATE TABLE WorkoutLevel (id TEXT NOT NULL, updated TEXT NOT NULL, ${levels}, workoutId INTEGER NOT NULL, PRIMARY KEY (id))`,
    `CREATE VIEW WorkoutLevelView AS ${Object.entries(levelColumns)
      .map(
        ([column, progression]) => `
          SELECT id || '_${progression}' AS id, workoutId, ${progression} AS progressionId, ${column} AS value,
            primaryProgressionId IS ${progression} AS isPrimary, updated
          FROM WorkoutLevel WHERE ${column} IS NOT NULL`,
      )
      .join(' UNION ALL ')}`,
  ),
  statements(
    1732125017483,
    'AddActivityLevels',
    `CREATE TABLE IF NOT EXISTS ActivityLevel (id TEXT PRIMARY KEY, activityId TEXT NOT NULL, ${levels}, updated TEXT NOT NULL)`,
    'CREATE INDEX IF NOT EXISTS idx_activitylevel_activityid ON ActivityLevel (activityId)',
  ),
  statements(1736784889186, 'PurgeActivityLevel', 'DELETE FROM ActivityLevel'),
]
