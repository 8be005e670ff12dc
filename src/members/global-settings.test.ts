/*
 * Checks setting rows and the installation's id against one test database that all tests here
 * share. Nothing is reset between them, so each test works with row ids of its own.
 */
import { expect, test } from 'vitest'
import { MessageBus } from '../core/bus/message-bus'
import { EntityChangeManager } from '../db/changes'
import { createTestDatabase } from '../db/test-database'
import { GlobalSettingKey, GlobalSettingRepository, UniqueInstanceId } from './global-settings'

const connection = await createTestDatabase()
const settings = new GlobalSettingRepository(connection, new EntityChangeManager(new MessageBus(), console.error))

test('A setting without a value is on as long as its row exists', async () => {
  const { DisableBluetooth } = GlobalSettingKey
  // The empty text is stored as "X". The row's existence is what counts, so the first removal
  // gives true and the second false.
  await settings.setKey(42, DisableBluetooth, '')
  expect(await settings.getKey(42, DisableBluetooth)).toMatchObject({ id: 'disable-bluetooth-42', value: 'X' })
  expect(await settings.getKey(43, DisableBluetooth)).toBeNull()
  expect([await settings.removeKey(42, DisableBluetooth), await settings.removeKey(42, DisableBluetooth)]).toEqual([true, false])
})

test('Rows without a time get a default one', async () => {
  await connection.executeSql("INSERT INTO GlobalSetting (id, value) VALUES ('ANALYTICS_CLIENT_ID', 'a')")
  expect((await settings.find('ANALYTICS_CLIENT_ID'))?.updated.toISO()).toBe('2023-06-14T00:00:00.000Z')
})

test('All processes of an installation get the same id, even if they start together', async () => {
  const one = new UniqueInstanceId(settings)
  const other = new UniqueInstanceId(settings)
  expect(one.id).not.toBe(one.id)
  // Both calls start before either has an id. `findOrCreate` uses the same row id for both, so the
  // two random candidates end as one stored value.
  await Promise.all([one.init(), other.init()])
  expect(one.id).toBe(other.id)
  expect(await settings.getKey(-1, GlobalSettingKey.UniqueInstanceId)).toMatchObject({ id: 'unique-instance-id--1', value: one.id })
})
