import Database from 'better-sqlite3'
import { DateTime } from 'luxon'
import { beforeEach, expect, test, vi } from 'vitest'
import { MessageBus } from '../core/bus/message-bus'
import { mainLease, TransactionLockQueue } from '../main/lease/transaction-lock-queue'
import { EntityChangeManager } from './changes'
import { DesktopDbConnection } from './connection'
import type { MemberId } from './query-builder'
import { Repository } from './repository'
import { boolean, moment, number, type Row, table, text, withMemberKey } from './shapes'
import { OpenSqliteFile } from './sqlite'

const ride = table('Ride', { id: number.key, name: text, minutes: number.orNull.in('length'), isLong: boolean, date: moment })
const favorite = withMemberKey(table('Favorite', { id: number.key.in('rideId'), memberId: number, stars: number.orNull }), 'memberId')

let db: DesktopDbConnection
let rides: Repository<Row<typeof ride>>
let favorites: Repository<Row<typeof favorite>>
let member: MemberId
let notices: unknown[]

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const file = new Database(':memory:')
  file.exec(`
    CREATE TABLE Ride (id INTEGER PRIMARY KEY, name TEXT UNIQUE, length REAL, isLong INTEGER, date BIGINT, CHECK (length < 1000));
    CREATE TABLE Favorite (rideId INTEGER, memberId INTEGER, stars INTEGER, PRIMARY KEY (rideId, memberId))`)
  db = new DesktopDbConnection(async () => new OpenSqliteFile(file, mainLease(new TransactionLockQueue())))
  const bus = new MessageBus()
  const changes = new EntityChangeManager(bus, () => {})
  notices = []
  bus.subscribe('entity-saved', ({ ids, source }) => notices.push(['saved', ids, source]))
  bus.subscribe('entity-deleted', ({ ids }) => notices.push(['deleted', ids]))
  member = 42
  rides = new Repository(db, ride, changes)
  favorites = new Repository(db, favorite, changes, () => member)
})

const date = DateTime.utc(2024, 5, 1)
const newRide = (name: string, minutes: number | null = 60) => ({ name, minutes, isLong: minutes !== null && minutes > 90, date })
const names = async () => (await rides.all({ orderBy: 'id' })).map((r) => r.name)

test('A new record gets its id, and a notice is published', async () => {
  const record: Parameters<typeof rides.save>[0] = newRide('Hills')
  expect(await rides.save(record, 'me')).toBe(true)
  expect(record.id).toBe(1)
  expect(await rides.find(1)).toEqual(record)
  expect(await rides.update({ id: 1, minutes: null })).toBe(true)
  expect(await rides.upsert({ id: 1, name: 'Hill' })).toBe(true)
  expect(await rides.update({ id: 2, minutes: 5 })).toBe(false)
  expect(await rides.find(1)).toEqual({ id: 1, name: 'Hill', minutes: null, isLong: false, date })
  expect(await rides.delete({ id: 1 })).toBe(true)
  expect(await rides.delete({ id: 1 })).toBe(false)
  expect(notices).toEqual([
    ['saved', [1], 'me'],
    ['saved', [1], undefined],
    ['saved', [1], undefined],
    ['deleted', [1]],
  ])
})

test("An edit gets a time at least one second later than the row's, even if the clock is behind", async () => {
  await rides.save(newRide('Hills'))
  const dates: (DateTime | undefined)[] = []
  for (const given of [date.minus({ days: 2 }), date, date.plus({ days: 1 })]) {
    expect(await rides.edit({ id: 1, minutes: 90, date: given }, ['date'])).toBe(true)
    dates.push((await rides.find(1))?.date)
  }
  expect(dates).toEqual([date.plus({ seconds: 1 }), date.plus({ seconds: 2 }), date.plus({ days: 1 })])
})

test('`all` supports filters, exclusions, an order, a page and a selection of columns', async () => {
  await rides.saveBatch([newRide('A', 30), newRide('B', 60), newRide('C', 120), newRide('D', null)])
  const found = async (selection: Parameters<typeof rides.all>[0]) => (await rides.all(selection)).map((r) => r.name).join('')
  expect(await found({ filter: { name: ['A', 'B', 'Z'], minutes: 60, date } })).toBe('B')
  expect(await found({ filter: { minutes: null } })).toBe('D')
  expect(await found({ filter: { minutes: { between: { low: 60, high: 120 } } }, orderBy: { key: 'minutes', direction: 'DESC' } })).toBe(
    'CB',
  )
  expect(await found({ filter: { id: [] } })).toBe('')
  expect(await found({ exclude: { id: [1], minutes: null, name: 'C' } })).toBe('B')
  expect(await found({ orderBy: ['isLong', { key: 'id', direction: 'DESC' }], limit: { limit: 2, offset: 1 } })).toBe('BA')
  expect(await rides.all({ filter: { id: 3 }, columns: ['isLong', 'name'] })).toEqual([{ name: 'C', isLong: true }])
  expect(await rides.get(Array.from({ length: 40_000 }, (_, i) => i + 3))).toHaveLength(2)
})

test('Simultaneous requests for the same row share one query', async () => {
  await rides.save(newRide('A'))
  const read = vi.spyOn(db, 'repositoryReadStatement')
  const [one, two] = await Promise.all([rides.find(1), rides.find(1)])
  expect(one).toBe(two)
  expect(await rides.find(1)).not.toBe(one)
  expect(read).toHaveBeenCalledTimes(2)
})

test('A batch writes and publishes all records except the invalid ones', async () => {
  const batch = ['A', 'B', 'C', 'D', 'E'].map((name) => newRide(name))
  await expect(rides.saveBatch([...batch.slice(0, 3), { ...newRide('X'), minutes: 1000 }, batch[4]!], 'me')).rejects.toThrow(
    'CHECK constraint failed',
  )
  expect((await names()).sort()).toEqual(['A', 'B', 'C', 'E'])
  expect(notices).toEqual([['saved', expect.arrayContaining([1, 2, 3, 4]), 'me']])

  const faulty = [1000, 2000].map((minutes) => ({ id: minutes, minutes, isLong: true }))
  await expect(rides.upsertBatch([...faulty, { id: 1, minutes: 5 }])).rejects.toThrow(
    'Failed to upsert batch of 3 entities. 2 errors occurred.',
  )
  expect(notices[1]).toEqual(['saved', [1], undefined])

  await rides.deleteByIdBatch([1, 2, 99])
  expect(notices[2]).toEqual(['deleted', [1, 2]])

  const transaction = vi.spyOn(db, 'transaction')
  await favorites.saveBatch(Array.from({ length: 130_000 }, (_, id) => ({ id, memberId: 42, stars: 1 })))
  expect(transaction).toHaveBeenCalledTimes(1)
})

test('In a transaction, notices are published after the commit, and an invalid batch undoes everything', async () => {
  await db.transaction(async (transaction) => {
    await rides.on(transaction).save(newRide('A'))
    await rides.on(transaction).saveBatch([newRide('B')])
    expect(notices).toEqual([])
  })
  expect(notices).toEqual([
    ['saved', [1], undefined],
    ['saved', [2], undefined],
  ])
  const work = db.transaction(async (transaction) => {
    await rides.on(transaction).deleteById(1)
    await rides.on(transaction).saveBatch([newRide('C'), newRide('D', 1000)])
  })
  await expect(work).rejects.toThrow('CHECK constraint failed')
  expect(await names()).toEqual(['A', 'B'])
  expect(notices).toHaveLength(2)
})

test('`findOrCreate` returns an existing row or creates one', async () => {
  const created = await rides.findOrCreate({ name: 'A', minutes: null }, { isLong: true, date })
  expect(created).toEqual({ id: 1, name: 'A', minutes: null, isLong: true, date })
  expect(await rides.findOrCreate({ name: 'A', minutes: null }, { isLong: false, date })).toEqual(created)
  expect(notices).toHaveLength(1)
  await expect(rides.findOrCreate({ name: 'A' }, { name: 'B' })).rejects.toThrow(
    'Attempting to set an initial value that is also in the search criteria for column name.',
  )
})

test('Several members can have a row with the same id', async () => {
  await favorites.upsert({ id: 7, stars: 5 })
  await favorites.save({ id: 7, memberId: 43, stars: 1 })
  await favorites.upsert({ id: 7 })
  expect(await favorites.find(7)).toEqual({ id: 7, memberId: 42, stars: 5 })
  expect(await favorites.find(7, 43)).toMatchObject({ stars: 1 })
  expect(await favorites.update({ id: 7, stars: 4 })).toBe(true)
  expect(await favorites.deleteByIdBatch([7])).toEqual([7])
  expect(await favorites.all()).toEqual([{ id: 7, memberId: 43, stars: 1 }])

  member = null
  expect(await favorites.find(7)).toBe(null)
  expect(await favorites.get([7])).toEqual([])
  expect(await favorites.deleteById(7)).toBe(false)
  expect(await favorites.upsert({ id: 7, stars: 2 })).toBe(false)
  await favorites.upsertBatch([{ id: 7, stars: 2 }])
  await favorites.deleteByIdBatch([7])
  await expect(favorites.findOrCreate({ id: 7 })).rejects.toThrow('Favorite.findOrCreate: no member to key the row by')
  expect(await favorites.all()).toEqual([{ id: 7, memberId: 43, stars: 1 }])
})
