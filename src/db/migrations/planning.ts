import { addColumns, addMissingColumns, type Migration, MigrationKind, refetch, statements } from './migration'

/**
 * SQL that makes the sync fetch every training plan again: it sets a time of the last change that is earlier than any at the web service.
 */
const resyncPlans = 'UPDATE Plan SET updated = 600000000000000000'

/**
 * Returns SQL that adds a column to the planned activities, and makes the sync fetch those from this day on again, because the web service
 * has the column's values.
 */
const plannedActivityColumn = (column: string, day: `${number}-${number}-${number}`) => [
  ...addColumns('PlannedActivity', column),
  refetch('PlannedActivity', 1000, `date >= (UNIXEPOCH('${day}') + 62135596800) * 10000000`),
]

const planTotals: Migration = {
  kind: MigrationKind.Both,
  timestamp: 1597807366388,
  name: 'PlanTable_migration',
  async up(connection, progress) {
    progress('Migrating data')
    progress('Altering Table')
    await addMissingColumns(connection, 'Plan', 'totalTss INTEGER', 'totalDuration INTEGER')
    progress('Getting old data')
    await connection.executeSql('UPDATE Plan SET totalTss = 0, totalDuration = 0')
  },
}

export const planningMigrations: Migration[] = [
  statements(1560442157346, 'ResyncPlans', resyncPlans),
  statements(
    1575315667000,
    'PlannedActivity_Add_Discipline_CustomPlanId',
    ...addColumns('PlannedActivity', 'discipline INTEGER', 'customPlanId VARCHAR'),
    ...addColumns('Annotation', 'data VARCHAR'),
  ),
  statements(1591746217077, 'PlannedActivity_Add_groupWorkoutRoomId', ...addColumns('PlannedActivity', 'groupWorkoutRoomId VARCHAR')),
  planTotals,
  statements(1609990206848, 'ResyncPlans2', resyncPlans),
  statements(1633124641961, 'ResyncPlans3', resyncPlans),
  statements(
    1684767116165,
    'AddCustomPlanPhase',
    `CREATE TABLE CustomPlanPhase (id INTEGER NOT NULL, memberId INTEGER NOT NULL, type INTEGER NOT NULL, volume INTEGER NOT NULL,
       start BIGINT NOT NULL, "end" BIGINT NOT NULL, customPlanId INTEGER NOT NULL, planId INTEGER NOT NULL, updated BIGINT NOT NULL,
       PRIMARY KEY (id))`,
  ),
  statements(1694526353427, 'AddMastersEquivalentIdToPlansTable', ...addColumns('Plan', 'mastersEquivalentId INTEGER NULL')),
  statements(1697131242881, 'PlanCategory_AddIsMasters', ...addColumns('PlanCategory', 'isMasters INTEGER')),
  statements(1699547859462, 'PlanCategory_UpdateUpdatedDate', refetch('PlanCategory', 1000)),
  statements(1711397154137, 'PlannedActivity_Add_OpenType', ...plannedActivityColumn('openType INTEGER NOT NULL DEFAULT 0', '2024-03-15')),
  statements(
    1714502491803,
    'PlannedActivity_Add_OriginalDayOfWeek',
    ...plannedActivityColumn('originalDayOfWeek INTEGER NULL', '2024-03-15'),
  ),
  statements(
    1715611622813,
    'PlannedActivity_Add_IsRecoveryWeek',
    ...plannedActivityColumn('isRecoveryWeek INTEGER NOT NULL DEFAULT 0', '2024-03-15'),
  ),
  // This migration was released with the same name as the previous one. Databases distinguish the two by their timestamps.
  statements(
    1719351912168,
    'PlannedActivity_Add_IsRecoveryWeek',
    ...plannedActivityColumn('recommendationReason INTEGER DEFAULT NULL', '2024-06-15'),
  ),
  statements(
    1721164882633,
    'AddPlannedActivityMetricTable',
    `CREATE TABLE PlannedActivityMetric (id BIGINT NOT NULL, plannedActivityId VARCHAR NOT NULL, type SMALLINT NOT NULL,
       value DECIMAL(19,4) NOT NULL, parameters VARCHAR NULL, created BIGINT, updated BIGINT, PRIMARY KEY (id))`,
  ),
  statements(1736870490408, 'AddPlannedActivityStatus', ...addColumns('PlannedActivity', 'status INTEGER NOT NULL DEFAULT 0')),
  statements(
    1776873600000,
    'PlannedActivity_Add_AdaptationReason',
    ...addColumns('PlannedActivity', 'adaptationReason INTEGER DEFAULT NULL'),
  ),
]
