import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmdirSync, rmSync, symlinkSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { takeLock } from './lock'
import { addressOf } from './second-start'

// Long, as some people's folders are: a socket of that name can't exist.
const newFolder = () => join(mkdtempSync(join(tmpdir(), 'lock-')), 'member'.repeat(20), 'data')

test('of starts at one moment one goes on and hears the others', async () => {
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

test('a start that reaches the folder by a link is heard, too', async () => {
  const folder = newFolder()
  const hear = vi.fn()
  const release = await takeLock(folder, [], hear)
  onTestFinished(() => release?.())
  const link = join(mkdtempSync(join(tmpdir(), 'lock-')), 'link')
  symlinkSync(dirname(folder), link, 'junction')
  expect(await takeLock(join(link, 'data'), ['a'], () => {})).toBeUndefined()
  expect(hear).toHaveBeenCalledWith(['a'])
})

test.runIf(process.platform === 'linux')('a name that somebody else has taken keeps nobody from starting', async () => {
  const folder = newFolder()
  mkdirSync(addressOf(folder))
  onTestFinished(() => rmdirSync(addressOf(folder)))
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  const release = await takeLock(folder, [], () => {})
  expect(release).toBeDefined()
  release?.()
})

test('a first start that hangs is asked once, and named to those who have to end it', async () => {
  const folder = newFolder()
  const release = await takeLock(folder, [], () => {})
  onTestFinished(() => release?.())
  let asked = 0
  // In place of the one that answers.
  rmSync(addressOf(folder), { force: true })
  const silent = createServer(() => asked++).listen(addressOf(folder))
  onTestFinished(() => void silent.close())
  await once(silent, 'listening')
  await expect(takeLock(folder, [], () => {}, 100)).rejects.toThrow(`End its process ${process.pid}`)
  expect(asked).toBe(1)
})
