import { ActivityType } from '../../enums/activity'
import { addColumns, columnNames, refetch, statements } from './migration'

/**
 * How a ride is copied to the table of activities: the SQL for columns whose name or value differs. `new` is the ride; null marks columns
 * that rides don't have.
 */
const ofRide: Record<string, string | null> = {
  type: 'new.activityType',
  // The duration of an activity is required, but rides of early releases may lack it.
  duration: 'COALESCE(new.duration, 0)',
  externalName: 'new.outsideWorkoutName',
  externalSource: 'new.outsideSource',
  isExternal: 'new.isOutside',
  weight: 'new.weightKg',
  elevationGain: 'new.outsideElevationGain',
  excludeFromPersonalRecords: 'new.excludeFromPRs',
  averageSpeed: null,
  effectivePowerTicks: null,
  excludeFromRankings: null,
  maxPower: null,
  maxSpeed: null,
  startLocation: null,
}
const fromRide = (column: string) => (column in ofRide ? ofRide[column] : `new.${column}`)

/**
 * Returns SQL that creates triggers which copy each saved ride to this table. Rides are saved with INSERT OR REPLACE, so the activity may
 * already exist. It's then updated, because some of its columns come only from the sync or from edits.
 */
function mirrorRides(table: string, columns: readonly string[], type?: ActivityType): string[] {
  const known = columns.filter((column) => fromRide(column) !== null)
  const update = `UPDATE ${table} SET ${known
    .filter((column) => column !== 'id')
    .map((column) => `${column} = ${fromRide(column)}`)
    .join(', ')} WHERE id = new.id;`
  const insert = `INSERT INTO ${table} (${known.join(', ')}) SELECT ${known.map(fromRide).join(', ')}
    WHERE NOT EXISTS (SELECT 1 FROM ${table} WHERE id = new.id);`
  const when = type === undefined ? '' : `WHEN new.activityType = ${type}`
  return Object.entries({ Insert: `${update} ${insert}`, Update: update }).flatMap(([event, body]) => [
    `DROP TRIGGER IF EXISTS WorkoutRecord_After${event}_${table}`,
    `CREATE TRIGGER WorkoutRecord_After${event}_${table} AFTER ${event} ON WorkoutRecord FOR EACH ROW ${when} BEGIN ${body} END`,
  ])
}

const cyclingActivity = `
  id varchar NOT NULL, activeDuration bigint, appVersion varchar, averagePower integer, distance float, duration integer,
  excludeFromPRs INTEGER, ftp integer, groupWorkoutSessionId varchar, hasPathCoordinates integer, hasPowerData INTEGER,
  imagesLastGenerated bigint, isOutside integer, kj float, normalizedPower integer, originalFtp integer, os varchar,
  outsideElevationGain float, outsideSource INTEGER, outsideSpeedAvg float, outsideSpeedMax float, outsideWorkoutName varchar,
  postRideFtp INTEGER, powerSource varchar, recommendedFtp INTEGER, stressEstimateType INTEGER, stressEstimateValue float,
  tss float, useInTssScore INTEGER, workoutId integer, PRIMARY KEY (id)`

/** Returns SQL that creates the three tables of activities and fills them with all rides. */
const activityTables = (activity: string, runningActivity: string) => [
  ...[
    { table: 'Activity', definition: activity, type: undefined },
    { table: 'CyclingActivity', definition: cyclingActivity, type: ActivityType.Cycling },
    { table: 'RunningActivity', definition: runningActivity, type: ActivityType.Running },
  ].flatMap(({ table, definition, type }) => [
    `DROP TABLE IF EXISTS ${table}`,
    `CREATE TABLE ${table} (${definition})`,
    `INSERT INTO ${table} SELECT ${columnNames(definition)
      .map((column) => fromRide(column) ?? 'NULL')
      .join(', ')} FROM WorkoutRecord AS new
       WHERE ${type === undefined ? 'TRUE' : `activityType = ${type}`}`,
    ...mirrorRides(table, columnNames(definition), type),
  ]),
  'DROP TRIGGER IF EXISTS WorkoutRecord_AfterDelete',
  `CREATE TRIGGER WorkoutRecord_AfterDelete AFTER DELETE ON WorkoutRecord FOR EACH ROW BEGIN
     DELETE FROM Activity WHERE id = old.id;
     DELETE FROM CyclingActivity WHERE id = old.id;
     DELETE FROM RunningActivity WHERE id = old.id;
   END`,
]

/**
 * Returns SQL that fills a column of the table `Activity` from the tables of the single sports. Where they have no value, the default
 * stays.
 */
const fillActivity = (column: string, source = column, tables = ['CyclingActivity', 'RunningActivity']) =>
  tables.map(
    (table) =>
      `UPDATE Activity SET ${column} = sport.${source} FROM ${table} AS sport WHERE sport.id = Activity.id AND sport.${source} IS NOT NULL`,
  )

export const activityMigrations = [
  statements(
    1659461127564,
    'ActivityTablesMigration',
    ...activityTables(
      `id varchar NOT NULL, clientSupportLevel integer, dateTime bigint, isDeleted integer, isManualMatch integer, isStable integer,
       isSynchronized integer, memberId integer, notes varchar, type INTEGER NOT NULL DEFAULT 1, updated bigint, PRIMARY KEY (id)`,
      `id varchar NOT NULL, duration integer, excludeFromPersonalRecords INTEGER, normalizedPower integer, stressEstimateType INTEGER,
       stressEstimateValue float, useInTssScore INTEGER, PRIMARY KEY (id)`,
    ),
  ),
  statements(
    1663076508204,
    'AddRunColumns',
    ...activityTables(
      `id varchar NOT NULL, clientSupportLevel integer, dateTime bigint, externalName varchar, externalSource integer, isDeleted integer,
       isExternal integer, isManualMatch integer, isStable integer, isSynchronized integer, memberId integer, notes varchar,
       type INTEGER NOT NULL DEFAULT 1, updated bigint, weight float, PRIMARY KEY (id)`,
      `id varchar NOT NULL, activeDuration integer, averagePower integer, averageSpeed float, distance float, duration integer,
       effectivePowerTicks integer, elevationGain float, excludeFromRankings integer, excludeFromPersonalRecords INTEGER, kj float,
       maxPower integer, maxSpeed float, normalizedPower integer, powerSource varchar, startLocation varchar, stressEstimateType INTEGER,
       stressEstimateValue float, useInTssScore INTEGER, PRIMARY KEY (id)`,
    ),
  ),
  statements(1668449051069, 'ActivityImagesLastGeneratedColumn', ...addColumns('Activity', 'imagesLastGenerated BIGINT')),
  statements(
    1677011149817,
    'AddActivityProgressionTable',
    `CREATE TABLE ActivityProgressionInformation (id VARCHAR NOT NULL, progressionId INTEGER NOT NULL, memberId INTEGER NOT NULL,
       levelAfterActivity FLOAT NOT NULL, levelBeforeActivity FLOAT NOT NULL, delta FLOAT NOT NULL, fallBackProgressionId INTEGER,
       fallBackLevel FLOAT, difficultyRating INTEGER, secondaryProgressions VARCHAR, updated BIGINT NOT NULL, PRIMARY KEY (id))`,
  ),
  statements(
    1678809736335,
    'ActivityProgression_Rename_Add_KeyLevel',
    'ALTER TABLE ActivityProgressionInformation RENAME TO ActivityProgression',
    ...addColumns('ActivityProgression', 'keyLevel FLOAT'),
  ),
  // The sync fetches all rides again, because only the web service knows the values of the new column.
  statements(
    1679966630203,
    'CyclingActivityAdd_ExcludeFromProgressionHistory',
    ...addColumns('CyclingActivity', 'excludeFromProgressionHistory INTEGER'),
    ...addColumns('WorkoutRecord', 'excludeFromProgressionHistory INTEGER'),
    refetch('Activity', 60_000, `type = ${ActivityType.Cycling}`),
    refetch('WorkoutRecord', 60_000),
  ),
  statements(
    1685028655033,
    'WorkoutRecord_Add_Motivation',
    ...addColumns('CyclingActivity', 'motivation tinyint NULL'),
    ...addColumns('WorkoutRecord', 'motivation tinyint NULL'),
    ...mirrorRides('CyclingActivity', [...columnNames(cyclingActivity), 'motivation'], ActivityType.Cycling),
  ),
  statements(
    1705361474020,
    'WorkoutRecord_Add_ExcludeFromAiFtp',
    ...addColumns('CyclingActivity', 'excludeFromAiFtp INTEGER'),
    ...addColumns('WorkoutRecord', 'excludeFromAiFtp INTEGER'),
  ),
  statements(
    1707242643870,
    'AddActivityMetricTable',
    `CREATE TABLE ActivityMetric (id BIGINT NOT NULL, activityId VARCHAR NOT NULL, type SMALLINT NOT NULL, value DECIMAL(19,4) NOT NULL,
       parameters VARCHAR, updated BIGINT, PRIMARY KEY (id))`,
  ),
  statements(
    1707258489473,
    'AddActivityDuration',
    ...addColumns('Activity', 'duration INTEGER NOT NULL DEFAULT 0'),
    ...fillActivity('duration'),
  ),
  // From now on, saving a ride doesn't overwrite the name, source and weight of an outside activity, because they come only from the web
  // service.
  statements(
    1712259136681,
    'WorkoutRecord_Duration_Sync_Trigger',
    ...mirrorRides('Activity', [
      'id',
      'clientSupportLevel',
      'dateTime',
      'duration',
      'isDeleted',
      'isManualMatch',
      'isStable',
      'isSynchronized',
      'memberId',
      'notes',
      'type',
      'updated',
    ]),
  ),
  statements(
    1721863823414,
    'AddActivityStressColumns',
    ...addColumns('Activity', 'stressType INTEGER NOT NULL DEFAULT 0', 'stressValue REAL DEFAULT NULL'),
    ...fillActivity('stressType', 'stressEstimateType', ['RunningActivity']),
    ...fillActivity('stressValue', 'stressEstimateValue', ['RunningActivity']),
  ),
  statements(
    1723754974996,
    'AddActivityValueTable',
    `CREATE TABLE ActivityValue (id BIGINT NOT NULL, activityId VARCHAR NOT NULL, key INT NOT NULL, value TEXT NOT NULL, updated BIGINT,
       PRIMARY KEY (id))`,
  ),
  statements(
    1724971274694,
    'Activity_Add_Column_UseInTssScore',
    ...addColumns('Activity', 'useInTssScore INTEGER NOT NULL DEFAULT 0'),
    ...fillActivity('useInTssScore'),
  ),
]
