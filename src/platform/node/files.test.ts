import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { removeSync } from './files'

test('A folder is deleted with all that is in it, but not what its links lead to', () => {
  const root = mkdtempSync(join(tmpdir(), 'links-'))
  mkdirSync(join(root, 'rides'))
  writeFileSync(join(root, 'rides/1.txt'), '')
  mkdirSync(join(root, 'old'))
  symlinkSync(join(root, 'rides'), join(root, 'old/rides'), 'junction')
  symlinkSync('nowhere', join(root, 'old/broken'))
  // "ö" as older Linux systems wrote it, which isn't UTF-8.
  if (process.platform === 'linux') writeFileSync(Buffer.from(join(root, 'old/\u00f6'), 'latin1'), '')
  removeSync(join(root, 'old'))
  expect(readdirSync(root, { recursive: true })).toEqual(['rides', join('rides', '1.txt')])
})

test.runIf(process.platform !== 'win32')('A folder can be deleted while another program deletes its files, too', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'deleted-'))
  for (let i = 0; i < 3000; i++) writeFileSync(join(folder, `${i}`), '')
  const other = spawn('rm', ['-rf', folder])
  removeSync(folder)
  expect(existsSync(folder)).toBe(false)
  await once(other, 'exit')
})
