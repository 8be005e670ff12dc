/** The database tables that exist before the first migration runs. Never change them: write a migration instead. */
export const startingSchema = `
  CREATE TABLE GlobalSetting (id TEXT NOT NULL PRIMARY KEY, value TEXT);

  CREATE TABLE Member (
    id INTEGER NOT NULL PRIMARY KEY, avatarFileId VARCHAR, avatarUrl VARCHAR, email VARCHAR NOT NULL, firstName VARCHAR,
    ftp INTEGER NOT NULL, intervalBeepVolume FLOAT, isCadenceTriggeringPermitted INTEGER NOT NULL, isMetric INTEGER NOT NULL,
    isPrivate INTEGER NOT NULL, isSoundMuted INTEGER NOT NULL, isWorkoutTextSoundMuted INTEGER NOT NULL,
    isWorkoutTextHidden INTEGER NOT NULL, lastName VARCHAR, powerSmoothingPeriod INTEGER, trainingTypeId INTEGER, trainerId INTEGER,
    updated BIGINT, username VARCHAR NOT NULL, showWattloomPanel INTEGER NOT NULL, weightKg FLOAT, wheelCircumference INTEGER,
    selectedWorkoutTab VARCHAR, skipAntHelp INTEGER NOT NULL, roles VARCHAR, timeZoneInfoSerializedString VARCHAR, ftpUpdated BIGINT,
    weightUpdated BIGINT, tzdbIdentifier VARCHAR, dateOfBirth BIGINT, referralCount INTEGER NOT NULL, memberSettings TEXT,
    lastAppContact BIGINT);

  CREATE TABLE MemberWorkout (id INTEGER NOT NULL PRIMARY KEY, memberId INTEGER NOT NULL, workoutId INTEGER NOT NULL, isFavorite INTEGER);
  CREATE TABLE Team (id INTEGER NOT NULL PRIMARY KEY, description VARCHAR, isPrivate INTEGER, name VARCHAR, updated BIGINT, workoutIds TEXT);
  CREATE TABLE TeamMember (id INTEGER NOT NULL PRIMARY KEY, memberId INTEGER NOT NULL, teamId INTEGER NOT NULL);

  CREATE TABLE PlanCategory (
    id INTEGER NOT NULL PRIMARY KEY, name VARCHAR, shortName VARCHAR, description VARCHAR, forRidersWho VARCHAR, color VARCHAR,
    enduranceZone INTEGER, sustainedPowerZone INTEGER, thresholdZone INTEGER, vO2MaxZone INTEGER, highPowerZone INTEGER,
    burstPowerZone INTEGER, duration INTEGER, parentId INTEGER, sortOrder INTEGER, updated BIGINT);

  CREATE TABLE Plan (
    id INTEGER NOT NULL PRIMARY KEY, categoryId INTEGER, description VARCHAR, name VARCHAR, shortName VARCHAR, color VARCHAR,
    sortOrder INTEGER, updated BIGINT, isTriathlonPlan INTEGER, weeks TEXT, workouts TEXT, planActivities TEXT);

  CREATE TABLE PlannedActivity (
    id VARCHAR NOT NULL PRIMARY KEY, actualDistance FLOAT, actualDuration INTEGER, actualNotes VARCHAR, actualStressEstimateType INTEGER,
    actualStressEstimateValue FLOAT, created BIGINT, creatorId INTEGER, date BIGINT, distance FLOAT, duration INTEGER,
    isManualComplete INTEGER, memberId INTEGER, name VARCHAR, notes VARCHAR, plannedActivityGroupId VARCHAR, racePriority INTEGER,
    stressEstimateType INTEGER, stressEstimateValue FLOAT, timeOfDay INTEGER, type INTEGER, updated BIGINT, workoutId INTEGER,
    workoutRecordId VARCHAR, originalWorkoutId INTEGER);

  CREATE TABLE CalendarRecurrence (
    id VARCHAR NOT NULL PRIMARY KEY, created BIGINT, creatorId INTEGER, dataTemplate TEXT, endDate BIGINT, excludedIndices TEXT,
    memberId INTEGER, modifierId INTEGER, occurrences INTEGER, recurEvery INTEGER, recurType INTEGER, startDate BIGINT,
    templateType INTEGER, updated BIGINT, weekDays INTEGER);

  CREATE TABLE Annotation (
    id VARCHAR NOT NULL PRIMARY KEY, created BIGINT, updated BIGINT NOT NULL, date BIGINT, timeOfDay INTEGER, duration INTEGER,
    memberId INTEGER NOT NULL, plannedActivityGroupId VARCHAR(36), text VARCHAR, title VARCHAR);

  CREATE TABLE Trainer (
    id INTEGER NOT NULL, type INTEGER, parentId INTEGER, name VARCHAR, coefficentA FLOAT, coefficentB FLOAT, coefficentC FLOAT,
    coefficentD FLOAT, description VARCHAR, updated BIGINT, sortOrder FLOAT);
  CREATE INDEX idx_Trainer_ParentIdName ON Trainer (parentId ASC, name ASC);

  CREATE TABLE AntManufacturer (id INTEGER NOT NULL PRIMARY KEY, name VARCHAR, updated BIGINT);
  CREATE TABLE DeviceDetail (
    id INTEGER NOT NULL PRIMARY KEY, advertisingData VARCHAR, antManufacturerId INTEGER, antModelId INTEGER, bestPracticesId INTEGER,
    name VARCHAR, pairingHelpId INTEGER, sensorType INTEGER, supportsAnt INTEGER, supportsBluetooth INTEGER, updated BIGINT);
  CREATE TABLE DynamicContent (id INTEGER NOT NULL PRIMARY KEY, content TEXT, updated BIGINT);
  CREATE TABLE CachedDevice (id VARCHAR NOT NULL PRIMARY KEY, sensorType INTEGER, antManufacturerId INTEGER, antModelId INTEGER);
`
