import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { appendFileSync, existsSync, mkdtempSync, readFileSync, statSync, truncateSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { beforeEach, expect, test } from 'vitest'
import { type Files, filesUnder } from '../../../platform/node/files'
import { parseRideData } from './ride-file'
import { TickStatus } from './ride-lines'
import { second, writerOn } from './test-ride'

let data: string
let path: string
beforeEach(() => {
  data = mkdtempSync(join(tmpdir(), 'ride-'))
  path = join(data, 'WorkoutRecords', 'ride.txt')
})

const written = () => readFileSync(path, 'utf8')
const ridden = () => parseRideData(written()).workoutData
const ticksOf = (seconds: readonly { ticks: number; status: TickStatus; power: number | null }[]) =>
  seconds.map(({ ticks, status, power }) => `${ticks}${status === TickStatus.Paused ? 'p' : power === null ? '-' : ''}`).join(' ')

test('each second is in the file at once, including gaps, rewinds and pauses', async () => {
  const { writer } = writerOn(filesUnder(data))
  await expect(writer.appendWorkoutData(second(0))).rejects.toThrow('before setting up the writable stream')
  await writer.createWriteFileStream()
  const intervals = [{ start: 0, end: 600, name: 'Workout', isTest: false, isFake: false }]
  await writer.appendInitialData({ sparsePoints: [{ seconds: 0, ftpPercent: 60 }], intervals })
  expect(written()).toBe('0\t0\t60\n1\t0\t600\tWorkout\tFalse\tFalse\n')

  const steps: [() => Promise<void>, string][] = [
    [() => writer.appendWorkoutData(second(2)), '0- 1- 2'],
    [() => writer.appendPausedData(second(2, { status: TickStatus.Paused })), '0- 1- 2 2p'],
    [() => writer.appendWorkoutData(second(3)), '0- 1- 2 2p 3'],
    [() => writer.appendWorkoutData(second(5)), '0- 1- 2 2p 3 4- 5'],
    [() => writer.appendWorkoutData(second(500)), '0- 1- 2 2p 3 4- 5 6- 499- 500'],
    [() => writer.appendWorkoutData(second(3, { power: 200 })), '0- 1- 2 2p 3'],
  ]
  for (const [step, ticks] of steps) {
    await step()
    expect(ticksOf(writer.tickData.workoutData)).toBe(ticks)
    expect(ridden()).toEqual(writer.tickData.workoutData)
  }
  expect(writer.tickData.mostRecentRealTick?.power).toBe(200)
  await writer.appendExtendInterval({ start: 0, duration: 60, applied: false, undo: false })
  expect(written()).toMatch(/\n4\t0\t60\tFalse\tFalse\n$/)
  await writer.closeFileStream()
  await expect(writer.closeFileStream()).rejects.toThrow('Failed to close writable stream.')
})

test('a resumed ride continues after the last whole line of its file', async () => {
  const first = writerOn(filesUnder(data)).writer
  await first.createWriteFileStream()
  for (const tick of [0, 1, 2]) await first.appendWorkoutData(second(tick))
  await first.closeFileStream()
  truncateSync(path, statSync(path).size - 20)

  const { writer } = writerOn(filesUnder(data), parseRideData(written()))
  await writer.createWriteFileStream()
  await writer.appendWorkoutData(second(2, { power: 200 }))
  expect(ridden().map(({ ticks, power }) => [ticks, power])).toEqual([
    [0, 150],
    [1, 150],
    [2, 200],
  ])
  expect(ridden()).toEqual(writer.tickData.workoutData)
  await writer.closeFileStream()
})

/** Simulates a disk with this many free bytes. Like a real disk, it writes as much of a text as fits. */
function filesOnDisk(disk: { free: number }): Files {
  const files = filesUnder(data)
  return {
    ...files,
    async open(name, mode) {
      const file = await files.open(name, mode)
      return {
        ...file,
        async write(block) {
          appendFileSync(path, (block as string).slice(0, disk.free))
          const isFull = block.length > disk.free
          disk.free = Math.max(0, disk.free - block.length)
          if (isFull) throw Object.assign(new Error('ENOSPC: no space left on device, write'), { code: 'ENOSPC' })
        },
      }
    },
  }
}

test("lines that don't fit on a full disk are written as soon as there is room", async () => {
  const disk = { free: 200 }
  const { writer, lines } = writerOn(filesOnDisk(disk))
  await writer.createWriteFileStream()
  for (let tick = 0; tick < 6; tick++) {
    await writer.appendWorkoutData(second(tick))
    expect(written()).toMatch(/\n$/)
  }
  expect(ticksOf(ridden())).toBe('0 1')
  await expect(writer.closeFileStream()).rejects.toThrow('The last 4 lines of WorkoutRecords/ride.txt')

  await writer.createWriteFileStream()
  disk.free = 10_000
  await writer.appendWorkoutData(second(6))
  expect(ridden()).toEqual(writer.tickData.workoutData)
  expect(ticksOf(ridden())).toBe('0 1 2 3 4 5 6')
  expect(lines).toEqual([expect.stringContaining('ENOSPC'), expect.stringContaining('complete again')])
  await writer.closeFileStream()
})

test('after the process is killed, the file holds the ride up to the last second', async () => {
  const program = `
    import { runnerImport } from 'vite'
    const { module } = await runnerImport('./src/domain/rides/file/test-ride.ts', { configFile: false, logLevel: 'error' })
    await module.rideOn(${JSON.stringify(data)})`
  const child = spawn(process.execPath, ['--input-type=module', '-e', program], { stdio: 'ignore' })
  const ended = once(child, 'exit')
  while (!(existsSync(path) && statSync(path).size > 10_000) && child.exitCode === null) await wait(5)
  child.kill('SIGKILL')
  expect(await ended).toEqual([null, 'SIGKILL'])

  const left = ridden()
  expect(left.length).toBeGreaterThan(100)
  expect(left).toEqual(left.map((_, tick) => second(tick)))
  const { writer } = writerOn(filesUnder(data), parseRideData(written()))
  await writer.createWriteFileStream()
  await writer.appendWorkoutData(second(left.length))
  expect(ridden()).toHaveLength(left.length + 1)
  await writer.closeFileStream()
}, 20_000)
