import { addColumns, refetch, statements } from './migration'

/**
 * Returns SQL that recreates the table of rides without its rows. No data is lost, because no existing database is older than the three
 * migrations that use it.
 */
const emptyRideTable = (activeDuration: string, isManualMatch: string, ...more: string[]) => [
  'DROP TABLE IF EXISTS WorkoutRecord',
  `CREATE TABLE WorkoutRecord (
     id varchar NOT NULL, memberId integer, workoutId integer, clientSupportLevel integer, dateTime bigint, ftp integer,
     originalFtp integer, intensityFactor float, isDeleted integer, kj float, normalizedPower integer, averagePower integer,
     notes varchar, isStable integer, updated bigint, isSynchronized integer, duration integer, tss float, appVersion varchar,
     os varchar, weightKg float, powerSource varchar, isOutside integer, outsideWorkoutName varchar, ${activeDuration} bigint,
     distance float, outsideSpeedAvg float, outsideSpeedMax float, outsideElevationGain float, hasPathCoordinates integer,
     useInTssScore INTEGER, isManualMatch ${isManualMatch}, excludeFromPRs INTEGER, stressEstimateType INTEGER,
     stressEstimateValue float, hasPowerData INTEGER, imagesLastGenerated bigint, ${more.map((column) => `${column}, `).join('')}
     PRIMARY KEY (id))`,
]

const uploadedOutsideRides = 'isSynchronized = 1 AND isOutside = 1'
const minute = 600_000_000

export const rideMigrations = [
  statements(1555617258543, 'WorkoutRecordImageUpdated', ...emptyRideTable('outsideActiveDuration', 'BLOB')),
  statements(
    1556301120185,
    'WorkoutFailures',
    ...emptyRideTable('outsideActiveDuration', 'INTEGER', 'failed integer', 'failReason integer'),
  ),
  statements(
    1558034467599,
    'WorkoutRecord_ActiveDuration',
    ...emptyRideTable('activeDuration', 'INTEGER', 'failed integer', 'failReason integer'),
  ),
  statements(1584913676874, 'WorkoutRecord_Add_GroupWorkoutSessionId', ...addColumns('WorkoutRecord', 'groupWorkoutSessionId varchar')),
  statements(
    1605035574000,
    'WorkoutRecord_Add_outsideSource',
    ...addColumns('WorkoutRecord', 'outsideSource INTEGER'),
    refetch('WorkoutRecord', 1000, uploadedOutsideRides),
  ),
  statements(
    1611098777810,
    'AddFtpColumnsToWorkoutRecord',
    ...addColumns('WorkoutRecord', 'postRideFtp INTEGER', 'recommendedFtp INTEGER'),
  ),
  statements(
    1643670474363,
    'OutsideRideImageFix',
    refetch('WorkoutRecord', minute, `${uploadedOutsideRides} AND imagesLastGenerated IS NULL`),
  ),
  statements(
    1645662295408,
    'WorkoutRecord_Regen_Image_With_No_Aspect_Ratio_Constraints',
    `UPDATE WorkoutRecord SET updated = updated - ${minute}, imagesLastGenerated = NULL`,
  ),
  statements(1652743864512, 'AddActivityType', ...addColumns('WorkoutRecord', 'activityType INTEGER NOT NULL DEFAULT 1')),
  statements(1741277793349, 'RegenerateExternalRideImages', 'UPDATE WorkoutRecord SET imagesLastGenerated = NULL WHERE isOutside = 1'),
  statements(
    1750679636879,
    'AddPlannedActivityMutationValuesToWorkoutRecord',
    ...addColumns('WorkoutRecord', 'plannedActivityIdToAssociate TEXT DEFAULT NULL', 'recommendationReason INTEGER DEFAULT NULL'),
  ),
]
