import { EventEmitter } from 'node:events'
import { existsSync, mkdtempSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { type Document, Ipc } from './main/ipc'
import { openStore } from './main/store-file'
import { storeOf } from './store'

const newFile = () => join(mkdtempSync(join(tmpdir(), 'store-')), 'store.json')

/** Starts documents that share short texts through the main process. Their messages wait until `deliver` is called. */
function documents(ipc: Ipc) {
  const toMain: (() => void)[] = []
  const toDocuments: (() => void)[] = []
  let last = 0
  return {
    async start() {
      let listener: (...args: any[]) => void = () => {}
      const id = ++last
      const send = (_: string, ...args: unknown[]) => void toDocuments.push(() => listener(...args))
      const document = Object.assign(new EventEmitter(), { id, send }) as unknown as Document
      const store = storeOf({
        document: id,
        atStart: await ipc.startAnswers(document),
        send: (channel, ...args) => void toMain.push(() => ipc.heard(document, channel, args)),
        on: (_, heard) => {
          listener = heard
          return () => {}
        },
      })
      return { store, end: () => document.emit('ended') }
    },
    deliver() {
      for (const message of toMain.splice(0)) message()
      for (const message of toDocuments.splice(0)) message()
    },
  }
}

test('after changes at the same time, all processes and the file have the same entries', async () => {
  const file = newFile()
  const ipc = new Ipc()
  const main = openStore(file, ipc)
  main.set('username', 'Ada')
  const { start, deliver } = documents(ipc)
  const one = await start()
  const two = await start()
  expect(one.store.get('username')).toBe('Ada')

  // Both documents change the text of the same key, and neither knows of the other's change yet. Then the first changes it again.
  one.store.set('theme', 'dark')
  two.store.set('theme', 'light')
  two.store.set('username')
  deliver()
  one.store.set('theme', 'red')
  main.set('theme', 'green')
  expect(one.store.get('theme')).toBe('red')
  deliver()
  deliver()
  const all = [main, one.store, two.store, openStore(file, new Ipc())]
  expect(all.map((store) => [store.get('theme'), store.get('username')])).toEqual(all.map(() => ['red', undefined]))

  two.end()
  main.set('theme', 'blue')
  deliver()
  expect([one.store.get('theme'), two.store.get('theme')]).toEqual(['blue', 'red'])
})

test.runIf(process.platform !== 'win32')('only the user who runs the application can read the store file', () => {
  const file = newFile()
  openStore(file, new Ipc()).set('memberId', '42')
  expect(statSync(file).mode & 0o777).toBe(0o600)
})

test.each(['{"memberId":"4', '{"memberId":42}', 'null', '\0\0\0', ''])(
  'a damaged store file is renamed and the store starts empty: %s',
  (text) => {
    const errors = vi.spyOn(console, 'error').mockImplementation(() => {})
    const file = newFile()
    writeFileSync(file, text)
    const store = openStore(file, new Ipc())
    expect({ store: store.get('memberId'), existsSync: existsSync(file), readFileSync: readFileSync(`${file}.damaged`, 'utf8') }).toEqual({
      store: undefined,
      existsSync: false,
      readFileSync: text,
    })
    expect(errors).toHaveBeenCalledOnce()
    store.set('memberId', '42')
    expect(openStore(file, new Ipc()).get('memberId')).toBe('42')
    errors.mockRestore()
  },
)
