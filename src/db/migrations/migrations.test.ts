import Database from 'better-sqlite3'
import { beforeAll, expect, test, vi } from 'vitest'
import { NodeDbConnection } from '../node-connection'
import { startingSchema } from '../seed/schema'
import { importMigrations, ordinaryMigrations } from './'
import { MigrationRunner } from './runner'

const member = (id: number, more: Record<string, unknown>) => ({
  Member: [
    {
      id,
      email: 'a@b.c',
      ftp: 200,
      isCadenceTriggeringPermitted: 0,
      isMetric: 1,
      isPrivate: 0,
      isSoundMuted: 0,
      isWorkoutTextSoundMuted: 0,
      isWorkoutTextHidden: 0,
      username: 'rider',
      showWattloomPanel: 0,
      skipAntHelp: 0,
      referralCount: 3,
      updated: 5000,
      ...more,
    },
  ],
})
type Tables = Record<string, Record<string, unknown>[]>
/** The date 2024-03-15 in ticks. */
const firstRefetchedDay = 638460576000000000n

/** The rows of the changed tables before and after each migration. Columns that are NULL are left out. */
const cases: Record<string, { before: Tables; after: Tables }> = {
  RecreateDeviceNameWithCorrectColumnTypes_Migration: {
    before: { DeviceName: [{ memberId: 1, deviceId: '007', name: 'Trainer', deviceName: 'T1', deviceNamePriority: 100 }] },
    after: { DeviceName: [{ id: 1, memberId: 1, deviceId: '007', name: 'Trainer', deviceName: 'T1', deviceNamePriority: 100 }] },
  },
  RecreateDevicePowerMatchWithNewDefaults: {
    before: { DevicePowerMatch: [0, 1, 2].map((powerMatchMode) => ({ memberId: 1, deviceId: 'a', powerMatchMode })) },
    after: {
      DevicePowerMatch: [0, 3, 2].map((powerMatchMode, at) => ({
        id: at + 1,
        memberId: 1,
        deviceId: 'a',
        powerMatchMode,
        powerMatchManualOffset: 0,
        powerMatchAutoV2Responsiveness: 0.5,
      })),
    },
  },
  Trainers_Spelling: {
    before: { Trainer: [{ id: 1, name: 'first', coefficentA: 1.5, coefficentD: 2 }, { id: 1, name: 'second' }, { id: 2 }] },
    after: { Trainer: [{ id: 1, name: 'first', coefficientA: 1.5, coefficientD: 2 }, { id: 2 }] },
  },
  CleanupDeviceTrainerMode: {
    before: { DeviceTrainerMode: ['a', 'b', 'a', 'a'].map((deviceId) => ({ memberId: 1, deviceId })) },
    after: {
      DeviceTrainerMode: [
        { id: 2, memberId: 1, deviceId: 'b' },
        { id: 4, memberId: 1, deviceId: 'a' },
      ],
    },
  },
  MigrateAvSettings: {
    before: {
      ...member(7, {
        memberSettings:
          '{"audioInputId":"default","audioInputVolume":1,"noiseGateEnabled":false,"audioOutputVolume":0.5,"videoInputId":"","kept":{"a":1}}',
      }),
      MemberSetting: [{ id: 'audioInputVolume', memberId: 7, updated: 6000, value: '0.7' }],
    },
    after: {
      MemberSetting: [
        { id: 'audioInputVolume', isSynchronized: 0, memberId: 7, updated: 6000, value: '0.7' },
        { id: 'audioInputId', isSynchronized: 0, memberId: 7, updated: 5000, value: '"default"' },
        { id: 'audioOutputVolume', isSynchronized: 0, memberId: 7, updated: 5000, value: '0.5' },
      ],
      'Member(memberSettings)': [{ memberSettings: '{"kept":{"a":1}}' }],
    },
  },
  MigrateWorkoutPlayerUISettings: {
    before: member(7, { memberSettings: '{"workoutPlayerUI":{"group":{"rows":[1,2]},"default":null},"kept":1}' }),
    after: {
      MemberSetting: [{ id: 'workoutPlayerUI.group', isSynchronized: 0, memberId: 7, updated: 5000, value: '{"rows":[1,2]}' }],
      'Member(memberSettings)': [{ memberSettings: '{"kept":1}' }],
    },
  },
  Member_Drop_ReferralCount: {
    before: member(7, { locale: 'de', genderId: 2, hasPairedDevices: 1 }),
    after: {
      Member: member(7, {
        locale: 'de',
        hasPairedDevices: 1,
        updated: 4000,
        showOnboardingNotification: 0,
        isOnboardingComplete: 1,
      }).Member.map(({ referralCount, ...row }) => row),
    },
  },
  MoveShowWelcomeToMemberSettings: {
    before: {
      GlobalSetting: [
        { id: 'previously-shown-welcome-12345', value: 'x' },
        { id: 'previously-shown-welcome-7', value: 'x' },
        { id: 'other', value: 'y' },
      ],
      MemberSetting: [{ id: 'previouslyShownWelcome', isSynchronized: 1, memberId: 7, value: 'true' }],
    },
    after: {
      'MemberSetting(id, isSynchronized, memberId, value)': [
        { id: 'previouslyShownWelcome', isSynchronized: 1, memberId: 7, value: 'true' },
        { id: 'previouslyShownWelcome', isSynchronized: 1, memberId: 12345, value: 'true' },
      ],
      GlobalSetting: [{ id: 'other', value: 'y' }],
    },
  },
  WorkoutTableRework: {
    before: {
      Workout: [{ id: 1, intervals: '[{"start":0,"end":3600},{"start":0,"end":30},{"start":40,"end":70}]' }, { id: 2 }],
    },
    after: {
      'Workout(id, hasBurstInterval, hasShortInterval, hasMediumInterval, hasLongInterval)': [
        { id: 1, hasBurstInterval: 1, hasShortInterval: 1, hasMediumInterval: 0, hasLongInterval: 1 },
        { id: 2, hasBurstInterval: 0, hasShortInterval: 0, hasMediumInterval: 0, hasLongInterval: 0 },
      ],
    },
  },
  DropWorkoutZoneColumns: {
    before: {
      Workout: [{ id: 8 }, { id: 9, memberId: 1, isSprint: 1, workoutAlternateDescription: 'other', progressionLevel: 2.5, tss: 50 }],
    },
    after: { Workout: [{ id: 9, memberId: 1, alternateDescription: 'other', progressionLevel: 2.5, tss: 50 }] },
  },
  AddWorkoutFavoriteTable: {
    before: {
      MemberWorkout: [
        { memberId: 1, workoutId: 9, isFavorite: 1 },
        { memberId: 1, workoutId: 9, isFavorite: 1 },
        { memberId: 1, workoutId: 10, isFavorite: 0 },
      ],
    },
    after: {
      WorkoutFavorite: [{ workoutId: 9, memberId: 1, isFavorite: 1, isSynchronized: 0 }],
      MemberWorkout: [9, 9, 10].map((workoutId, at) => ({ id: at + 1, memberId: 1, workoutId })),
    },
  },
  GeneralMassUpdates: {
    before: { MassUpdate: [{ id: 'a', memberId: 1, isDone: 1, ranOnAppVersion: '1.0' }] },
    after: { MassUpdate: [{ id: 'a', memberId: 1, isDone: 1, ranOnAppVersion: '1.0' }] },
  },
  SurveyColumnsRename: {
    before: {
      Classification: [{ id: 'c', isCutShort: 0, isSynchronized: 1, WorkoutRecordId: 'r' }],
      SurveyOption: [{ id: 1, text: 'Hard', type: 2, created: 3, Kind: 4 }],
      SurveyOptionTranslation: [{ id: 1, locale: 'de', text: 'Schwer' }],
    },
    after: {
      Classification: [{ id: 'c', isCutShort: 0, isSynchronized: 1, workoutRecordId: 'r' }],
      SurveyOption: [{ id: 1, text: 'Hard', type: 2, created: 3, kind: 4 }],
      SurveyOption_Translation: [{ id: 1, locale: 'de', text: 'Schwer' }],
    },
  },
  Annotation_Add_Type_And_Color_Id: {
    before: { Annotation: [{ id: 'a', updated: 5000, memberId: 1, title: 'Rest', data: '' }] },
    after: { Annotation: [{ id: 'a', updated: 4000, memberId: 1, title: 'Rest', data: '', typeId: 1, colorId: 1 }] },
  },
  PlannedActivity_Add_OpenType: {
    before: { PlannedActivity: [-1n, 0n].map((past) => ({ id: `${past}`, date: firstRefetchedDay + past, updated: 5000 })) },
    after: {
      'PlannedActivity(id, updated, openType)': [
        { id: '-1', updated: 5000, openType: 0 },
        { id: '0', updated: 4000, openType: 0 },
      ],
    },
  },
  OutsideRideImageFix: {
    before: {
      WorkoutRecord: [
        { id: 'due', isSynchronized: 1, isOutside: 1 },
        { id: 'has images', isSynchronized: 1, isOutside: 1, imagesLastGenerated: 1 },
        { id: 'inside', isSynchronized: 1, isOutside: 0 },
        { id: 'not uploaded', isSynchronized: 0, isOutside: 1 },
      ].map((ride) => ({ ...ride, updated: 700_000_000 })),
    },
    after: {
      'WorkoutRecord(id, updated)': [
        { id: 'due', updated: 100_000_000 },
        ...['has images', 'inside', 'not uploaded'].map((id) => ({ id, updated: 700_000_000 })),
      ],
    },
  },
  AddRunColumns: {
    before: {
      WorkoutRecord: [
        { id: 'cycled', activityType: 1, memberId: 7, duration: 60, kj: 500, outsideWorkoutName: 'Hills', weightKg: 70 },
        { id: 'run', activityType: 2, memberId: 7, distance: 10, outsideElevationGain: 30, excludeFromPRs: 1 },
        { id: 'swum', activityType: 3, memberId: 7 },
      ],
    },
    after: {
      Activity: [
        { id: 'cycled', type: 1, memberId: 7, externalName: 'Hills', weight: 70 },
        { id: 'run', type: 2, memberId: 7 },
        { id: 'swum', type: 3, memberId: 7 },
      ],
      CyclingActivity: [{ id: 'cycled', duration: 60, kj: 500, outsideWorkoutName: 'Hills' }],
      RunningActivity: [{ id: 'run', duration: 0, distance: 10, elevationGain: 30, excludeFromPersonalRecords: 1 }],
    },
  },
  AddActivityStressColumns: {
    before: {
      Activity: [{ id: 'run' }, { id: 'unknown' }],
      RunningActivity: [{ id: 'run', stressEstimateType: 2, stressEstimateValue: 45.5 }, { id: 'unknown' }],
    },
    after: {
      'Activity(id, stressType, stressValue)': [
        { id: 'run', stressType: 2, stressValue: 45.5 },
        { id: 'unknown', stressType: 0 },
      ],
    },
  },
  ExternalActivityLedgerItem_Add_MemberIdentifierUniqueIndex: {
    before: {
      ExternalActivityLedgerItem: [
        { id: '1', identifier: 'sent', state: 0 },
        { id: '2', identifier: 'sent', state: 2, posted: 5, externalWorkoutLedgerItemId: 'w' },
        { id: '3', identifier: 'waiting', state: 0, externalWorkoutLedgerItemId: 'own' },
        { id: '4', identifier: 'waiting', state: 3, externalWorkoutLedgerItemId: 'z' },
        { id: '5', identifier: 'waiting', state: 1, endpoint: 'other' },
      ].map((item) => ({ memberId: 1, activityType: 1, updated: 1, date: 1, ...item })),
    },
    after: {
      'ExternalActivityLedgerItem(id, posted, state, externalWorkoutLedgerItemId)': [
        { id: '1', posted: 5, state: 1, externalWorkoutLedgerItemId: 'w' },
        { id: '3', state: 3, externalWorkoutLedgerItemId: 'own' },
        { id: '5', state: 1 },
      ],
    },
  },
}

const services = {
  fileSystem: { exists: async () => false } as any,
  encryption: {} as any,
  failedArchives: { purgeFailedLogArchives: async () => {} },
  crashReports: { handleError: vi.fn() },
}
const migrations = ordinaryMigrations(services)
const log = { logWithIndexing: vi.fn(), logWithoutIndexing: vi.fn() }

function open(content?: Buffer) {
  const db = new Database(content ?? ':memory:')
  const connection = new NodeDbConnection(() => 'none', { acquire: async () => 'test', release: async () => true })
  connection.supplyConnection(db)
  return { db, connection }
}
function insert(db: Database.Database, tables: Tables) {
  for (const [table, rows] of Object.entries(tables))
    for (const row of rows) {
      const names = Object.keys(row)
      db.prepare(`INSERT INTO ${table} (${names.join()}) VALUES (${names.map(() => '?').join()})`).run(Object.values(row))
    }
}
const rowsOf = (db: Database.Database, tables: Tables) =>
  Object.fromEntries(
    Object.keys(tables).map((table) => {
      const [, name, columns = '*'] = /^(\w+)(?:\((.+)\))?$/.exec(table)!
      const rows = db.prepare(`SELECT ${columns} FROM ${name}`).all()
      return [table, rows.map((row) => Object.fromEntries(Object.entries(row as object).filter(([, value]) => value !== null)))]
    }),
  )

/** Copies of the test's database: one as it was before each of the tested migrations, and one after all of them. */
const stages = new Map<string, Buffer>()
beforeAll(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { db, connection } = open()
  db.exec(startingSchema)
  for (const migration of await new MigrationRunner(migrations, importMigrations(services), log).pendingMigrations(connection)) {
    if (migration.name in cases) stages.set(migration.name, db.serialize())
    await migration.up(connection, () => {})
  }
  stages.set('newest', db.serialize())
})

test.each(Object.entries(cases))('The migration %s converts existing rows', async (name, { before, after }) => {
  const { db, connection } = open(stages.get(name))
  insert(db, before)
  await migrations.find((migration) => migration.name === name)!.up(connection, () => {})
  expect(rowsOf(db, after)).toEqual(after)
})

test.each([
  ['MigrateAvSettings', 'transaction'],
  ['WorkoutTableRework', 'transaction'],
  ['ImportDeviceData_Import', 'executeStatement'],
] as const)('The migration %s, which tolerates odd rows, fails while another program locks the database', async (name, write) => {
  const { db, connection } = open(stages.get(name) ?? stages.get('newest'))
  const migration = [...migrations, ...importMigrations(services)].find((migration) => migration.name === name)!
  db.exec(`CREATE TABLE Legacy_Device (MemberId, DeviceId, Paired, LastConnected, CustomName, ReportedName);
    INSERT INTO Workout (id, memberId) VALUES (1, 1)`)
  await migration.up(connection, () => {})
  const locked = { code: 'SQLITE_BUSY' }
  vi.spyOn(connection, write).mockRejectedValueOnce(locked)
  await expect(migration.up(connection, () => {})).rejects.toBe(locked)
})

test('Names of an older edition are imported once, even if the application is killed meanwhile', async () => {
  const { db, connection } = open(stages.get('newest'))
  db.exec(`CREATE TABLE Legacy_Device (MemberId, DeviceId, Paired, LastConnected, CustomName, ReportedName);
    INSERT INTO Legacy_Device VALUES (7, 'a', 1, NULL, 'Mine', 'Trainer')`)
  const runner = new MigrationRunner([], importMigrations(services), log)
  await runner.createMigrationsTableIfNotExists(connection)
  db.exec("CREATE TRIGGER killed BEFORE INSERT ON Migration BEGIN SELECT RAISE(ABORT, 'killed'); END")
  await runner.executePendingMigrations(connection)
  db.exec('DROP TRIGGER killed')
  await runner.executePendingMigrations(connection)
  expect(rowsOf(db, { 'DeviceName(name)': [] })).toEqual({ 'DeviceName(name)': [{ name: 'Mine' }] })
})

test('Activities follow their ride, and keep values of the web service when the ride is saved again', () => {
  const { db } = open(stages.get('newest'))
  const save = (ride: Record<string, unknown>) =>
    db
      .prepare(
        `INSERT OR REPLACE INTO WorkoutRecord (${Object.keys(ride).join()}) VALUES (${Object.keys(ride)
          .map(() => '?')
          .join()})`,
      )
      .run(Object.values(ride))
  const activities = () =>
    rowsOf(db, {
      'Activity(id, type, duration, notes, stressValue)': [],
      'CyclingActivity(id, duration, motivation, excludeFromAiFtp)': [],
      'RunningActivity(id, duration, maxPower)': [],
    })

  save({ id: 'ride', activityType: 1, duration: 1000, motivation: 4 })
  save({ id: 'run', activityType: 2, duration: 2000 })
  save({ id: 'swim', activityType: 3 })
  db.exec(
    `UPDATE Activity SET stressValue = 50; UPDATE CyclingActivity SET excludeFromAiFtp = 1; UPDATE RunningActivity SET maxPower = 400`,
  )
  save({ id: 'ride', activityType: 1, duration: 1500, motivation: 5, notes: 'again' })
  db.exec("UPDATE WorkoutRecord SET duration = 2500 WHERE id = 'run'")
  expect(activities()).toEqual({
    'Activity(id, type, duration, notes, stressValue)': [
      { id: 'ride', type: 1, duration: 1500, notes: 'again', stressValue: 50 },
      { id: 'run', type: 2, duration: 2500, stressValue: 50 },
      { id: 'swim', type: 3, duration: 0, stressValue: 50 },
    ],
    'CyclingActivity(id, duration, motivation, excludeFromAiFtp)': [{ id: 'ride', duration: 1500, motivation: 5, excludeFromAiFtp: 1 }],
    'RunningActivity(id, duration, maxPower)': [{ id: 'run', duration: 2500, maxPower: 400 }],
  })

  db.exec('DELETE FROM WorkoutRecord')
  expect(Object.values(activities())).toEqual([[], [], []])
})

test('The view has one row for each level of a workout', () => {
  const { db } = open(stages.get('newest'))
  insert(db, { WorkoutLevel: [{ id: 'w', updated: 'now', endurance: 0, threshold: 5.1, primaryProgressionId: 83, workoutId: 9 }] })
  const row = { workoutId: 9, updated: 'now' }
  expect(rowsOf(db, { WorkoutLevelView: [] }).WorkoutLevelView).toEqual([
    { id: 'w_33', progressionId: 33, value: 0, isPrimary: 0, ...row },
    { id: 'w_83', progressionId: 83, value: 5.1, isPrimary: 1, ...row },
  ])
})
