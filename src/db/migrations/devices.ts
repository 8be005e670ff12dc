/*
 * Builds the list of migrations that create and reshape the tables of device settings, most of
 * them with one row per member and device, and the table `Trainer`. The first migrations drop and
 * create their tables, so rows from before them are lost. The later ones add columns or rebuild a
 * table, and therefore need the earlier ones to have run. Two entries share the timestamp
 * 1551729712571, so only their names tell them apart.
 */
import { addColumns, rebuild, statements } from './migration'

/**
 * In SQLite, a column declared as INTEGER PRIMARY KEY is an alias of the rowid. An insert without
 * an id therefore gets one by itself, normally the highest existing id plus one.
 * `CleanupDeviceTrainerMode` builds on this when it takes the highest id for the latest row.
 */
const id = 'id integer NOT NULL PRIMARY KEY'

/**
 * Order matters for `DevicePowerMatch`: the responsiveness column is added before the rebuild,
 * whose definition includes it. In that rebuild, mode 1 becomes 3, while 0, 2 and NULL stay as
 * they are. Rebuilding `DeviceName` can't bring back lost zeros: a stored 7 becomes the text "7",
 * not "007". `Trainer` gets its coefficients from the misspelt old columns, and of rows with the
 * same id only the one with the lowest rowid is copied, because the new primary key allows no
 * duplicates. The last migration does the opposite and keeps the newest: of the ids 4 and 9 for
 * one member and device, 9 stays.
 */
export const deviceMigrations = [
  statements(
    1550071848558,
    'DeviceSettings_Migration_0001',
    ...['Device', 'InrideSettings', 'Calibration', 'TrainerSettings', 'DeviceInrideSettings', 'DevicePairing', 'DevicePowerMatch'].map(
      (table) => `DROP TABLE IF EXISTS ${table}`,
    ),
    `CREATE TABLE DeviceInrideSettings (${id}, memberId integer NOT NULL, deviceId varchar NOT NULL, hasProFlywheel integer NOT NULL DEFAULT 0)`,
    `CREATE TABLE DevicePairing (${id}, memberId integer NOT NULL, deviceId varchar NOT NULL, autoconnect integer NOT NULL DEFAULT 0)`,
    `CREATE TABLE DevicePowerMatch (${id}, memberId integer NOT NULL, deviceId varchar NOT NULL,
       powerMatchMode integer NOT NULL DEFAULT 1, powerMatchManualOffset integer NOT NULL DEFAULT 0)`,
  ),
  statements(
    1551729712571,
    'DeviceUseCadenceOnly_Migration',
    'DROP TABLE IF EXISTS DeviceUseCadenceOnly',
    `CREATE TABLE DeviceUseCadenceOnly (${id}, deviceId varchar NOT NULL, memberId integer NOT NULL, useCadenceOnly integer NOT NULL DEFAULT 0)`,
  ),
  statements(
    1551729712571,
    'DeviceUseHeartRateOnly_Migration',
    'DROP TABLE IF EXISTS DeviceUseHeartRateOnly',
    `CREATE TABLE DeviceUseHeartRateOnly (${id}, deviceId varchar NOT NULL, memberId integer NOT NULL,
       useHeartRateOnly integer NOT NULL DEFAULT 0)`,
  ),
  statements(
    1552590037531,
    'DeviceName_Migration',
    'DROP TABLE IF EXISTS DeviceCustomName',
    'DROP TABLE IF EXISTS DeviceName',
    `CREATE TABLE DeviceName (${id}, memberId integer NOT NULL, deviceId varchar NOT NULL, name string NOT NULL,
       userSpecifiedName string NULL, deviceName string NOT NULL, deviceNamePriority integer NOT NULL DEFAULT 0)`,
  ),
  statements(
    1553611181945,
    'DeviceTrainerModeNullability_Migration',
    'DROP TABLE IF EXISTS DeviceTrainerMode',
    `CREATE TABLE DeviceTrainerMode (${id}, memberId integer NOT NULL, deviceId varchar NOT NULL, trainerMode integer DEFAULT null,
       resistanceScale float DEFAULT NULL, standardLevel integer DEFAULT NULL)`,
  ),
  statements(
    1553688859222,
    'DeviceCalibration_Migration',
    'DROP TABLE IF EXISTS DeviceCalibration',
    `CREATE TABLE DeviceCalibration (${id}, deviceId varchar NOT NULL, memberId integer NOT NULL, autoZeroStatus integer NOT NULL,
       offset real, temperature real, durationInSeconds real, createdTime integer NOT NULL)`,
  ),
  statements(1558362349770, 'DeviceSettings_Migration_0002', ...addColumns('DevicePairing', 'lastConnected integer')),
  // The column for names had the type "string", which SQLite treats as a number: a trainer named "007" became 7.
  statements(
    1558639020416,
    'RecreateDeviceNameWithCorrectColumnTypes_Migration',
    ...rebuild(
      'DeviceName',
      `id INTEGER NOT NULL PRIMARY KEY, memberId INTEGER NOT NULL, deviceId TEXT NOT NULL, name TEXT NOT NULL,
       userSpecifiedName TEXT NULL, deviceName TEXT NOT NULL, deviceNamePriority INTEGER NOT NULL DEFAULT 0`,
    ),
  ),
  statements(
    1593548740889,
    'AddResponsivenessToPowerMatchTable',
    ...addColumns('DevicePowerMatch', 'powerMatchAutoV2Responsiveness REAL NOT NULL DEFAULT 0.5'),
  ),
  // Members whose trainers use the first automatic mode of power matching (1) get the second one (3).
  statements(
    1600098948645,
    'RecreateDevicePowerMatchWithNewDefaults',
    ...rebuild(
      'DevicePowerMatch',
      `${id}, memberId integer, deviceId varchar, powerMatchMode integer DEFAULT 3, powerMatchManualOffset integer,
       powerMatchAutoV2Responsiveness REAL NOT NULL DEFAULT 0.5`,
      { powerMatchMode: 'CASE powerMatchMode WHEN 1 THEN 3 ELSE powerMatchMode END' },
    ),
  ),
  statements(
    1605613386784,
    'Trainers_Spelling',
    ...rebuild(
      'Trainer',
      `id integer NOT NULL, type integer, parentId integer, name varchar, coefficientA float, coefficientB float, coefficientC float,
       coefficientD float, description varchar, updated bigint, sortOrder float, PRIMARY KEY (id)`,
      { coefficientA: 'coefficentA', coefficientB: 'coefficentB', coefficientC: 'coefficentC', coefficientD: 'coefficentD' },
      'WHERE rowid IN (SELECT MIN(rowid) FROM Trainer GROUP BY id)',
    ),
    'CREATE INDEX idx_Trainer_ParentIdName ON Trainer (parentId ASC, name ASC)',
  ),
  statements(
    1637603517001,
    'CleanupDeviceTrainerMode',
    'DELETE FROM DeviceTrainerMode WHERE id NOT IN (SELECT MAX(id) FROM DeviceTrainerMode GROUP BY memberId, deviceId)',
  ),
]
