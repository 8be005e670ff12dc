import { addColumns, rebuild, refetch, statements } from './migration'

const surveyOption = (created = '') => `
  id INTEGER NOT NULL, parentId INTEGER NULL, progressionVariance REAL NULL, text TEXT NOT NULL, type INTEGER NOT NULL, ${created}
  updated BIGINT NULL, kind INTEGER NOT NULL DEFAULT 0, description TEXT NULL, PRIMARY KEY (id)`

const classification = (workoutRecordId: string) => `
  id VARCHAR NOT NULL, isCutShort BIT NOT NULL, isSynchronized BIT NOT NULL, memberId INTEGER, modelName VARCHAR, modelVersion INTEGER,
  type INTEGER, updated BIGINT NULL, ${workoutRecordId} VARCHAR NOT NULL, PRIMARY KEY (id)`

export const progressionMigrations = [
  statements(
    1600724528869,
    'AddSurveyTables',
    `CREATE TABLE SurveyOption (id INTEGER NOT NULL, parentId INTEGER NULL, progressionVariance REAL NULL, text TEXT NOT NULL,
       type INTEGER NOT NULL, created BIGINT NULL, updated BIGINT NULL, PRIMARY KEY (id))`,
    'CREATE TABLE SurveyOptionTranslation (id INTEGER NOT NULL, locale VARCHAR NOT NULL, text TEXT NOT NULL, updated BIGINT NULL, PRIMARY KEY (id))',
    `CREATE TABLE Classification (${classification('WorkoutRecordId')})`,
    `CREATE TABLE SurveyResponse (id VARCHAR NOT NULL, isSynchronized BIT NOT NULL, memberId INTEGER, surveyOptionId INTEGER, text TEXT,
       type INTEGER, created BIGINT NULL, updated BIGINT NULL, PRIMARY KEY (id))`,
  ),
  statements(
    1600794443310,
    'CyclingProgressionLevel',
    `CREATE TABLE CyclingProgressionLevel (id INTEGER NOT NULL, memberId INTEGER NOT NULL, progressionLevel FLOAT NOT NULL,
       updated BIGINT NOT NULL, PRIMARY KEY (id, memberId))`,
  ),
  statements(
    1605021828439,
    'AddCyclingProgressionLevelsHistory',
    `CREATE TABLE CyclingProgressionLevelsHistory (id INTEGER NOT NULL, progressionId INTEGER NOT NULL, memberId INTEGER NOT NULL,
       workoutRecordId VARCHAR NULL, progressionLevel FLOAT NOT NULL, date BIGINT NOT NULL, updated BIGINT NOT NULL, PRIMARY KEY (id))`,
  ),
  statements(
    1605890909430,
    'SurveyOptions_Add_Kind_Description',
    ...addColumns('SurveyOption', 'Kind INTEGER NOT NULL DEFAULT 0', 'Description TEXT NULL'),
  ),
  statements(
    1608246977549,
    'SurveyColumnsRename',
    ...rebuild('Classification', classification('workoutRecordId')),
    ...rebuild('SurveyOption', surveyOption('created BIGINT NULL,')),
    'ALTER TABLE SurveyOptionTranslation RENAME TO SurveyOption_Translation',
  ),
  statements(1620661284670, 'Drop_SurveyOption_Created', ...rebuild('SurveyOption', surveyOption())),
  statements(
    1626836472000,
    'Progression_History_Add_KeepScore_Column',
    ...addColumns('CyclingProgressionLevelsHistory', 'keepScore BIT NOT NULL DEFAULT 0'),
    refetch('CyclingProgressionLevelsHistory', 600_000_000),
  ),
  statements(
    1645570546158,
    'CyclingProgressionLevel_Add_SimplifiedChangeEvent',
    ...addColumns('CyclingProgressionLevel', 'changed BIGINT', 'previousLevel FLOAT', 'reason INTEGER', 'workoutRecordId VARCHAR'),
    refetch('CyclingProgressionLevel', 60_000),
  ),
  statements(
    1654704890804,
    'CyclingProgressionLevel_Add_PlannedActivityId',
    ...addColumns('CyclingProgressionLevel', 'plannedActivityId VARCHAR'),
    refetch('CyclingProgressionLevel', 60_000),
  ),
  // The survey after a ride now has other questions, so answers to the old ones are deleted.
  statements(
    1753480800000,
    'SurveyV2Migration',
    'DROP TABLE IF EXISTS SurveyResponse',
    `CREATE TABLE SurveyResponse (id VARCHAR NOT NULL, isSynchronized BIT NOT NULL, memberId INTEGER, rpeSurveyElementId INTEGER NOT NULL,
       struggleReasonSurveyElementId INTEGER NULL, text TEXT, created BIGINT NULL, updated BIGINT NULL, PRIMARY KEY (id))`,
    'DROP TABLE IF EXISTS SurveyOption',
    'DROP TABLE IF EXISTS SurveyOption_Translation',
  ),
  statements(
    1786492800000,
    'ClassificationWorkoutRecordIdIndex',
    'CREATE INDEX IF NOT EXISTS idx_Classification_WorkoutRecordId ON Classification (workoutRecordId ASC)',
  ),
]
