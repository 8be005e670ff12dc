import { readFileSync, renameSync } from 'node:fs'
import type { Machine } from '../machine'
import { replaceFileSync } from '../node/files'
import { changeEntry, storeChannel } from '../store'
import type { Document, Ipc } from './ipc'

/**
 * Opens the file with the short texts that all processes share, such as the chosen theme. Tells every document when one of them has
 * changed.
 */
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
    // The file isn't valid JSON. Like a file with any other damage, it's renamed below.
  }
  renameSync(path, `${path}.damaged`)
  console.error(`${path} was damaged. It is kept as ${path}.damaged, and a new one begins.`)
  return new Map()
}

function write(path: string, entries: Map<string, string>) {
  try {
    replaceFileSync(path, JSON.stringify(Object.fromEntries(entries)), 0o600)
  } catch (error) {
    // If the file can't be written, the ride goes on: the texts are still in memory, and the next change writes all of them.
    console.error(`${path} could not be written, so its latest change is lost at the next start: ${error}`)
  }
}
