import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { mainLease, TransactionLockQueue } from '../main/lease/transaction-lock-queue'
import { type DbConnection, DesktopDbConnection } from './connection'
import { NodeDbConnection } from './node-connection'
import { openSqlite } from './sqlite'

let folder: string
let path: string
let queue: TransactionLockQueue
const opened: DesktopDbConnection[] = []

/** Opens another connection to the database, as if by another process. For SQLite it makes no difference. */
function connect(waits = { busy: 300, idle: 200 }) {
  const connection = new DesktopDbConnection(async () => openSqlite(path, mainLease(queue), waits))
  opened.push(connection)
  return connection
}
const names = async (db: Pick<DesktopDbConnection, 'repositoryReadStatement'>) =>
  (await db.repositoryReadStatement('SELECT name FROM Pet ORDER BY id')).flat()
const add = (db: Pick<DesktopDbConnection, 'executeStatement'>, name: string) =>
  db.executeStatement('INSERT INTO Pet (name) VALUES (?)', [name])

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  folder = mkdtempSync(join(tmpdir(), 'connection-'))
  path = join(folder, 'pets.sqlite')
  new Database(path).exec('CREATE TABLE Pet (id INTEGER PRIMARY KEY, name TEXT UNIQUE, born TEXT, age)').close()
  queue = new TransactionLockQueue()
})
afterEach(async () => {
  for (const connection of opened.splice(0)) await connection.close()
  rmSync(folder, { recursive: true })
  vi.restoreAllMocks()
})

test('Values can be written and read back without changes', async () => {
  const db = connect()
  const ticks = 638396640000000000
  expect(await db.executeStatement('INSERT INTO Pet (name, born, age) VALUES (?, ?, ?);\n', ['Rex', ticks, true])).toEqual({
    insertId: 1,
    rowsAffected: 1,
  })
  expect(await db.readStatement('SELECT born, age, typeof(age) AS type FROM Pet WHERE age = ?', [true])).toEqual([
    { born: '638396640000000000', age: 1, type: 'integer' },
  ])
  expect(await db.repositoryReadStatement('SELECT name, 2.5, NULL FROM Pet WHERE born = ? AND 1 IS NOT ?', [ticks, undefined])).toEqual([
    ['Rex', 2.5, null],
  ])
  expect(await db.executeStatement("INSERT OR REPLACE INTO Pet (id, name) VALUES (1, 'Max')")).toEqual({ insertId: 1, rowsAffected: 1 })
})

test("A missing file isn't created, but it's opened as soon as it exists", async () => {
  const db = connect()
  const there = path
  path = join(folder, 'later.sqlite')
  await expect(names(db)).rejects.toThrow('unable to open database file')
  expect(existsSync(path)).toBe(false)
  path = there
  expect(await names(db)).toEqual([])
  await db.close()
  expect(await names(db)).toEqual([])
})

test('A transaction is committed completely or not at all', async () => {
  const db = connect()
  const answer = await db.transaction(async (tx) => {
    await add(tx, 'Rex')
    return names(tx)
  })
  expect(answer).toEqual(['Rex'])

  const failures = [
    db.transaction(async (tx) => {
      await add(tx, 'Max')
      throw new Error('changed my mind')
    }),
    db.transaction((tx) => add(tx, 'Max'), { beforeCommit: () => Promise.reject(new Error('not yet')) }),
    db.transaction((tx) => tx.transaction(async () => {})),
    db.transaction((tx) => add(tx, 'Ada'), { afterCommit: () => Promise.reject(new Error('told nobody')) }),
  ]
  expect((await Promise.allSettled(failures)).map((f) => (f as PromiseRejectedResult).reason.message)).toEqual([
    'changed my mind',
    'not yet',
    expect.stringContaining('A transaction is already open'),
    'told nobody',
  ])
  expect(await names(db)).toEqual(['Rex', 'Ada'])
})

test('Statements outside of a transaction wait for its end and keep their order', async () => {
  const here = connect()
  const elsewhere = connect()
  let others: Promise<unknown>[] = []
  await expect(
    here.transaction(async (tx) => {
      await add(tx, 'Rex')
      others = [add(here, 'first'), here.executeStatement("UPDATE Pet SET name = 'second' WHERE name = 'first'"), add(elsewhere, 'third')]
      await new Promise((resolve) => setTimeout(resolve, 100))
      expect(await names(tx)).toEqual(['Rex'])
      throw new Error('roll back')
    }),
  ).rejects.toThrow('roll back')
  await Promise.all(others)
  expect((await names(here)).sort()).toEqual(['second', 'third'])
})

test('A transaction that waits for its own end fails with an explanation', async () => {
  const db = connect()
  const nothingHappens = 'Nothing has happened for 0.2 s in the transaction'
  await expect(db.transaction(() => add(db, 'Rex'))).rejects.toThrow(nothingHappens)
  await expect(db.transaction(() => db.transaction(async () => {}))).rejects.toThrow(nothingHappens)
  await add(db, 'Max')
  expect(await names(db)).toEqual(['Max'])
})

test("When the file stays locked, a statement fails with SQLite's error, and the process isn't blocked meanwhile", async () => {
  const db = connect()
  const other = new Database(path)
  other.exec('BEGIN IMMEDIATE')
  let ticks = 0
  const clock = setInterval(() => ticks++, 20)
  await expect(add(db, 'Rex')).rejects.toMatchObject({ code: 'SQLITE_BUSY' })
  clearInterval(clock)
  expect(ticks).toBeGreaterThan(5)
  other.exec('ROLLBACK').close()
  await add(db, 'Rex')
})

test("Waiting for a transaction of this process doesn't shorten the time to wait for another process", async () => {
  const other = new Database(path)
  const leases = {
    acquire: async () => 'lease',
    async release() {
      other.exec('BEGIN IMMEDIATE')
      setTimeout(() => other.exec('COMMIT'), 50)
      return true
    },
  }
  const db = new DesktopDbConnection(async () => openSqlite(path, leases, { busy: 300, idle: 10_000 }))
  opened.push(db)
  let late: Promise<unknown> | undefined
  await db.transaction(async () => {
    late = add(db, 'Rex')
    await new Promise((resolve) => setTimeout(resolve, 400))
  })
  await late
  expect(await names(db)).toEqual(['Rex'])
  other.close()
})

test('Closing a connection rolls its transaction back and releases the lease', async () => {
  const leaver = connect()
  const next = connect()
  await new Promise((begun) => {
    leaver
      .transaction((tx) =>
        add(tx, 'Rex')
          .then(begun)
          .then(() => new Promise(() => {})),
      )
      .catch(() => {})
  })
  const waiting = next.transaction((tx) => add(tx, 'Max'))
  await leaver.close()
  await waiting
  expect(await names(next)).toEqual(['Max'])
})

test('When a connection is closed during a transaction, nothing is stored that the transaction still writes', async () => {
  let tx!: DbConnection
  const leases = {
    acquire: async () => 'lease',
    async release() {
      await add(tx, 'Rex').catch(() => {})
      return true
    },
  }
  const db = new DesktopDbConnection(async () => openSqlite(path, leases))
  await new Promise<void>((begun) => {
    void db.transaction(async (connection) => {
      tx = connection
      begun()
      await new Promise(() => {})
    })
  })
  await db.close()
  expect(await names(connect())).toEqual([])
})

test('A connection that is closed stores what was written before, and begins no transaction that was still waiting', async () => {
  const leaver = connect()
  const other = connect()
  let written: Promise<unknown> | undefined
  let closed: Promise<void> | undefined
  await other.transaction(async (tx) => {
    await add(tx, 'Max')
    written = add(leaver, 'Rex')
    leaver.transaction(() => new Promise(() => {})).catch(() => {})
    await new Promise((resolve) => setTimeout(resolve, 20))
    closed = leaver.close()
  })
  await Promise.all([written, closed])
  expect(await names(other)).toEqual(['Max', 'Rex'])
})

test('The connection can use a database that the start-up has already opened', async () => {
  const db = new NodeDbConnection(() => path, mainLease(queue))
  opened.push(db)
  const lent = new Database(':memory:')
  lent.exec("CREATE TABLE Pet (id INTEGER PRIMARY KEY, name); INSERT INTO Pet VALUES (1, 'Lent')")
  await add(db, 'Own')
  db.supplyConnection(lent)
  expect(await names(db)).toEqual(['Lent'])
  await db.transaction(async () => expect([db.db === lent, db.isOpen, db.inTransaction]).toEqual([true, true, true]))
  db.supplyConnection()
  expect(await names(db)).toEqual(['Own'])
  expect(lent.open).toBe(true)
})
