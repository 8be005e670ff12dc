import { DateTime } from 'luxon'
import { autorun, observable, runInAction } from 'mobx'
import { expect, test, vi } from 'vitest'
import { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { EntityChangeManager } from '../db/changes'
import { Repository } from '../db/repository'
import { workoutRecord } from '../db/tables/rides'
import { createTestDatabase, sampleRow } from '../db/test-database'
import { MemberDbContext } from './context'
import { MemberSettingRepository } from './member-setting-repository'
import { MemberSettingService } from './member-settings'
import { DeviceSettingKey, MemberSettingKey } from './setting-keys'

vi.spyOn(console, 'debug').mockImplementation(() => {})

const connection = await createTestDatabase()
const bus = new MessageBus()
const announced: unknown[] = []
bus.subscribe(MessageType.TrackedAction, ({ value }) => announced.push(value))

/** Creates the classes that read and write a member's settings, as in a process of its own. Each call stands for another process. */
async function open(memberId: number) {
  const credentials = observable({ memberId: memberId as number | null, isInitialized: true })
  const changes = new EntityChangeManager(bus, console.error)
  const repository = new MemberSettingRepository(connection, changes, () => credentials.memberId)
  const syncMemberSetting = vi.fn(async () => true)
  const sync = { syncMemberSetting, syncMember: async () => true, cancel: () => {} }
  const settings = new MemberSettingService(new MemberDbContext(connection, changes, credentials, repository), repository, bus, sync)
  await settings.load()
  announced.length = 0
  return { settings, repository, credentials, syncMemberSetting }
}

const { ShowHeartRateInPlayer, isAiWorkoutCheckEnabled, AiFtpDelay } = MemberSettingKey
const { AudioInputId, CrashedRideId, WorkoutPlayerUI_Group } = DeviceSettingKey

test("A setting has its default until it's set, and observers follow it in every process", async () => {
  const here = await open(1)
  const there = await open(1)
  const shown: unknown[] = []
  autorun(() => shown.push(there.settings.value(ShowHeartRateInPlayer)))
  await here.settings.addOrUpdate(ShowHeartRateInPlayer, false)
  await expect.poll(() => shown).toEqual([true, false])
  await here.settings.addOrUpdate(ShowHeartRateInPlayer, false)
  await here.settings.addOrUpdate(AudioInputId, 'usb')
  await here.settings.addOrUpdate(ShowHeartRateInPlayer, null, { highPriority: true })
  await expect.poll(() => shown).toEqual([true, false, true])
  expect(announced).toEqual([
    { action: 'MemberSettingChanged', value: { id: ShowHeartRateInPlayer, value: false } },
    { action: 'MemberSettingChanged', value: { id: AudioInputId, value: 'usb' } },
    { action: 'MemberSettingChanged', value: { id: ShowHeartRateInPlayer, value: null } },
  ])
  expect(here.syncMemberSetting.mock.calls).toEqual([
    [ShowHeartRateInPlayer, false],
    [ShowHeartRateInPlayer, true],
  ])
  expect(here.settings.value('Motivation-1')).toBeNull()
})

test('Of several quick changes the last one wins, and each gets a later time than the one before, also after a sync', async () => {
  const { settings, repository } = await open(8)
  const timestamp = DateTime.utc(2024, 5, 1)
  await settings.addOrUpdate(ShowHeartRateInPlayer, false, { timestamp })
  await Promise.all([true, false].map((value) => settings.addOrUpdate(ShowHeartRateInPlayer, value, { timestamp })))
  expect(settings.value(ShowHeartRateInPlayer)).toBe(false)
  expect(await repository.find(ShowHeartRateInPlayer)).toMatchObject({ value: false, updated: timestamp.plus({ seconds: 2 }) })
  await repository.update({ id: ShowHeartRateInPlayer, memberId: 8, updated: timestamp, isSynchronized: true })
  await settings.addOrUpdate(ShowHeartRateInPlayer, true, { timestamp })
  expect((await repository.find(ShowHeartRateInPlayer))?.updated).toEqual(timestamp.plus({ seconds: 3 }))
})

test('Values of every type can be read after a restart', async () => {
  const { settings } = await open(2)
  const time = DateTime.utc(2024, 5, 1, 6, 30, 15, 250)
  await settings.addOrUpdate(AiFtpDelay, time, { timestamp: time })
  await settings.addOrUpdate(WorkoutPlayerUI_Group, { showIntervalStats: true })
  const { settings: next } = await open(2)
  expect(next.value(AiFtpDelay)).toEqual(time)
  expect(next.updated(AiFtpDelay)).toEqual(time.startOf('second'))
  expect(next.value(WorkoutPlayerUI_Group)).toEqual({ showIntervalStats: true })
  expect(next.updated(AudioInputId)).toBeNull()
})

test('The next member sees no settings of the previous one', async () => {
  const { settings, credentials } = await open(3)
  await settings.addOrUpdate(AudioInputId, 'usb')
  const late = settings.addOrUpdate(ShowHeartRateInPlayer, false)
  runInAction(() => (credentials.memberId = 4))
  await late
  await settings.load()
  expect([settings.value(AudioInputId), settings.value(ShowHeartRateInPlayer)]).toEqual(['default', true])
  expect((await open(3)).settings.value(AudioInputId)).toBe('usb')
})

test("A value that isn't valid JSON counts as unset, and the other settings can still be read", async () => {
  const { settings } = await open(5)
  await settings.addOrUpdate(AudioInputId, 'usb')
  await settings.addOrUpdate(ShowHeartRateInPlayer, false)
  await connection.executeSql(`UPDATE MemberSetting SET value = '{' WHERE memberId = 5 AND id = '${ShowHeartRateInPlayer}'`)
  const { settings: next } = await open(5)
  expect([next.value(AudioInputId), next.value(ShowHeartRateInPlayer)]).toEqual(['usb', true])
})

test('When several processes write a first value, only one succeeds, and its writer can still cancel', async () => {
  const here = await open(6)
  const there = await open(6)
  const write = (to = here, canCommit = () => true, onCommitted = () => {}) =>
    to.settings.addOrUpdateIfUnset(isAiWorkoutCheckEnabled, false, {}, { canCommit, onCommitted })
  const stored = async () => (await here.repository.find(isAiWorkoutCheckEnabled))?.value
  /** Returns a function that is true for the first `count` calls. */
  const times = (count: number) => () => count-- > 0

  for (const count of [0, 1, 2])
    expect({ count, write: await write(here, times(count)), stored: await stored() }).toEqual({ count, write: false, stored: undefined })
  const failing = () => {
    throw new Error('no room')
  }
  await expect(write(here, () => true, failing)).rejects.toThrow('no room')
  expect(await stored()).toBeUndefined()
  expect(announced).toEqual([])

  await here.settings.addOrUpdate(isAiWorkoutCheckEnabled, null)
  expect((await Promise.all([write(here), write(there)])).sort()).toEqual([false, true])
  expect({ write: await write(), addOrUpdateIfUnset: await there.settings.addOrUpdateIfUnset(isAiWorkoutCheckEnabled, true) }).toEqual({
    write: false,
    addOrUpdateIfUnset: false,
  })
  expect(await stored()).toBe(false)
  expect(announced).toHaveLength(1)
})

test('The offer to finish a ride disappears when that ride is finished, not when another one is', async () => {
  const { settings, repository } = await open(7)
  const presented: unknown[] = []
  bus.subscribe(MessageType.CrashedRidePresented, (message) => presented.push(message))
  await settings.addOrUpdate(CrashedRideId, 'a')
  settings.markCrashedRidePresented('b')
  settings.markCrashedRidePresented('a')
  const updated = settings.updated(CrashedRideId)!
  expect(presented).toEqual([{ type: MessageType.CrashedRidePresented, memberId: 7, rideId: 'a', updated }])

  await settings.clearCrashedRide('b')
  expect(settings.value(CrashedRideId)).toBe('a')
  await settings.clearCrashedRide('a')
  expect(settings.value(CrashedRideId)).toBeNull()
  expect(announced.at(-1)).toEqual({ action: 'MemberSettingChanged', value: { id: CrashedRideId, value: null } })

  // At sign-out, the main process removes the offer to finish an interrupted ride only if the web service has the ride.
  const rides = new Repository(connection, workoutRecord, new EntityChangeManager(bus, console.error))
  const ride = { ...sampleRow(connection, workoutRecord), id: 'a', isStable: true } as never
  await settings.addOrUpdate(CrashedRideId, 'a', { timestamp: updated })
  for (const [isSynchronized, offered, isWithdrawn] of [
    [false, updated, false],
    [true, updated.plus({ seconds: 1 }), false],
    [true, updated, true],
  ] as const) {
    await rides.save({ ...(ride as object), isSynchronized } as never)
    expect((await repository.retireUploadedCrashedRide('a', 7, offered)) !== null).toBe(isWithdrawn)
  }
})
