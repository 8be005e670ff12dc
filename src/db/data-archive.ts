import type { FileSystem } from '../core/files/file-system'
import { logFolder, newTickId } from '../core/logging/log-files'
import type { Machine } from '../platform/machine'

const folder = 'AppDataZips'
/** Whatever has one of these in its name can be had again, or is packed by itself. */
const excluded = [folder, 'Media', 'Workouts', logFolder]

/** Packs the data directory for support, in an archive that the next sync uploads. */
export class DataArchive {
  constructor(
    private readonly files: FileSystem,
    private readonly open: Machine['sqlite'],
  ) {}

  async pack(memberId: number): Promise<void> {
    const { files } = this
    const archive = `${folder}/${newTickId()}_${memberId}.zip`
    await files.mkdir(folder)
    // Left by a backup that was cut off.
    for (const name of await files.getFiles(folder)) if (name.endsWith('.temp')) await files.delete(`${folder}/${name}`)
    const names = (await files.getFiles('')).filter((name) => !excluded.some((part) => name.includes(part)))
    const databases = names.filter((name) => name.endsWith('.sqlite'))
    const copies = databases.map((name) => ({ name, path: `${archive}.${name}.temp` }))
    try {
      for (const { name, path } of copies) await this.#copyDatabase(name, path)
      const paths = (await files.exists(logFolder)) ? await files.getFilesNonLocked(logFolder) : []
      for (const name of names) {
        // The copies hold what is in the databases' journals.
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

  /** All but the archives. The next start looks for this file. */
  clearAtNextStart(): Promise<void> {
    return this.files.write('clear_app_data', '')
  }

  /** Other processes may be writing to it. */
  async #copyDatabase(name: string, copy: string) {
    const database = await this.open(await this.files.resolve(name))
    try {
      await database.run([{ sql: 'VACUUM INTO ?', values: [await this.files.resolve(copy)] }])
    } finally {
      await database.close()
    }
  }
}
