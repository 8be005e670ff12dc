import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { FileSystem } from '../../core/files/file-system'
import { WorkoutFileEncryption } from '../../core/files/workout-file-encryption'
import { cipher } from '../../platform/node/cipher'
import { filesUnder } from '../../platform/node/files'
import { NodeDbConnection } from '../node-connection'
import { workoutFileMigrations } from './workout-files'

const encryption = new WorkoutFileEncryption(cipher, () => 'a pass phrase')
const plain = '[COURSE DATA]\r\n0\t50\r\n0.025\t75\r\n[END COURSE DATA]\r\n'
let folder: string
const file = (name: string) => join(folder, 'Workouts', name)

async function migrate(name: string, db = new Database(':memory:')) {
  const connection = new NodeDbConnection(() => 'none', { acquire: async () => 'test', release: async () => true })
  connection.supplyConnection(db)
  const migrations = workoutFileMigrations({ fileSystem: new FileSystem(filesUnder(folder)), encryption })
  await migrations.find((migration) => migration.name === name)!.up(connection, () => {})
}

beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'workout-files-'))))
afterEach(() => rmSync(folder, { recursive: true }))

test('Only unencrypted workout files are encrypted', async () => {
  await migrate('EncryptWorkoutFiles')
  mkdirSync(file('a folder'), { recursive: true })
  const encrypted = await encryption.encryptBuffer(Buffer.from(plain))
  const names = Array.from({ length: 40 }, (_, id) => `${id}.txt`)
  for (const name of names) writeFileSync(file(name), plain)
  writeFileSync(file('encrypted.txt'), encrypted)
  writeFileSync(file('empty.txt'), '')

  await migrate('EncryptWorkoutFiles')
  for (const name of names) {
    expect(readFileSync(file(name), 'latin1')).not.toContain('COURSE')
    expect(Buffer.from(await encryption.decryptBuffer(readFileSync(file(name)))).toString()).toBe(plain)
  }
  expect(readFileSync(file('encrypted.txt'))).toEqual(Buffer.from(encrypted))
  expect(readdirSync(file(''))).toHaveLength(43)
})

test('Catalogue workouts without course points get them from their file, even if another file is damaged', async () => {
  mkdirSync(file(''))
  for (const id of [1, 4]) writeFileSync(file(`${id}.txt`), await encryption.encryptBuffer(Buffer.from(plain)))
  writeFileSync(file('2.txt'), 'damaged')
  const db = new Database(':memory:')
  db.exec(`CREATE TABLE Workout (id INTEGER PRIMARY KEY, memberId, coursePoints);
    INSERT INTO Workout VALUES (2, 1, ''), (1, 1, ''), (3, 1, ''), (4, 77, ''), (5, 1, NULL)`)
  await expect(migrate('FixCoursePoints', db)).rejects.toThrow()
  expect(db.prepare("SELECT id, coursePoints FROM Workout WHERE coursePoints <> ''").all()).toEqual([{ id: 1, coursePoints: '0,50;2,75' }])
})
