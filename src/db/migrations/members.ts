import { addColumns, canSucceedLater, type Migration, MigrationKind, rebuild, statements } from './migration'

/**
 * The columns of the table `Member` as SQL. Two migrations create this table, and only the first one gives it the column `referralCount`.
 */
const memberTable = (referralCount = '') => `
  id INTEGER NOT NULL, avatarFileId VARCHAR, avatarUrl VARCHAR, email VARCHAR NOT NULL, firstName VARCHAR, ftp INTEGER NOT NULL,
  intervalBeepVolume FLOAT, isCadenceTriggeringPermitted INTEGER NOT NULL, isMetric INTEGER NOT NULL, isPrivate INTEGER NOT NULL,
  isSoundMuted INTEGER NOT NULL, isWorkoutTextSoundMuted INTEGER NOT NULL, isWorkoutTextHidden INTEGER NOT NULL, lastName VARCHAR,
  powerSmoothingPeriod INTEGER, trainingTypeId INTEGER, trainerId INTEGER, updated BIGINT, username VARCHAR NOT NULL,
  showWattloomPanel INTEGER NOT NULL, weightKg FLOAT, wheelCircumference INTEGER, selectedWorkoutTab VARCHAR,
  skipAntHelp INTEGER NOT NULL, roles VARCHAR, timeZoneInfoSerializedString VARCHAR, ftpUpdated BIGINT, weightUpdated BIGINT,
  tzdbIdentifier VARCHAR, dateOfBirth BIGINT, ${referralCount} memberSettings TEXT, lastAppContact BIGINT, signupDate BIGINT,
  locale VARCHAR, connectedProviders VARCHAR, workoutTextSize INTEGER, hasCompletedRampTest INTEGER, hasPlannedTraining INTEGER,
  dobAssertion BIGINT, symptomOptions TEXT, showOnboardingNotification INTEGER NOT NULL DEFAULT 0,
  hasPairedDevices INTEGER NOT NULL DEFAULT 0, isOnboardingComplete INTEGER NOT NULL DEFAULT 1, genderId INTEGER, PRIMARY KEY (id)`

/**
 * When the table of members is created anew, the gender isn't copied, because only the web service knows it. The time of the member's last
 * change is set back a little, so that the sync fetches the member again.
 */
const sources = { genderId: 'NULL', updated: 'updated - 1000' }

/**
 * Creates a migration that moves settings from the JSON in a member's row to rows of their own. `path` is their place in the JSON, and
 * `ids` is the prefix of the new ids. Settings that are false, 0, null or empty are dropped. Existing rows are kept, because they're newer.
 */
const moveMemberSettings = (
  timestamp: number,
  name: string,
  what: string,
  path: string,
  ids: string,
  settings: string[],
  emptied: string[],
): Migration => ({
  kind: MigrationKind.Both,
  timestamp,
  name,
  async up(connection) {
    const keys = settings.map((setting) => `'${setting}'`).join(', ')
    try {
      await connection.transaction((transaction) =>
        transaction.executeSql(`
          INSERT OR IGNORE INTO MemberSetting (id, memberId, value, updated)
            SELECT '${ids}' || setting.key, Member.id, Member.memberSettings -> setting.fullkey, Member.updated
            FROM Member, json_each(NULLIF(Member.memberSettings, ''), '${path}') AS setting
            WHERE setting.key IN (${keys}) AND setting.type NOT IN ('null', 'false') AND setting.value NOT IN (0, '');
          UPDATE Member SET memberSettings =
            json_remove(COALESCE(NULLIF(memberSettings, ''), '{}'), ${emptied.map((setting) => `'$.${setting}'`).join(', ')})`),
      )
    } catch (error) {
      if (canSucceedLater(error)) throw error
      // After any other failure, the settings stay in the JSON of the member's row, and the member gets the defaults.
      console.error(`migrating data: ${what} member settings - `, error)
    }
  },
})

const audioAndVideo = [
  'audioInputId',
  'audioInputVolume',
  'audioOutputId',
  'audioOutputVolume',
  'noiseGateEnabled',
  'noiseGateThreshold',
  'showAudioSensitivity',
  'videoInputId',
]
const shownWelcome = "id LIKE 'previously-shown-welcome-%'"

export const memberMigrations = [
  statements(
    1588269168,
    'Member_Add_HasCompletedRampTest_HasPlannedTraining',
    ...addColumns('Member', 'hasCompletedRampTest integer', 'hasPlannedTraining integer'),
  ),
  statements(1597427365, 'Member_Add_IsOnboardingComplete', ...addColumns('Member', 'isOnboardingComplete integer NOT NULL DEFAULT 1')),
  statements(1560442157346, 'AddSignupDate', ...addColumns('Member', 'signupDate bigint')),
  statements(1561730889551, 'AddMemberLocale', ...addColumns('Member', 'locale varchar')),
  statements(1567719148922, 'AddMemberExternalSyncProviders', ...addColumns('Member', 'connectedProviders varchar')),
  statements(1572371468043, 'AddWorkoutTextSize', ...addColumns('Member', 'workoutTextSize integer')),
  statements(1585231958495, 'Member_AddDobAssertion', ...addColumns('Member', 'dobAssertion bigint')),
  statements(1585231958495, 'Member_AddSymptomOptions', ...addColumns('Member', 'symptomOptions text')),
  statements(
    1588349109269,
    'AddMemberSettingTable',
    `CREATE TABLE MemberSetting (id TEXT NOT NULL, isSynchronized INTEGER NOT NULL DEFAULT 0, memberId INTEGER NOT NULL,
       updated BIGINT NULL, value TEXT NULL, PRIMARY KEY (id, memberId))`,
  ),
  statements(
    1589557993947,
    'Member_Add_Getting_Started_Fields',
    ...addColumns('Member', 'showOnboardingNotification integer NOT NULL DEFAULT 0', 'hasPairedDevices integer NOT NULL DEFAULT 0'),
  ),
  moveMemberSettings(1590679016722, 'MigrateAvSettings', 'AV', '$', '', audioAndVideo, audioAndVideo),
  moveMemberSettings(
    1593430847653,
    'MigrateWorkoutPlayerUISettings',
    'WorkoutPlayerUI',
    '$.workoutPlayerUI',
    'workoutPlayerUI.',
    ['default', 'minimal', 'group'],
    ['workoutPlayerUI'],
  ),
  statements(
    1638292748305,
    'AddGenderTables',
    'CREATE TABLE Gender (id INTEGER NOT NULL, name TEXT, updated BIGINT, PRIMARY KEY (id))',
    'CREATE TABLE Gender_Translation (locale TEXT NOT NULL, id INTEGER NOT NULL, name TEXT, updated BIGINT NOT NULL, PRIMARY KEY (locale, id))',
  ),
  statements(
    1640051100000,
    'GenderId_Add_Column_To_Member_Table',
    ...rebuild('Member', memberTable('referralCount INTEGER NOT NULL,'), sources),
  ),
  statements(1640104052000, 'Member_Drop_ReferralCount', ...rebuild('Member', memberTable(), sources)),
  statements(
    1642119162989,
    'MoveShowWelcomeToMemberSettings',
    `INSERT OR IGNORE INTO MemberSetting (id, isSynchronized, memberId, updated, value)
       SELECT 'previouslyShownWelcome', 1, SUBSTR(id, LENGTH('previously-shown-welcome-') + 1, 10),
         (UNIXEPOCH() + 62135596800) * 10000000, 'true'
       FROM GlobalSetting WHERE ${shownWelcome}`,
    `DELETE FROM GlobalSetting WHERE ${shownWelcome}`,
  ),
  statements(1647613587174, 'AddFtpSource', ...addColumns('Member', 'ftpSource INTEGER DEFAULT 1')),
  statements(
    1676317961639,
    'AddFitnessThresholdTable',
    'CREATE TABLE FitnessThreshold (id INTEGER NOT NULL, memberId INTEGER, value INTEGER, source INTEGER, updated BIGINT, PRIMARY KEY (id))',
  ),
  statements(
    1684767128011,
    'AddMemberBiometric',
    `CREATE TABLE MemberBiometric (id INTEGER NOT NULL, memberId INTEGER NOT NULL, type INTEGER NOT NULL, value INTEGER,
       updated BIGINT NOT NULL, PRIMARY KEY (id))`,
  ),
  // The default of the new column is the date of this migration, 2023-06-14, in ticks (units of 100 ns since the year 1).
  statements(
    1686765132540,
    'GlobalSettingUpdatedColumn',
    ...addColumns('GlobalSetting', 'updated BIGINT NOT NULL DEFAULT 638222976000000000'),
  ),
  statements(1779095573558, 'DropGenderTables', 'DROP TABLE IF EXISTS Gender', 'DROP TABLE IF EXISTS Gender_Translation'),
]
