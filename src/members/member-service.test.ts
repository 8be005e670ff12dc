import { DateTime, Settings } from 'luxon'
import { autorun, observable, runInAction } from 'mobx'
import { expect, onTestFinished, test, vi } from 'vitest'
import { correctClock } from '../api/http/clock'
import { MessageBus } from '../core/bus/message-bus'
import { TestClock } from '../core/clock'
import { EntityChangeManager } from '../db/changes'
import { MemberRepository } from '../db/repositories'
import type { MemberRow } from '../db/tables/member'
import { member } from '../db/tables/member'
import { createTestDatabase, sampleRow } from '../db/test-database'
import { Locale, MemberRole } from '../enums/member'
import { MemberDbContext } from './context'
import { GlobalSettingKey, GlobalSettingRepository } from './global-settings'
import { MemberService } from './member-service'
import { MemberSettingRepository } from './member-setting-repository'
import { MemberSyncService } from './member-sync'

const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})

const connection = await createTestDatabase()
const bus = new MessageBus()
const earlier = DateTime.utc(2024, 5, 1)

/** Creates the classes that provide the signed-in member, as in a process of its own. Each call stands for another process. */
function open(memberId: number | null = 7) {
  const credentials = observable({ memberId })
  const changes = new EntityChangeManager(bus, console.error)
  const members = new MemberRepository(connection, changes)
  const settings = new GlobalSettingRepository(connection, changes)
  const clock = new TestClock(Date.UTC(2024, 4, 1, 23, 59, 30))
  const sync = { syncMember: vi.fn(async () => true), syncMemberSetting: async () => true, cancel: () => {} }
  const api = { http: { authToken: 'token' as string | null }, getDate: vi.fn(async () => '') }
  const systemInfo = { timezone: 'Asia/Tokyo' }
  const log = { log: vi.fn() }
  const memberSync = new MemberSyncService(api as never, members, settings, log as never)
  vi.spyOn(memberSync, 'sync').mockRejectedValue(new Error('offline'))
  const service = new MemberService(
    new MemberDbContext(connection, changes, credentials, new MemberSettingRepository(connection, changes)),
    credentials,
    sync,
    memberSync,
    api as never,
    settings,
    systemInfo,
    () => ({}) as never,
    clock,
    log as never,
  )
  return { service, credentials, members, settings, clock, sync, memberSync, api, log }
}

const row = (id: number, changes: Partial<MemberRow> = {}) =>
  ({ ...sampleRow(connection, member), id, roles: [], updated: earlier, tzdbIdentifier: 'Europe/Paris', ...changes }) as MemberRow

const { members } = open(null)
await members.saveBatch([row(7), row(8, { roles: ['Admin'] })])

test('The current member is the one who is signed in', async () => {
  const { service, credentials } = open()
  await expect.poll(() => service.current?.id).toBe(7)
  expect(service.roles.isAdmin).toBe(false)
  runInAction(() => (credentials.memberId = 8))
  expect(service.current).toBeNull()
  expect(() => service.loggedInMember).toThrow('the current user is null')
  await expect.poll(() => service.current?.id).toBe(8)
  expect(service.roles.has(MemberRole.Admin)).toBe(true)

  // The member's database row changes while the member is signed out.
  runInAction(() => (credentials.memberId = null))
  await members.update({ id: 8, firstName: 'Ada' })
  runInAction(() => (credentials.memberId = 8))
  await expect.poll(() => service.current?.firstName).toBe('Ada')

  // At a first sign-in, the profile arrives after the member's id.
  runInAction(() => (credentials.memberId = 9))
  await members.save(row(9))
  await expect.poll(() => service.current?.id).toBe(9)
})

test('Two processes can change the same profile', async () => {
  const here = open()
  const there = open()
  await expect.poll(() => here.service.current && there.service.current).toBeTruthy()
  await Promise.all([
    here.service.update({ weightKg: 70 }),
    there.service.updateAndSyncInBackground({ firstName: 'Jo' }, { timestamp: earlier.plus({ days: 1 }) }),
    there.service.deprecatedUpdateNonSyncedMemberSetting('showRpeDescription', true),
  ])
  const changed = { weightKg: 70, firstName: 'Jo', memberSettings: { showRpeDescription: true } }
  expect(await members.find(7)).toMatchObject(changed)
  for (const { service, sync } of [here, there]) {
    await expect.poll(() => service.current?.row).toMatchObject(changed)
    expect(sync.syncMember).toHaveBeenCalledTimes(1)
  }
})

test("Changes to fields that stay on this computer don't change the time of the profile, which decides between two computers", async () => {
  const { service } = open()
  await expect.poll(() => service.current).toBeTruthy()
  await members.update({ id: 7, updated: earlier })
  await service.update({ intervalBeepVolume: 0.3 })
  await service.deprecatedUpdateNonSyncedMemberSetting('hideGroupWorkoutGuide', true)
  expect(await members.find(7)).toMatchObject({
    intervalBeepVolume: 0.3,
    memberSettings: { hideGroupWorkoutGuide: true },
    updated: earlier,
  })
  await service.update({ isMetric: true })
  expect((await members.find(7))!.updated > earlier).toBe(true)
})

test("Changes that come from the web service don't change the times of the profile", async () => {
  const { service, memberSync, log } = open()
  await expect.poll(() => service.current).toBeTruthy()
  await members.update({ id: 7, updated: earlier, ftpUpdated: earlier })
  await service.updateFtp(250, 3, false, false)
  await service.updateFromWebService({ locale: Locale.German })
  expect(await members.find(7)).toMatchObject({ ftp: 250, ftpSource: 3, locale: 'de', updated: earlier, ftpUpdated: earlier })
  await service.updateFtp(260, 4, true)
  const { ftp, updated, ftpUpdated } = (await members.find(7))!
  expect([ftp, updated > earlier, ftpUpdated]).toEqual([260, true, updated])
  expect(memberSync.sync).toHaveBeenCalledTimes(1)
  expect(log.log).toHaveBeenCalledWith('Could not send the new Ftp', new Error('offline'))

  await connection.executeSql('DELETE FROM Member WHERE id = 7')
  await expect(service.updateFtp(270, 4)).rejects.toThrow('Failed to update Member FTP. ID: 7')
  await members.save(row(7))
})

test("Today's date is correct at once, also after the computer has slept and when its clock was wrong", async () => {
  const { service, clock, api } = open()
  expect(service.utcToday.toISO()).toBe('2024-05-01T23:59:30.000Z')
  await expect.poll(() => service.today?.toISO()).toBe('2024-05-02T01:59:30.000+02:00')
  const { defaultLocale } = Settings
  onTestFinished(() => void (Settings.defaultLocale = defaultLocale))
  Settings.defaultLocale = 'de'
  expect(service.today?.monthLong).toBe('Mai')
  clock.pass(60_000)
  expect(service.utcToday.toISO()).toBe('2024-05-02T00:00:30.000Z')
  const asleepUntil = clock.now() + 8 * 3_600_000
  clock.now = () => asleepUntil
  clock.pass(60_000)
  expect(service.utcToday.toISO()).toBe('2024-05-02T08:00:30.000Z')

  // The web service's clock is two days ahead.
  const answer = (days: number) => correctClock(new Date(days * 86_400_000).toUTCString(), 0, 0)
  answer(2)
  expect(service.utcToday.toISO()).toBe('2024-05-04T08:00:30.000Z')
  answer(0)

  warn.mockClear()
  api.getDate.mockRejectedValueOnce(new Error('offline'))
  await service.setMemberToday()
  api.http.authToken = null
  await service.setMemberToday()
  expect(warn.mock.calls.map(([line]) => line)).toEqual([
    'Could not fetch server time, using client UTC time:',
    'No auth token available yet, using client UTC time for member date',
  ])
  expect(clock.waiting).toBe(1)
})

test.each([
  ['Europe/Paris', 'Europe/Paris'],
  ['Europe/Atlantis', 'Asia/Tokyo'],
  ['', 'Asia/Tokyo'],
])('A member with the time zone %s gets the time of %s', async (tzdbIdentifier, zone) => {
  await members.save(row(8, { tzdbIdentifier }))
  const { service } = open(8)
  await expect.poll(() => service.today?.zoneName).toBe(zone)
})

test("Today's date is that of the member's time zone, and changes only with a new day or another zone", async () => {
  await members.save(row(8, { tzdbIdentifier: 'America/Los_Angeles' }))
  const { service, clock } = open(8)
  const dates: unknown[] = []
  onTestFinished(autorun(() => dates.push(service.todaysDate?.toISO())))
  await expect.poll(() => dates).toEqual([undefined, '2024-05-01T00:00:00.000Z'])
  clock.pass(7 * 3_600_000)
  expect(dates).toHaveLength(2)
  clock.pass(60_000)
  expect(dates.slice(2)).toEqual(['2024-05-02T00:00:00.000Z'])
  await service.update({ tzdbIdentifier: 'Pacific/Honolulu' })
  expect(dates.slice(3)).toEqual(['2024-05-01T00:00:00.000Z'])
})

test("A change gets a later time than the value it replaces, even if the computer's clock is behind", async () => {
  const { service } = open()
  await expect.poll(() => service.current).toBeTruthy()
  const last = DateTime.utc().plus({ days: 2 }).startOf('second')
  const now = DateTime.utc()
  await members.update({ id: 7, updated: last, ftpUpdated: last, weightUpdated: last })
  await service.update({ weightKg: 66, weightUpdated: now }, { timestamp: now, sync: false })
  await service.updateFtp(277, 4)
  const seconds = (count: number) => last.plus({ seconds: count })
  expect(await members.find(7)).toMatchObject({ ftpUpdated: seconds(2), weightUpdated: seconds(1), updated: seconds(2) })
})

test('Pictures of rides have the version that is set for the member', async () => {
  const { service, settings } = open()
  expect(await service.getImageVersion('map')).toBe('1.0')
  await expect.poll(() => service.current).toBeTruthy()
  await settings.setKey(7, GlobalSettingKey.ActivityMapVersion, '2.1')
  expect([await service.getImageVersion('map'), await service.getImageVersion('chart')]).toEqual(['2.1', '1.0'])
})
