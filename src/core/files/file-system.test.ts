/*
 * Exercises the file services on real files in a temporary folder, and the choice of the data
 * directory with made-up environments. `FileSystem` is tested directly and through a pair of links
 * that pass only text, as in a page. `NodeFileSystem` covers the synchronous calls. The tests
 * share the folder `base`, so each works in a subfolder or with file names of its own.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, expect, onTestFinished, test, vi } from 'vitest'
import { Link } from '../../platform/link'
import { type Files, filesUnder } from '../../platform/node/files'
import { dataDirectory, dataFiles } from './data-directory'
import { FileSystem } from './file-system'
import { NodeFileSystem } from './node-file-system'

const base = mkdtempSync(join(tmpdir(), 'gf-files-'))
afterAll(() => rmSync(base, { recursive: true }))

/** Gives access to the files in the way a page has it: by calls to a Node process, with arguments and results sent as text. */
function fromPage(files: Files): Promise<Files> {
  // The two links feed each other directly. `page` is used before its declaration, which works
  // because the arrow function runs only when the first text arrives.
  const node: Link<any> = new Link((text) => page.take(text), { files: () => files })
  const page: Link<any> = new Link((text) => node.take(text), {})
  return page.call('files')
}

test.each(['in a Node process', 'in a page'])('The file service works %s', async (place) => {
  const root = join(base, place)
  const files = filesUnder(root)
  const system = new FileSystem(place === 'in a page' ? await fromPage(files) : files)

  // The two bytes of 'ü' are split between the pieces, so the pieces must be joined as bytes.
  // Decoding each by itself would break the letter.
  await system.write('Workouts/7.txt', ['[COURSE', new Uint8Array([0x20, 0xc3]), new Uint8Array([0xbc])])
  await system.append('Workouts/7.txt', ' DATA]')
  expect(await system.read('Workouts/7.txt')).toBe('[COURSE ü DATA]')
  expect(Buffer.from(await system.readRaw('Workouts/7.txt'))).toEqual(readFileSync(join(root, 'Workouts/7.txt')))
  // The arguments are length, then offset. The text before 'DATA]' takes 11 bytes because 'ü'
  // counts as two, and asking for 100 bytes returns just the 5 that are left.
  expect(await system.readOffset('Workouts/7.txt', 100, 11, 'base64')).toBe(btoa('DATA]'))
  expect(await system.getLength('Workouts/7.txt')).toBe(16)

  await system.write('Workouts/7.txt', 'new')
  await system.copyFile('Workouts/7.txt', 'Workouts/8.txt')
  await system.mkdir('Workouts/old/er')
  await system.rename('Workouts/8.txt', 'Workouts/old/8.txt')
  expect(await system.getFiles('Workouts')).toEqual(['7.txt', 'old'])
  // `getFiles` gives the bare names in one folder, subfolders included. The next two calls give
  // full paths of files and also look into subfolders.
  const all = [join(root, 'Workouts/7.txt'), join(root, 'Workouts/old/8.txt')]
  expect((await system.getFilesNonLocked('Workouts')).sort()).toEqual(all)
  expect(await system.getFilesWithDate('Workouts', true)).toEqual(all.map((path) => ({ path, date: undefined })))
  const [dated] = await system.getFilesWithDate('Workouts/old')
  expect(Date.now() - dated!.date!.getTime()).toBeLessThan(60_000)

  expect(await system.delete('Workouts/7.txt')).toBe(true)
  await system.unlink('/Workouts/old/8.txt')
  expect([await system.exists('Workouts/7.txt'), await system.exists('')]).toEqual([false, true])
  expect([await system.resolve(''), await system.resolve('log'), await system.resolve('/log')]).toEqual([root, join(root, 'log'), '/log'])
})

test('On Windows, a file that another program keeps from being renamed gets its new name a moment later', async () => {
  // The copy inherits everything from the real `process` and differs only in its platform.
  vi.stubGlobal('process', Object.create(process, { platform: { value: 'win32' } }))
  onTestFinished(() => void vi.unstubAllGlobals())
  const system = new FileSystem(filesUnder(join(base, 'scanned')))
  // Windows refuses to rename a file that is in use. Here it's refused because the new folder doesn't exist yet.
  await system.write('new.txt', 'a ride')
  // Not awaited, so that the first attempt fails while 'Rides' is missing. The rename can succeed
  // only if it's tried again after `mkdir`.
  const renamed = system.rename('new.txt', 'Rides/7.txt')
  await wait(100)
  await system.mkdir('Rides')
  await renamed
  expect(await system.read('Rides/7.txt')).toBe('a ride')
})

test('Appended texts keep the order of the calls, however long they are', async () => {
  const system = new FileSystem(filesUnder(base))
  const handle = await system.openAppendHandle('deep/log.txt')
  // Every third line is a number repeated 50,000 times, the others are at most three characters
  // long. All appends start without waiting for each other, so a short one could overtake a long
  // one if the handle didn't keep them in order.
  const lines = Array.from({ length: 200 }, (_, i) => `${i}`.repeat(i % 3 ? 1 : 50_000))
  await Promise.all(lines.map((line) => handle.append(`${line}\n`)))
  await handle.close()
  expect(readFileSync(join(base, 'deep/log.txt'), 'utf8')).toBe(`${lines.join('\n')}\n`)
})

test('Reading a missing file fails, except with `readOffset`, which returns an empty text', async () => {
  const complaint = vi.spyOn(console, 'error').mockImplementation(() => {})
  // Going through the links also checks that an error keeps its `code` when it's sent as text.
  const system = new FileSystem(await fromPage(filesUnder(base)))
  await expect(system.read('none')).rejects.toMatchObject({ code: 'ENOENT' })
  await expect(system.getLength('none')).rejects.toMatchObject({ code: 'ENOENT' })
  expect(await system.delete('none')).toBe(false)
  expect(await system.readOffset('none', 10, 0)).toBe('')
  expect(complaint).toHaveBeenCalledWith('Error reading file:', expect.objectContaining({ code: 'ENOENT' }))
  complaint.mockRestore()
})

test('A failed write leaves the old file unchanged and no temporary file', async () => {
  const system = new FileSystem(filesUnder(join(base, 'whole')))
  await system.write('plan.txt', 'old')
  // The first piece is valid and the second isn't, so the write fails partway. The old text must
  // survive that.
  await expect(system.write('plan.txt', ['new', 7 as any])).rejects.toThrow()
  expect({ read: await system.read('plan.txt'), files: await system.getFiles('') }).toEqual({ read: 'old', files: ['plan.txt'] })
})

test('`writeWithStream` writes blocks one by one', async () => {
  const system = new FileSystem(filesUnder(base))
  async function* blocks() {
    yield 'one,'
    yield new Uint8Array([0x74, 0x77, 0x6f])
  }
  const path = join(base, 'stream.txt')
  // 'w' starts the file and 'a' continues it. The path is absolute here and lies inside the root.
  await system.writeWithStream(path, blocks(), 'w')
  await system.writeWithStream(path, ',three', 'a')
  expect(await system.read(path)).toBe('one,two,three')
})

test('Node processes have synchronous file calls', () => {
  const system = new NodeFileSystem(filesUnder(join(base, 'blocking')))
  // Without a path the root itself is checked. It's missing until `appendSync` creates it together
  // with the folder 'a'.
  expect(system.existsSync()).toBe(false)
  system.appendSync('a/b.txt', 'b')
  system.copyFileSync('a/b.txt', 'a/c.txt')
  system.renameSync('a/c.txt', 'a/d.txt')
  // The leading slash means the root of this file system, not that of the disk.
  system.unlinkSync('/a/b.txt')
  expect([system.readSync('a/d.txt'), system.existsSync('a/b.txt'), system.existsSync(base, false)]).toEqual(['b', false, true])
  expect(existsSync(system.resolveSync('x/y/z.txt', false))).toBe(false)
  // Without `false`, `resolveSync` also creates the parent folder, which is what going up one
  // level checks.
  expect(existsSync(join(system.resolveSync('x/y/z.txt'), '..'))).toBe(true)
})

// LOCALAPPDATA wins on every system, but the product folder is still named after the system. A
// relative XDG_DATA_HOME is ignored. An override replaces both the user's folder and the product
// folder, and a relative one starts at the working directory; the channel's folder is added in
// each case.
test.each([
  ['linux', { HOME: '/home/ada' }, undefined, '/home/ada/.local/share/GlimmerFennData/desktop-Beta'],
  ['linux', { HOME: '/home/ada', XDG_DATA_HOME: '/data' }, undefined, '/data/GlimmerFennData/desktop-Beta'],
  ['linux', { HOME: '/home/ada', XDG_DATA_HOME: 'data' }, undefined, '/home/ada/.local/share/GlimmerFennData/desktop-Beta'],
  ['darwin', { HOME: '/Users/ada' }, undefined, '/Users/ada/Library/Application Support/GlimmerFenn/desktop-Beta'],
  ['darwin', { HOME: '/Users/ada', LOCALAPPDATA: '/local' }, undefined, '/local/GlimmerFenn/desktop-Beta'],
  ['win32', {}, undefined, '/var/local/GlimmerFennData/desktop-Beta'],
  ['win32', { LOCALAPPDATA: '/local' }, '/mnt/a=b', '/mnt/a=b/desktop-Beta'],
  ['linux', {}, 'mine', join(process.cwd(), 'mine/desktop-Beta')],
] as const)('On %s with %j and the override %s the data directory is %s', (system, environment, override, directory) => {
  expect(dataDirectory(override, 'Beta', system, environment)).toBe(directory)
})

test('The data directory is created at the start', () => {
  // A plain file stands where a folder is needed, so creating the directory below it must fail
  // with an error that names the path.
  writeFileSync(join(base, 'file'), '')
  expect(existsSync(dataFiles(join(base, 'made/here')).root)).toBe(true)
  expect(() => dataFiles(join(base, 'file'))).toThrow(join(base, 'file'))
})
