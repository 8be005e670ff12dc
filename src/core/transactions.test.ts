import Database from 'better-sqlite3'
import { expect, test, vi } from 'vitest'
import { documentTransaction, type TransactionDb, TransactionPhasesError } from './transactions'

function open() {
  const db = new Database(':memory:')
  db.exec('CREATE TABLE Ride (id INTEGER)')
  const leases = { acquire: async () => 'lease', release: vi.fn(async (_lease: string) => true) }
  const insert = async () => {
    db.exec('INSERT INTO Ride VALUES (1)')
    return 'done'
  }
  const rides = () => db.prepare('SELECT count(*) FROM Ride').pluck().get()
  return { db, leases, insert, rides }
}

test('A transaction commits the work and returns its result', async () => {
  const { db, leases, insert, rides } = open()
  const steps: unknown[] = []
  const hooks = { beforeCommit: () => steps.push(db.inTransaction), afterCommit: () => steps.push(db.inTransaction) }
  expect(await documentTransaction(db, leases, insert, hooks)).toBe('done')
  expect({ rides: rides(), steps, releaseCalls: leases.release.mock.calls }).toEqual({
    rides: 1,
    steps: [true, false],
    releaseCalls: [['lease']],
  })
})

test('A failure is passed to the caller unchanged, and everything written before the commit is undone', async () => {
  const fail = () => {
    throw new Error('no')
  }
  for (const [hooks, kept] of [
    [{ beforeCommit: fail }, 0],
    [{ afterCommit: fail }, 1],
  ] as const) {
    const { db, leases, insert, rides } = open()
    await expect(documentTransaction(db, leases, insert, hooks)).rejects.toEqual(new Error('no'))
    expect({ rides: rides(), inTransaction: db.inTransaction, releaseCallsCount: leases.release.mock.calls.length }).toEqual({
      rides: kept,
      inTransaction: false,
      releaseCallsCount: 1,
    })
  }
})

test('The lease is kept only while the connection is stuck in its transaction', async () => {
  const stuck = (closes: boolean) => {
    const db = {
      open: true as boolean,
      inTransaction: false as boolean,
      exec(sql: string) {
        if (sql.startsWith('ROLLBACK')) throw new Error('disk')
        db.inTransaction = true
      },
      close() {
        if (!closes) throw new Error('busy')
        db.open = false
      },
    } satisfies TransactionDb
    return db
  }
  for (const [closes, phases, released] of [
    [true, 'operation, rollback', 1],
    [false, 'operation, rollback, close', 0],
  ] as const) {
    const { leases } = open()
    const failure: TransactionPhasesError = await documentTransaction(stuck(closes), leases, () => Promise.reject('work')).catch((e) => e)
    expect(failure).toBeInstanceOf(TransactionPhasesError)
    expect([failure.message, failure.failures[0]]).toEqual([`Transaction failed during ${phases}`, { phase: 'operation', error: 'work' }])
    expect(leases.release).toHaveBeenCalledTimes(released)
  }
})

test('No transaction starts without an open database and a lease, and a lost lease is reported', async () => {
  const { db, leases, insert, rides } = open()
  const refused = { ...leases, acquire: () => Promise.reject(new Error('Transaction owner retired')) }
  await expect(documentTransaction(db, refused, insert)).rejects.toThrow('Transaction owner retired')
  expect(rides()).toBe(0)
  leases.release.mockResolvedValue(false)
  await expect(documentTransaction(db, leases, insert)).rejects.toThrow('Transaction lease was not active')
  expect(rides()).toBe(1)
  db.close()
  await expect(documentTransaction(db, leases, insert)).rejects.toThrow('Database not open')
})
