import { mkdtemp, readdir, readFile, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { FileSystem } from '../../core/files/file-system'
import { filesUnder } from '../../platform/node/files'
import { replaceFile, restoreFile } from './replace-file'

/**
 * Simulates a file system. If `renameFails(n)` is true, the n-th renaming of a file fails, as if another program had it open. n begins at
 * 1.
 */
async function filesWhere(renameFails: (count: number) => boolean) {
  const folder = await mkdtemp(join(tmpdir(), 'replace-'))
  const real = filesUnder(folder)
  let count = 0
  const files = new FileSystem({
    ...real,
    async rename(from, to) {
      if (renameFails(++count)) throw new Error('in use')
      await real.rename(from, to)
    },
  })
  await writeFile(join(folder, 'a.txt'), 'old')
  const content = async () => {
    const names = await readdir(folder)
    return Object.fromEntries(await Promise.all(names.map(async (name) => [name, await readFile(join(folder, name), 'utf8')])))
  }
  return { files, content }
}

test.each([
  ['nothing fails', () => false, { 'a.txt': 'new' }],
  ['the old file is in use', (count: number) => count === 1, { 'a.txt': 'new' }],
  ['the new file is in use', (count: number) => count === 1 || count === 3, { 'a.txt': 'old' }],
  ['nothing can be renamed any more', (count: number) => count !== 2, { '.a.bak': 'old' }],
])('when %s, exactly one whole file remains', async (_, renameFails, left) => {
  const { files, content } = await filesWhere(renameFails)
  const replaced = replaceFile(files, 'a.txt', 'new')
  if (Object.values(left)[0] === 'new') await replaced
  else await expect(replaced).rejects.toThrow('in use')
  expect(await content()).toEqual(left)
})

test('a file that only remains as its backup after a crash is restored', async () => {
  const { files, content } = await filesWhere(() => false)
  await restoreFile(files, 'a.txt')
  await files.rename('a.txt', '.a.bak')
  await restoreFile(files, 'a.txt')
  expect(await content()).toEqual({ 'a.txt': 'old' })
})
