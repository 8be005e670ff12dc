import { readFileSync, renameSync } from 'node:fs'
import type { Machine } from '../machine'
import { replaceFileSync } from '../node/files'
import { changeEntry, storeChannel } from '../store'
import type { Document, Ipc } from './ipc'

/** Opens the store in the main process. It keeps the entries in a file and tells every document what has changed. */
export function openStore(path: string, ipc: Ipc): Machine['store'] {
  const entries = read(path)
  const copies = new Set<Document>()

  function set(from: number, key: string, value?: string) {
    changeEntry(entries, key, value)
    write(path, entries)
    for (const copy of copies) copy.send(storeChannel, from, key, value)
  }

  ipc.atStart(storeChannel, (document) => {
    copies.add(document)
    document.once('ended', () => copies.delete(document))
    return Object.fromEntries(entries)
  })
  ipc.on(storeChannel, (document, key: string, value?: string) => set(document.id, key, value))

  const mainProcess = 0
  return { get: (key) => entries.get(key), set: (key, value) => set(mainProcess, key, value) }
}

function read(path: string): Map<string, string> {
  let text: string
  try {
    text = readFileSync(path, 'utf8')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return new Map()
    throw error
  }
  try {
    const entries = Object.entries(JSON.parse(text))
    if (entries.every((entry): entry is [string, string] => typeof entry[1] === 'string')) return new Map(entries)
  } catch {
    // Text that isn't JSON is as damaged as any other content that the application hasn't written.
  }
  renameSync(path, `${path}.damaged`)
  console.error(`${path} was damaged. It is kept as ${path}.damaged, and a new one begins.`)
  return new Map()
}

function write(path: string, entries: Map<string, string>) {
  try {
    replaceFileSync(path, JSON.stringify(Object.fromEntries(entries)), 0o600)
  } catch (error) {
    // The entries are still in memory, and the next change writes all of them. So this failure is no reason to stop a ride.
    console.error(`${path} could not be written, so its latest change is lost at the next start: ${error}`)
  }
}
