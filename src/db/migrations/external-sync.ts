import { addColumns, addMissingColumns, type Migration, MigrationKind, statements } from './migration'

const addMissing = (timestamp: number, name: string, ...columns: string[]): Migration => ({
  kind: MigrationKind.Both,
  timestamp,
  name,
  up: (connection) => addMissingColumns(connection, 'ExternalActivityLedgerItem', ...columns),
})

/**
 * Returns SQL that selects a value from all duplicates of a row in the table `ExternalActivityLedgerItem`: the rows with the same member,
 * endpoint and identifier.
 */
const ofGroup = (value: string) => `(
  SELECT ${value} FROM ExternalActivityLedgerItem other
  WHERE other.memberId = item.memberId AND other.endpoint = item.endpoint AND other.identifier = item.identifier)`
const firstOfEachGroup = 'SELECT MIN(rowid) FROM ExternalActivityLedgerItem GROUP BY memberId, endpoint, identifier'

export const externalSyncMigrations: Migration[] = [
  statements(
    1551729712571,
    'AddExternalWorkoutLedgerItemTable',
    `CREATE TABLE ExternalWorkoutLedgerItem (id VARCHAR NOT NULL, memberId INTEGER NOT NULL, calendarRecurrenceId VARCHAR NULL,
       date BIGINT NOT NULL, plannedActivityId VARCHAR NULL, state INTEGER NOT NULL, updated BIGINT NOT NULL, PRIMARY KEY (id))`,
  ),
  statements(
    1568396676243,
    'AddExternalWorkoutSyncRecord',
    `CREATE TABLE ExternalWorkoutSyncRecord (id INTEGER NOT NULL PRIMARY KEY, calendarRecurrenceId TEXT NULL, created BIGINT NOT NULL,
       memberId INTEGER NOT NULL, plannedActivityId TEXT NULL, providerType TEXT NOT NULL, scheduledDate BIGINT NOT NULL,
       syncSuccess INTEGER NOT NULL, workoutId INTEGER NOT NULL, updated BIGINT NOT NULL)`,
  ),
  statements(
    1693425097848,
    'AddExternalActivityLedgerItem',
    `CREATE TABLE ExternalActivityLedgerItem (id VARCHAR NOT NULL, memberId INTEGER NOT NULL, identifier VARCHAR NOT NULL,
       externalWorkoutLedgerItemId VARCHAR NULL, posted BIGINT NULL, activityType INTEGER NOT NULL, updated BIGINT NOT NULL,
       date BIGINT NOT NULL, PRIMARY KEY (id))`,
  ),
  statements(
    1693425097999,
    'ExternalActivityLedgerItem_Add_LedgerItemState',
    ...addColumns('ExternalActivityLedgerItem', 'state INTEGER NOT NULL DEFAULT 0'),
  ),
  // From this migration on, the connected companies are stored as numbers instead of text. The table is emptied, and the web service sends
  // all its rows again.
  statements(
    1694093876986,
    'RecreateExternalWorkoutSyncRecordForApple',
    'DROP TABLE IF EXISTS ExternalWorkoutSyncRecord',
    `CREATE TABLE ExternalWorkoutSyncRecord (id INTEGER NOT NULL PRIMARY KEY, calendarRecurrenceId TEXT NULL, externalId TEXT NULL,
       memberId INTEGER NOT NULL, plannedActivityId TEXT NULL, providerType INTEGER NOT NULL, scheduledDate BIGINT NOT NULL,
       syncSuccess INTEGER NOT NULL, updated BIGINT NOT NULL, workoutId INTEGER NOT NULL)`,
  ),
  addMissing(1789689600000, 'ExternalActivityLedgerItem_Add_Endpoint', "endpoint VARCHAR NOT NULL DEFAULT 'legacy'"),
  // The new index allows no duplicate rows. So the first row of each group of duplicates takes over the values of the others, which are
  // then deleted.
  statements(
    1790640000000,
    'ExternalActivityLedgerItem_Add_MemberIdentifierUniqueIndex',
    `UPDATE ExternalActivityLedgerItem AS item SET
       posted = ${ofGroup('MAX(posted)')},
       state = ${ofGroup('CASE WHEN MAX(posted) IS NULL THEN MAX(state) ELSE 1 END')},
       externalWorkoutLedgerItemId = COALESCE(externalWorkoutLedgerItemId, ${ofGroup('MAX(externalWorkoutLedgerItemId)')})
     WHERE rowid IN (${firstOfEachGroup})`,
    `DELETE FROM ExternalActivityLedgerItem WHERE rowid NOT IN (${firstOfEachGroup})`,
    `CREATE UNIQUE INDEX IF NOT EXISTS UX_ExternalActivityLedgerItem_MemberId_Endpoint_Identifier
       ON ExternalActivityLedgerItem (memberId, endpoint, identifier)`,
  ),
  addMissing(1790726400000, 'ExternalActivityLedgerItem_Add_RouteSent', 'routeSent BIGINT NULL', 'routeChecked BIGINT NULL'),
]
