import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmdirSync, rmSync, symlinkSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { takeLock } from './lock'
import { addressOf } from './second-start'

// Makes a folder with a very long path, as some users have. The path of a socket can't be that long.
const newFolder = () => join(mkdtempSync(join(tmpdir(), 'lock-')), 'member'.repeat(20), 'data')

test('of several starts at the same moment, one gets the lock and the arguments of the others', async () => {
  const folder = newFolder()
  const heard: string[][] = []
  const starts = ['a', 'b', 'c', 'd'].map((name) => takeLock(folder, [name, 'glimmerfenn://plan?a="b c"'], (argv) => heard.push(argv)))
  const releases = (await Promise.all(starts)).filter((release) => release !== undefined)
  expect({ releasesCount: releases.length, heardCount: heard.length }).toEqual({ releasesCount: 1, heardCount: 3 })
  expect(heard[0]![1]).toBe('glimmerfenn://plan?a="b c"')

  releases[0]!()
  const release = await takeLock(folder, [], () => {})
  expect(release).toBeDefined()
  release?.()
})

test('a second start passes its arguments on even if it reaches the folder by a symbolic link', async () => {
  const folder = newFolder()
  const hear = vi.fn()
  const release = await takeLock(folder, [], hear)
  onTestFinished(() => release?.())
  const link = join(mkdtempSync(join(tmpdir(), 'lock-')), 'link')
  symlinkSync(dirname(folder), link, 'junction')
  expect(await takeLock(join(link, 'data'), ['a'], () => {})).toBeUndefined()
  expect(hear).toHaveBeenCalledWith(['a'])
})

test.runIf(process.platform === 'linux')('the application starts even if the name of its socket is taken', async () => {
  const folder = newFolder()
  mkdirSync(addressOf(folder))
  onTestFinished(() => rmdirSync(addressOf(folder)))
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  const release = await takeLock(folder, [], () => {})
  expect(release).toBeDefined()
  release?.()
})

test('a running application that hangs is asked once, and the error names its process id', async () => {
  const folder = newFolder()
  const release = await takeLock(folder, [], () => {})
  onTestFinished(() => release?.())
  let asked = 0
  // Replaces the running application's socket by one that never answers.
  rmSync(addressOf(folder), { force: true })
  const silent = createServer(() => asked++).listen(addressOf(folder))
  onTestFinished(() => void silent.close())
  await once(silent, 'listening')
  await expect(takeLock(folder, [], () => {}, 100)).rejects.toThrow(`End its process ${process.pid}`)
  expect(asked).toBe(1)
})
