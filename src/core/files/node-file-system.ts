/*
 * Resolves paths below the data directory and passes them to blocking `node:fs` calls, whose
 * exceptions reach the caller. `resolveSync` is the shared first step; writing and appending also
 * let it create missing parent folders.
 */
import * as fs from 'node:fs'
import { dirname } from 'node:path'
import { replaceFileSync, resolveUnder } from '../../platform/node/files'
import { FileSystem } from './file-system'

/** Reads and writes the application's files in Node processes, where it also offers synchronous calls. */
export class NodeFileSystem extends FileSystem {
  resolveSync(path: string, ensureParent = true): string {
    const resolved = resolveUnder(this.files.root, path)
    if (ensureParent) fs.mkdirSync(dirname(resolved), { recursive: true })
    return resolved
  }

  /**
   * The "./" makes even "/log" relative to the data directory, and an empty path means that
   * directory. With `underDataDirectory` false, `path` goes to Node as it is.
   */
  existsSync(path = '', underDataDirectory = true): boolean {
    return fs.existsSync(underDataDirectory ? this.resolveSync(`./${path}`, false) : path)
  }

  readSync(path: string): string {
    return fs.readFileSync(this.resolveSync(path, false), FileSystem.encoding)
  }

  readRawSync(path: string): Uint8Array {
    return fs.readFileSync(this.resolveSync(path, false))
  }

  /** Replaces the whole file. */
  writeSync(path: string, data: string | Uint8Array) {
    replaceFileSync(this.resolveSync(path), data)
  }

  appendSync(path: string, data: string | Uint8Array) {
    fs.appendFileSync(this.resolveSync(path), data)
  }

  /**
   * The target's folder must exist already, because `false` keeps `resolveSync` from creating it.
   */
  copyFileSync(from: string, to: string) {
    fs.copyFileSync(this.resolveSync(from, false), this.resolveSync(to, false))
  }

  renameSync(from: string, to: string) {
    fs.renameSync(this.resolveSync(from, false), this.resolveSync(to, false))
  }

  unlinkSync(path: string) {
    fs.unlinkSync(this.resolveSync(`./${path}`, false))
  }
}
