import { execFileSync, spawn } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { expect, onTestFinished, test } from 'vitest'
import { type Message, MessageType } from '../src/core/bus/message-type'
import { toPackage } from '../src/core/bus/package'
import type { Machine } from '../src/platform/machine'
import { demoMember } from '../standins/web-service/seeds/members'
import { startWebService } from '../standins/web-service/server'
import { TestApp } from './app'

declare const machine: Machine

const patience = { timeout: 60_000 }

test('Data arrives after the sign-in, rides are uploaded, and an FTP changed elsewhere and a lost connection are shown', async () => {
  const requests: string[] = []
  const service = await startWebService({ rides: { count: 3, minutes: 5 }, log: (line) => requests.push(line) })
  onTestFinished(() => service.close())
  const app = new TestApp(service)
  onTestFinished(() => app.dispose())
  await app.start()
  await app.logIn()
  const main = await app.main()

  const read = (sql: string) => {
    const database = new Database(join(app.dataDirectory, 'container.sqlite'), { readonly: true })
    try {
      return database.prepare(sql).pluck().all()
    } finally {
      database.close()
    }
  }
  const isFullSyncComplete = () => read("SELECT value FROM MemberSetting WHERE id = 'isInitialFullSyncComplete'")
  await expect.poll(isFullSyncComplete, patience).toEqual(['true'])
  expect(read('SELECT count(*) FROM WorkoutRecord')).toEqual([3])

  execFileSync(process.execPath, ['dist/node/demo-ride.js', `--GF-data-dir=${app.folder}`])
  const [id] = read('SELECT id FROM WorkoutRecord WHERE NOT isSynchronized') as string[]
  const publish = (message: Message) =>
    main.evaluate((parcel) => machine.send('message-bus', parcel), toPackage(message, { channel: message.type }))
  await publish({ type: MessageType.SyncExecutePostRide, workoutRecordId: id!, ftpChanged: false, waitForCompletion: true })
  await expect.poll(() => read('SELECT id FROM WorkoutRecord WHERE isSynchronized').length, patience).toBe(4)
  const count = (request: string) => requests.filter((line) => line.includes(request)).length
  expect(count('PUT /v4/workoutrecords 200')).toBe(1)
  // Waits for the last request of the full synchronisation that follows a ride.
  await expect.poll(() => count('GET /v2/plans '), patience).toBe(2)

  // Kills the process of a ride. When the main window starts, it must repair the ride, and the rider must be able to continue it.
  const ride = spawn(process.execPath, ['dist/node/demo-ride.js', '--speed', '1', `--GF-data-dir=${app.folder}`], { stdio: 'ignore' })
  const unstable = () => read('SELECT id FROM WorkoutRecord WHERE NOT isStable')
  await expect.poll(() => unstable().length, patience).toBe(1)
  const [cutOff] = unstable() as string[]
  const seconds = () => readFileSync(join(app.dataDirectory, 'WorkoutRecords', `${cutOff}.txt`), 'utf8').match(/^2\t/gm)?.length
  await expect.poll(seconds, patience).toBeGreaterThan(2)
  ride.kill('SIGKILL')
  await main.reload()
  await expect.poll(() => read('SELECT id FROM WorkoutRecord WHERE isStable AND isSynchronized'), patience).toContain(cutOff)
  expect(read("SELECT value FROM MemberSetting WHERE id = 'crashedRideId'")).toEqual([JSON.stringify(cutOff)])

  const ftp = 287
  service.member(demoMember.username, { ftp, ftpUpdated: new Date().toISOString() })
  service.send(demoMember.username, { name: 'FitnessThresholdUpdated', params: { type: 17, value: ftp } })
  await expect.poll(() => main.evaluate("services.get(Symbol.for('MemberService')).current?.ftp"), patience).toBe(ftp)

  const notice = main.getByText('Server Unavailable')
  service.set({ offline: true })
  await notice.waitFor(patience)
  service.set({ offline: false })
  await notice.waitFor({ ...patience, state: 'hidden' })
})
