import { intervalLengthClasses } from '../../domain/workouts/workout-text'
import { addColumns, addMissingColumns, canSucceedLater, type Migration, MigrationKind, rebuild, statements } from './migration'

const firstWorkoutColumns = `
  id INTEGER NOT NULL, memberId INTEGER, averageFtpPercent FLOAT, clientSupportLevel INTEGER, coursePoints VARCHAR, created BIGINT,
  description VARCHAR, duration INTEGER, ftpMultiplier FLOAT, goals VARCHAR, hasText INTEGER, intensityFactor FLOAT, isActive INTEGER,
  isAnaerobic INTEGER, isEndurance INTEGER, isSprint INTEGER, isSweetSpot INTEGER, isTempo INTEGER, isThreshold INTEGER,
  isVO2Max INTEGER, name VARCHAR, tss FLOAT, type INTEGER, updated BIGINT, workoutAlternateDescription TEXT, progressionId INTEGER,
  progressionLevel INTEGER`

/** Returns SQL that recreates the table of workouts without its rows. The next sync fills it again. */
const emptyWorkoutTable = (...more: string[]) => [
  'DROP TABLE IF EXISTS Workout',
  `CREATE TABLE Workout (${[firstWorkoutColumns, ...more].join(', ')}, PRIMARY KEY (id))`,
]

const workoutIndexes = {
  idx_Workout_name: 'name',
  idx_Workout_memberId: 'memberId',
  idx_Workout_memberIdAndName: 'memberId, name',
  idx_Workout_nameAndType: 'name, type',
}
const createWorkoutIndexes = Object.entries(workoutIndexes).map(
  ([name, columns]) => `CREATE INDEX IF NOT EXISTS ${name} ON Workout (${columns})`,
)

/** Returns SQL that creates a table for translations of another table's texts, with one row for each translated row and language. */
const translations = (table: string, parent: string, ...texts: string[]) =>
  `CREATE TABLE ${table}_Translation (${parent} INTEGER, locale TEXT, ${texts.map((text) => `${text} TEXT, `).join('')}updated TEXT,
     PRIMARY KEY (${parent}, locale))`

const intervalLengths: Migration = {
  kind: MigrationKind.Both,
  timestamp: 1589213245148,
  name: 'WorkoutTableRework',
  async up(connection, progress) {
    progress('Migrating data')
    progress('Altering Table')
    const flags = ['hasBurstInterval', 'hasShortInterval', 'hasMediumInterval', 'hasLongInterval'] as const
    await addMissingColumns(connection, 'Workout', ...flags.map((flag) => `${flag} INTEGER`))
    progress('Getting old data')
    const workouts = await connection.readStatement('SELECT id FROM Workout ORDER BY id')
    const batch = 250
    for (let offset = 0; offset < workouts.length; offset += batch) {
      const rows = await connection.readStatement(`SELECT id, intervals FROM Workout ORDER BY id LIMIT ${batch} OFFSET ${offset}`)
      progress(`Migrating: ${(((offset + 1) / workouts.length) * 100).toFixed(2)}%`)
      try {
        const updates = rows.map(({ id, intervals }) => {
          const classes = intervalLengthClasses(JSON.parse((intervals as string) || '[]'))
          return {
            sql: `UPDATE Workout SET ${flags.map((flag) => `${flag} = ?`).join(', ')} WHERE id = ?`,
            values: [...flags.map((flag) => classes[flag]), id],
          }
        })
        await connection.transaction((transaction) => transaction.executeStatements(updates))
      } catch (error) {
        if (canSucceedLater(error)) throw error
        // After any other failure, these workouts can't be filtered by the length of their intervals until the sync fetches them again.
        console.error('migrating data: migrateWorkoutData - ', error)
      }
    }
    progress('Creating new creating indexes')
    await connection.transaction((transaction) => transaction.executeSql(createWorkoutIndexes.join(';')))
  },
}

export const workoutMigrations: Migration[] = [
  statements(
    1555019312627,
    'OutsideWorkoutUpdate',
    'DROP TABLE IF EXISTS WorkoutTag',
    'DROP TABLE IF EXISTS WorkoutWorkoutTag',
    'DROP VIEW IF EXISTS WorkoutTagView',
    ...emptyWorkoutTable(),
    'CREATE TABLE Progression (id INTEGER NOT NULL, memberId INTEGER, text VARCHAR, updated BIGINT, PRIMARY KEY (id))',
  ),
  statements(1555536417384, 'OutsideWorkout_addOutsideEquivalentId', ...emptyWorkoutTable('outsideEquivalentId INTEGER')),
  statements(1555948525346, 'WorkoutIntervals', ...emptyWorkoutTable('outsideEquivalentId INTEGER', 'intervals VARCHAR')),
  statements(
    1560442157346,
    'AddTranslationTables',
    translations('DynamicContent', 'dynamicContentId', 'content'),
    translations('PlanCategory', 'planCategoryId', 'name', 'description', 'forRidersWho', 'shortName'),
    translations('Plan', 'planId', 'planName', 'planDescription', 'shortName'),
    translations('Workout', 'workoutId', 'workoutDescription', 'goalDescription', 'workoutAlternateDescription', 'workoutTextData'),
    translations('PlanItem', 'planWorkoutId', 'customWorkoutName', 'customWorkoutDescription'),
    translations('PlanWeek', 'planWeekId', 'weekName', 'weekDescription', 'weekTips'),
  ),
  statements(
    1586363212513,
    'Workout_ExternalWorkout',
    ...addColumns('Workout', 'externalProviderType INTEGER', 'externalWorkoutId TEXT(1024)'),
  ),
  intervalLengths,
  statements(
    1600988143000,
    'Workout_ProgressionLevel',
    ...rebuild(
      'Workout',
      `id INTEGER NOT NULL, memberId INTEGER, averageFtpPercent FLOAT, clientSupportLevel INTEGER, coursePoints VARCHAR, created BIGINT,
       description VARCHAR, duration INTEGER, externalProviderType INTEGER, externalWorkoutId VARCHAR, ftpMultiplier FLOAT, goals VARCHAR,
       hasText INTEGER, intensityFactor FLOAT, isActive INTEGER, isAnaerobic INTEGER, isEndurance INTEGER, isSprint INTEGER,
       isSweetSpot INTEGER, isTempo INTEGER, isThreshold INTEGER, isVO2Max INTEGER, name VARCHAR, tss FLOAT, type INTEGER, updated BIGINT,
       workoutAlternateDescription TEXT, progressionId INTEGER, progressionLevel FLOAT, outsideEquivalentId INTEGER, intervals VARCHAR,
       hasBurstInterval INTEGER, hasShortInterval INTEGER, hasMediumInterval INTEGER, hasLongInterval INTEGER, PRIMARY KEY (id)`,
    ),
    ...createWorkoutIndexes,
  ),
  statements(
    1605884153601,
    'WorkoutProfile',
    'CREATE TABLE WorkoutProfile (id INTEGER NOT NULL, name TEXT, updated BIGINT NOT NULL, PRIMARY KEY (id))',
    ...addColumns('Workout', 'profileId INTEGER'),
  ),
  statements(
    1606826221100,
    'ProgressionWorkoutProfileTranslation',
    `CREATE TABLE Progression_Translation (locale TEXT NOT NULL, progressionId INTEGER NOT NULL, text TEXT, updated BIGINT NOT NULL,
       PRIMARY KEY (locale, progressionId))`,
    `CREATE TABLE WorkoutProfile_Translation (locale TEXT NOT NULL, workoutProfileId INTEGER NOT NULL, name TEXT, updated BIGINT NOT NULL,
       PRIMARY KEY (locale, workoutProfileId))`,
  ),
  statements(
    1613735706136,
    'DropWorkoutZoneColumns',
    ...rebuild(
      'Workout',
      `id INTEGER NOT NULL, memberId INTEGER NOT NULL, alternateDescription TEXT, averageFtpPercent FLOAT, clientSupportLevel INTEGER,
       coursePoints VARCHAR, created BIGINT, description VARCHAR, duration INTEGER, externalProviderType INTEGER, externalWorkoutId VARCHAR,
       ftpMultiplier FLOAT, goals VARCHAR, hasBurstInterval INTEGER, hasShortInterval INTEGER, hasMediumInterval INTEGER,
       hasLongInterval INTEGER, hasText INTEGER, intensityFactor FLOAT, intervals VARCHAR, isActive INTEGER, name VARCHAR,
       outsideEquivalentId INTEGER, profileId INTEGER, progressionId INTEGER, progressionLevel FLOAT, tss FLOAT, type INTEGER,
       updated BIGINT, PRIMARY KEY (id)`,
      { alternateDescription: 'workoutAlternateDescription' },
      'WHERE memberId IS NOT NULL',
    ),
    'CREATE INDEX idx_Workout_MemberIdName ON Workout (memberId, name)',
    'CREATE INDEX idx_Workout_NameType ON Workout (name, type)',
    'CREATE INDEX idx_Workout_ProgressionIdProfileId ON Workout (progressionId, profileId)',
  ),
  statements(
    1653316633129,
    'AddWorkoutFavoriteTable',
    `CREATE TABLE WorkoutFavorite (workoutId INTEGER NOT NULL, memberId INTEGER NOT NULL, isFavorite INTEGER,
       isSynchronized INTEGER NOT NULL DEFAULT 0, updated BIGINT, PRIMARY KEY (workoutId, memberId))`,
    'CREATE INDEX idx_WorkoutFavorite_MemberIdWorkoutIdName ON WorkoutFavorite (memberId ASC, workoutId ASC)',
    // OR IGNORE is needed, because the old table may have two rows for the same member and workout.
    `INSERT OR IGNORE INTO WorkoutFavorite (isFavorite, memberId, workoutId)
       SELECT isFavorite, memberId, workoutId FROM MemberWorkout WHERE isFavorite = 1`,
    'ALTER TABLE MemberWorkout DROP COLUMN isFavorite',
  ),
]
