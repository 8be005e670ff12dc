import type { FileSystem } from '../core/files/file-system'
import { logFolder, newTickId } from '../core/logging/log-files'
import type { Machine } from '../platform/machine'

const folder = 'AppDataZips'
/**
 * Files and folders with one of these words in their name don't get into the archive for support: they can be downloaded again, or are
 * packed separately.
 */
const excluded = [folder, 'Media', 'Workouts', logFolder]

/** Packs the member's data directory into an archive for support, which the next sync uploads. */
export class DataArchive {
  constructor(
    private readonly files: FileSystem,
    private readonly open: Machine['sqlite'],
  ) {}

  async pack(memberId: number): Promise<void> {
    const { files } = this
    const archive = `${folder}/${newTickId()}_${memberId}.zip`
    await files.mkdir(folder)
    // Delete files that an interrupted call has left.
    for (const name of await files.getFiles(folder)) if (name.endsWith('.temp')) await files.delete(`${folder}/${name}`)
    const names = (await files.getFiles('')).filter((name) => !excluded.some((part) => name.includes(part)))
    const databases = names.filter((name) => name.endsWith('.sqlite'))
    const copies = databases.map((name) => ({ name, path: `${archive}.${name}.temp` }))
    try {
      for (const { name, path } of copies) await this.#copyDatabase(name, path)
      const paths = (await files.exists(logFolder)) ? await files.getFilesNonLocked(logFolder) : []
      for (const name of names) {
        // Leave out the original databases and their journals: the archive gets copies that contain both.
        if (databases.some((database) => name.startsWith(database))) continue
        if (await files.isFile(name)) paths.push(await files.resolve(name))
        else for (const { path } of await files.readDirRecursivly(name, true)) paths.push(path)
      }
      const root = await files.resolve()
      const entries = paths.map((path) => ({ path, name: path.slice(root.length + 1).replaceAll('\\', '/') }))
      await files.pack(archive, [...copies, ...entries])
    } finally {
      for (const { path } of copies) if (await files.exists(path)) await files.delete(path)
    }
  }

  /** Makes the application delete all its data at the next start, except archives for support. The start looks for this file. */
  clearAtNextStart(): Promise<void> {
    return this.files.write('clear_app_data', '')
  }

  /** Copies a database while other processes may write to it. */
  async #copyDatabase(name: string, copy: string) {
    const database = await this.open(await this.files.resolve(name))
    try {
      await database.run([{ sql: 'VACUUM INTO ?', values: [await this.files.resolve(copy)] }])
    } finally {
      await database.close()
    }
  }
}
