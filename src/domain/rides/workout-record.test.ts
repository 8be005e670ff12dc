import { DateTime, Duration } from 'luxon'
import { autorun, observable, runInAction } from 'mobx'
import { expect, test, vi } from 'vitest'
import { MessageBus } from '../../core/bus/message-bus'
import { MessageType } from '../../core/bus/message-type'
import { EntityChangeManager } from '../../db/changes'
import type { WorkoutRecord as WorkoutRecordRow } from '../../db/tables/rides'
import { createTestDatabase } from '../../db/test-database'
import { ActivityType, StressEstimateType } from '../../enums/activity'
import { Locale } from '../../enums/member'
import { WorkoutRecommendation } from '../../enums/progression'
import { MemberSettingRepository } from '../../members/member-setting-repository'
import { DeviceSettingKey } from '../../members/setting-keys'
import { AppDbContext } from '../../planning/context'
import { FtpTestWorkouts } from '../ftp'
import { workoutRow } from '../workouts/test-workouts'
import { PartialWorkout } from '../workouts/workout'
import { type RideRelations, WorkoutRecord } from './workout-record'
import { WorkoutRecordRepository } from './workout-record-repository'
import { WorkoutRecordService } from './workout-record-service'
import { WorkoutRecordStore } from './workout-record-store'

vi.spyOn(console, 'debug').mockImplementation(() => {})

const at = (hour: number, day = 5) => DateTime.utc(2024, 3, day, hour)
const rideRow = (id: string, others: Partial<WorkoutRecordRow> = {}): WorkoutRecordRow => ({
  id,
  activityType: ActivityType.Cycling,
  appVersion: '1.0',
  averagePower: 180,
  clientSupportLevel: 0,
  dateTime: at(18),
  distance: 30,
  duration: Duration.fromObject({ minutes: 65 }),
  excludeFromPRs: false,
  ftp: 250,
  groupWorkoutSessionId: null,
  hasPathCoordinates: false,
  hasPowerData: true,
  isDeleted: false,
  isOutside: false,
  isManualMatch: false,
  isSynchronized: true,
  isStable: true,
  kj: 650,
  memberId: 7,
  motivation: null,
  normalizedPower: 200,
  notes: null,
  originalFtp: 250,
  os: 'Linux',
  activeDuration: Duration.fromObject({ minutes: 60 }),
  outsideElevationGain: null,
  outsideSpeedAvg: null,
  outsideSpeedMax: null,
  outsideWorkoutName: null,
  outsideSource: null,
  powerSource: null,
  stressEstimateType: StressEstimateType.Tss,
  stressEstimateValue: null,
  tss: 64,
  updated: at(20),
  useInTssScore: true,
  excludeFromAiFtp: false,
  excludeFromProgressionHistory: false,
  workoutId: 1,
  imagesLastGenerated: null,
  recommendedFtp: null,
  postRideFtp: null,
  plannedActivityIdToAssociate: null,
  recommendationReason: null,
  ...others,
})

const relations = (others: Partial<RideRelations> = {}): RideRelations => ({
  workout: (id) => new PartialWorkout(workoutRow(id, { name: 'Baxter', progressionLevel: 6 })),
  plannedActivity: () => ({ workoutId: 2 }) as any,
  loadPlannedActivities: async () => {},
  progressionChange: async () => ({ fromProgressionLevel: 5 }),
  timeZone: 'Asia/Tokyo',
  language: Locale.German,
  ...others,
})

test('a ride tells its figures and those that its workout had asked for', () => {
  const { name, intensityFactor, intensity, potentialKj, potentialTss, isFTPTest, renderDate } = new WorkoutRecord(
    rideRow('a'),
    relations(),
  )
  expect([name, intensityFactor, intensity?.toFixed(2), potentialKj, potentialTss, isFTPTest]).toEqual([
    'Baxter',
    0.8,
    '81.27',
    175,
    56,
    false,
  ])
  expect([renderDate.toISODate(), renderDate.locale]).toEqual(['2024-03-06', 'de'])
})

test.each<[string, Partial<WorkoutRecordRow>, Partial<WorkoutRecord>]>([
  ['without FTP', { ftp: 0 }, { intensityFactor: 0, intensity: null }],
  ['without power', { normalizedPower: null }, { intensityFactor: 0, intensity: null }],
  ['without workout', { workoutId: null }, { name: '', potentialTss: null, isRampTest: false, isFTPTest: false, isIntroRide: false }],
  ['of a ramp test', { workoutId: FtpTestWorkouts.RampTest }, { isRampTest: true, isFTPTest: true }],
  ['outside', { isOutside: true, outsideWorkoutName: '' }, { name: '', isExternal: true, isOutsideGfWorkout: true }],
  ['with nothing but pauses', { activeDuration: Duration.fromMillis(0) }, { displayDuration: Duration.fromMillis(0) }],
])('a ride %s has figures, too', (_, row, expected) => {
  expect(new WorkoutRecord(rideRow('a', row), relations())).toMatchObject(expected)
})

test('how hard a ride was comes when its level change is read', async () => {
  const progressionChange = vi.fn(relations().progressionChange)
  const ride = new WorkoutRecord(rideRow('a'), relations({ progressionChange }))
  const seen: unknown[] = []
  const stop = autorun(() => seen.push(ride.difficultyRating))
  await vi.waitFor(() => expect(seen).toEqual([null, WorkoutRecommendation.Productive]))
  stop()
  expect(progressionChange).toHaveBeenCalledTimes(1)
  expect(new WorkoutRecord(rideRow('a')).difficultyRating).toBeNull()
})

async function open() {
  const connection = await createTestDatabase()
  const bus = new MessageBus()
  const changes = new EntityChangeManager(bus, console.error)
  const settings = new MemberSettingRepository(connection, changes)
  const lines: string[] = []
  const log = { logWithIndexing: (line: string) => lines.push(`! ${line}`), logWithoutIndexing: (line: string) => lines.push(line) } as any
  const rides = new WorkoutRecordRepository(connection, changes, settings, log)
  const credentials = observable({ memberId: 7 as number | null, isInitialized: true })
  const members = { current: { id: 7, locale: null } }
  const db = new AppDbContext(connection, members, changes, {} as any, { selectedLanguage: Locale.English }, rides)
  const resyncRide = vi.fn(async () => true)
  return {
    bus,
    settings,
    lines,
    rides,
    credentials,
    resyncRide,
    service: new WorkoutRecordService(rides, bus, credentials, changes, relations(), { resyncRide }),
    store: new WorkoutRecordStore(db, members, bus, rides, relations(), log),
  }
}

test('a completed ride and the offer to resume it are never there together', async () => {
  const { bus, rides, settings } = await open()
  const marker = { id: DeviceSettingKey.CrashedRideId, memberId: 7, value: 'a', updated: at(18), isSynchronized: false }
  const offered = async () => (await settings.find(marker.id, 7))?.value
  await settings.save(marker)
  await rides.save(rideRow('a', { isStable: false }))
  expect((await rides.unstableRidesForAllMembers()).map((ride) => ride.id)).toEqual(['a'])
  await expect(rides.saveCompletedPlayerRide(rideRow('a', { isStable: false }))).rejects.toThrow('A completed player ride must be stable')

  await expect(rides.saveCompletedPlayerRide(rideRow('a', { duration: null as any }))).rejects.toThrow('WorkoutRecord.duration')
  expect([await offered(), (await rides.find('a'))?.isStable]).toEqual(['a', false])

  const told: string[] = []
  bus.subscribe(MessageType.EntitiesSaved, ({ name }) => void told.push(name))
  await rides.saveCompletedPlayerRide(rideRow('a'))
  expect([await offered(), (await rides.find('a'))?.isStable, told]).toEqual([null, true, ['MemberSetting', 'WorkoutRecord']])
  await settings.save(marker)
  await rides.saveCompletedPlayerRide(rideRow('b'))
  expect(await offered()).toBe('a')
})

test('marks change a ride and nothing else of it', async () => {
  const { rides, lines, store } = await open()
  await rides.save(rideRow('a'))
  const held = await store.fetchById('a')
  const flags = ({ isStable, isSynchronized, isDeleted, ftp }: WorkoutRecordRow) => [isStable, isSynchronized, isDeleted, ftp]
  const steps: [() => Promise<void>, unknown[]][] = [
    [() => store.markInUse('a'), [false, false, false, 250]],
    [() => store.markNotInUse('a'), [true, false, false, 250]],
    [() => store.updateFtp('a', 0), [true, false, false, 0]],
    [() => store.markForDeletion('a'), [true, false, true, 0]],
    [() => store.markInUse('unknown'), [true, false, true, 0]],
  ]
  for (const [step, expected] of steps) {
    await step()
    expect([flags(held!), flags((await store.findRow('a'))!)]).toEqual([expected, expected])
  }
  await rides.connection.transaction((transaction) => rides.on(transaction).markInUse('a'))
  expect((await rides.find('a'))?.isStable).toBe(false)
  expect(lines).toContain('! updateFtp FTP appears invalid. {"rideGuid":"a","newFtp":0}')
  await expect(store.updateFtp('unknown', 200)).rejects.toThrow('Failed to update WorkoutRecord FTP. {"rideGuid":"unknown","newFtp":200}')
})

test("the latest ride is the member's own, whoever else rides on this computer", async () => {
  const { rides, service, credentials } = await open()
  expect(await service.getLatestWorkoutRecord()).toBeNull()
  await rides.saveBatch([rideRow('early', { dateTime: at(6) }), rideRow('late'), rideRow('other', { memberId: 8, dateTime: at(23) })])
  await vi.waitFor(() => expect(service.entityList).toHaveLength(2))
  expect((await service.get('other'))?.id).toBe('other')
  expect((await service.getLatestWorkoutRecord())?.id).toBe('late')
  runInAction(() => (credentials.memberId = 8))
  expect((await service.getLatestWorkoutRecord())?.id).toBe('other')
})

test('a changed ride is sent once it is saved, and a failure is told', async () => {
  const { rides, service, resyncRide } = await open()
  await rides.save(rideRow('a'))
  const saved: unknown[] = []
  resyncRide.mockImplementation(async () => !!saved.push((await rides.find('a'))?.notes))
  await service.updateWorkoutRecordProps('a', { notes: 'Legs of lead' }, true)
  expect([saved, service.entities.get('a')?.notes]).toEqual([['Legs of lead'], 'Legs of lead'])
  vi.spyOn(rides, 'update').mockRejectedValueOnce(new Error('disk full'))
  await expect(service.updateWorkoutRecordProps('a', { notes: 'Lost' }, true)).rejects.toThrow('disk full')
  expect([saved.length, service.entities.get('a')?.notes]).toEqual([1, 'Legs of lead'])
  await service.updateWorkoutRecordProps('unknown', { notes: '' }, true)
})

test('what the store writes while it loads is what it has then', async () => {
  const { rides, store } = await open()
  await rides.save(rideRow('a'))
  const read = rides.connection.repositoryReadStatement.bind(rides.connection)
  vi.spyOn(rides.connection, 'repositoryReadStatement').mockImplementationOnce(async (...query) => {
    const rows = await read(...query)
    await store.updateFtp('a', 260)
    return rows
  })
  await store.load()
  await vi.waitFor(() => expect(store.get('a')?.ftp).toBe(260))
})

test('the store takes what the database has, but no older figures from elsewhere', async () => {
  const { rides, store, lines } = await open()
  await store.save(new WorkoutRecord(rideRow('a', { updated: at(20).plus(500) })))
  const held = store.get('a')!
  await rides.save(rideRow('a', { updated: at(19), notes: 'Restored' }))
  await vi.waitFor(() => expect(held.notes).toBe('Restored'))

  held.assign({ updated: at(20).plus(500) })
  store.applyProps(held, { updated: at(20), notes: 'Same second' })
  expect(held.notes).toBe('Same second')
  store.applyProps(held, { updated: at(19), notes: 'Older' })
  expect(held.notes).toBe('Same second')
  expect(lines).toContain('WorkoutRecordStore - in memory copy is newer than source a 2024-03-05T20:00:00.000Z 2024-03-05T19:00:00.000Z')
  await store.saveCompletedPlayerRide(new WorkoutRecord(rideRow('b')))
  await store.save(new WorkoutRecord(rideRow('c', { memberId: 8 })))
  expect(store.entityList.map((ride) => ride.id)).toEqual(['a', 'b'])
})
