import { DateTime, Duration } from 'luxon'
import { autorun, runInAction } from 'mobx'
import { expect, test, vi } from 'vitest'
import { MessageType } from '../../core/bus/message-type'
import type { WorkoutRecordRow } from '../../db/tables/rides'
import { ActivityType, StressEstimateType } from '../../enums/activity'
import { Locale } from '../../enums/member'
import { ProgressionId, WorkoutRecommendation } from '../../enums/progression'
import { MemberSettingRepository } from '../../members/member-setting-repository'
import { DeviceSettingKey } from '../../members/setting-keys'
import { AppDbContext } from '../../planning/context'
import { FtpTestWorkouts } from '../ftp'
import { openTestContext } from '../test-context'
import { workoutRow } from '../workouts/test-workouts'
import { WorkoutRecord } from './workout-record'
import { WorkoutRecordRepository } from './workout-record-repository'
import { WorkoutRecordService } from './workout-record-service'
import { WorkoutRecordStore } from './workout-record-store'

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

async function open() {
  const { connection, changes, bus, db: others, members, signIn } = await openTestContext()
  const settings = new MemberSettingRepository(connection, changes)
  const lines: string[] = []
  const log = { logWithIndexing: (line: string) => lines.push(`! ${line}`), logWithoutIndexing: (line: string) => lines.push(line) } as any
  const rides = new WorkoutRecordRepository(connection, changes, settings, log)
  runInAction(() => (members.timezoneId = 'Asia/Tokyo'))
  const db = new AppDbContext(connection, members, changes, {} as any, { selectedLanguage: Locale.German }, rides)
  db.setIsManagedByScopedContainer()
  const service = new WorkoutRecordService(db)
  return { bus, settings, lines, rides, signIn, db, others, service, store: new WorkoutRecordStore(db, rides) }
}

/** Stores a ride that completed a planned workout, and returns it. */
async function openRide(row: Partial<WorkoutRecordRow> = {}) {
  const opened = await open()
  const { db } = opened
  await db.workouts.save(workoutRow(1, { name: 'Baxter', progressionLevel: 6 }))
  await db.plannedActivities.upsert({ id: 'plan', memberId: 7, workoutId: 2, workoutRecordId: 'a' })
  await db.workoutRecords.save(rideRow('a', row))
  const ride = (await db.workoutRecords.include('workout', 'matchedActivity').firstOrDefaultAsync())!
  return { ...opened, ride }
}

test('a ride has its own figures and those that its workout asked for', async () => {
  const { name, intensityFactor, intensity, potentialKj, potentialTss, isFTPTest, renderDate } = (await openRide()).ride
  expect({ name, intensityFactor, intensity: intensity?.toFixed(2), potentialKj, potentialTss, isFTPTest }).toEqual({
    name: 'Baxter',
    intensityFactor: 0.8,
    intensity: '81.27',
    potentialKj: 175,
    potentialTss: 56,
    isFTPTest: false,
  })
  expect({ renderDate: renderDate.toISODate(), locale: renderDate.locale }).toEqual({ renderDate: '2024-03-06', locale: 'de' })
})

test.each<[string, Partial<WorkoutRecordRow>, Partial<WorkoutRecord>]>([
  ['without FTP', { ftp: 0 }, { intensityFactor: 0, intensity: null }],
  ['without power', { normalizedPower: null }, { intensityFactor: 0, intensity: null }],
  ['without workout', { workoutId: null }, { name: '', potentialTss: null, isRampTest: false, isFTPTest: false, isIntroRide: false }],
  ['of a ramp test', { workoutId: FtpTestWorkouts.RampTest }, { isRampTest: true, isFTPTest: true }],
  ['outside', { isOutside: true, outsideWorkoutName: '' }, { name: '', isExternal: true, isOutsideGfWorkout: true }],
  ['with nothing but pauses', { activeDuration: Duration.fromMillis(0) }, { displayDuration: Duration.fromMillis(0) }],
])('a ride %s has figures as well', async (_, row, expected) => {
  expect((await openRide(row)).ride).toMatchObject(expected)
})

test('the difficulty of a ride is known once the web service has computed it', async () => {
  const { db, ride } = await openRide()
  const seen: unknown[] = []
  const stop = autorun(() => seen.push(ride.difficultyRating))
  const entry = (id: number, workoutRecordId: string | null, progressionLevel: number) => {
    const date = at(18 + id)
    return { id, workoutRecordId, progressionLevel, progressionId: ProgressionId.Tempo, memberId: 7, keepScore: true, date, updated: date }
  }
  await db.cyclingProgressionLevelsHistories.save(entry(1, null, 5))
  expect(ride.difficultyRating).toBeNull()
  await db.cyclingProgressionLevelsHistories.save(entry(2, 'a', 5.5))
  await vi.waitFor(() => expect(seen).toEqual([null, WorkoutRecommendation.Productive]))
  stop()
  expect(new WorkoutRecord(rideRow('a')).difficultyRating).toBeNull()
})

test('there is either a completed ride or an offer to resume it, never both', async () => {
  const { bus, rides, settings } = await open()
  const marker = { id: DeviceSettingKey.CrashedRideId, memberId: 7, value: 'a', updated: at(18), isSynchronized: false }
  const offered = async () => (await settings.find(marker.id, 7))?.value
  await settings.save(marker)
  await rides.save(rideRow('a', { isStable: false }))
  expect((await rides.unstableRidesForAllMembers()).map((ride) => ride.id)).toEqual(['a'])
  await expect(rides.saveCompletedPlayerRide(rideRow('a', { isStable: false }))).rejects.toThrow('A completed player ride must be stable')

  await expect(rides.saveCompletedPlayerRide(rideRow('a', { duration: null as any }))).rejects.toThrow('WorkoutRecord.duration')
  expect({ offered: await offered(), isStable: (await rides.find('a'))?.isStable }).toEqual({ offered: 'a', isStable: false })

  const told: string[] = []
  bus.subscribe(MessageType.EntitiesSaved, ({ name }) => void told.push(name))
  await rides.saveCompletedPlayerRide(rideRow('a'))
  expect({ offered: await offered(), isStable: (await rides.find('a'))?.isStable, told }).toEqual({
    offered: null,
    isStable: true,
    told: ['MemberSetting', 'WorkoutRecord'],
  })
  await settings.save(marker)
  await rides.saveCompletedPlayerRide(rideRow('b'))
  expect(await offered()).toBe('a')
})

test('a mark changes no other columns of the ride', async () => {
  const { rides, lines, store } = await open()
  await rides.save(rideRow('a', { isSynchronized: true }))
  const held = await store.fetchById('a')
  const flags = ({ isStable, isSynchronized, isDeleted, ftp, updated }: WorkoutRecordRow) => [
    isStable,
    isSynchronized,
    isDeleted,
    ftp,
    +updated > +rideRow('a').updated,
  ]
  const steps: [() => Promise<void>, unknown[]][] = [
    [() => store.markInUse('a'), [false, true, false, 250, false]],
    [() => store.markNotInUse('a'), [true, true, false, 250, false]],
    [() => store.updateFtp('a', 0), [true, true, false, 0, true]],
    [() => store.markForDeletion('a'), [true, false, true, 0, true]],
    [() => store.markInUse('unknown'), [true, false, true, 0, true]],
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

test("the latest ride is the signed-in member's, even if others ride on this computer", async () => {
  const { rides, service, signIn } = await open()
  expect(await service.getLatestWorkoutRecord()).toBeNull()
  await rides.saveBatch([rideRow('early', { dateTime: at(6) }), rideRow('late'), rideRow('other', { memberId: 8, dateTime: at(23) })])
  await vi.waitFor(() => expect(service.entityList).toHaveLength(2))
  expect({ serviceId: (await service.get('late'))?.id, service: await service.get('other') }).toEqual({ serviceId: 'late', service: null })
  expect((await service.getLatestWorkoutRecord())?.id).toBe('late')
  signIn(8)
  expect((await service.getLatestWorkoutRecord())?.id).toBe('other')
})

test("a new ride represents its row once it's saved, and a finished one is written completely", async () => {
  const { db, others, store, rides } = await open()
  const ride = db.workoutRecords.newObject(rideRow('a', { isStable: false, updated: at(20).plus(500) }))
  await store.save(ride)
  expect([store.get('a') === ride, ride.updated.toMillis()]).toEqual([true, at(20).toMillis()])
  await others.workoutRecords.update({ id: 'a', notes: 'Restored' })
  await vi.waitFor(() => expect(ride.notes).toBe('Restored'))

  ride.assign({ isStable: true, kj: 700 })
  await rides.deleteById('a')
  await store.saveCompletedPlayerRide(ride)
  expect(await rides.find('a')).toMatchObject({ kj: 700, notes: 'Restored', isStable: true })
  await store.save(new WorkoutRecord(rideRow('b', { memberId: 8 })))
  expect(store.entityList).toEqual([store.get('a')])
})
