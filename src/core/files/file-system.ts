import { machine } from '../../platform/machine'
import type { Block, Encoding, FileFacts, Files, OpenFile, PackedFile } from '../../platform/node/files'
import { DefaultLogger } from '../logging/default-logger'
import type { TaggedLogger } from '../logging/tagged-logger'

/** The content of a file. Text is written as UTF-8, several blocks one after the other. */
export type FileData = Block | Iterable<Block> | AsyncIterable<Block>

/**
 * Reads and writes the application's files by their path below the data directory. An absolute path is used as it is; an empty one means
 * the data directory itself. Works in pages, too; `NodeFileSystem` adds synchronous calls.
 */
export class FileSystem {
  static readonly encoding = 'utf8'

  constructor(
    protected readonly files: Files = machine.files,
    private readonly log: TaggedLogger = new DefaultLogger('FileSystem'),
  ) {}

  getGlimmerFennDataPath() {
    return this.files.root
  }

  resolve(path = ''): Promise<string> {
    return this.files.resolve(path)
  }

  exists(path: string): Promise<boolean> {
    return this.files.stat(path).then(
      () => true,
      () => false,
    )
  }

  async isFile(path: string): Promise<boolean> {
    return (await this.files.stat(path)).isFile
  }

  async getLength(path: string): Promise<number> {
    return (await this.files.stat(path)).size
  }

  mkdir(path: string): Promise<void> {
    return this.files.makeFolder(path)
  }

  read(path: string): Promise<string> {
    return this.files.readText(path)
  }

  readRaw(path: string): Promise<Uint8Array> {
    return this.files.read(path)
  }

  /** Reads `length` bytes of the file, beginning at `position`: fewer when the file ends before, none when it can't be read. */
  readFileFromOffset(path: string, position: number, length: number): Promise<Uint8Array> {
    return this.files.read(path, { position, length }).catch((error) => {
      console.error('Error reading file:', error)
      return new Uint8Array()
    })
  }

  readOffset(path: string, length: number, position: number, encoding: Encoding = FileSystem.encoding): Promise<string> {
    return this.files.readText(path, encoding, { position, length }).catch((error) => {
      console.error('Error reading file:', error)
      return ''
    })
  }

  /** Replaces the file's whole content. Creates missing folders. */
  async write(path: string, data: FileData): Promise<void> {
    await this.files.write(path, await allBlocks(data))
  }

  /** Appends data to the file. Creates the file and its folders when they are missing. */
  async append(path: string, data: FileData): Promise<void> {
    await this.files.append(path, await allBlocks(data))
  }

  /** Opens a file to which texts are often appended. Each text is written whole, in the order of the calls. */
  async openAppendHandle(path: string): Promise<AppendHandle> {
    const file = await this.files.open(path, 'a')
    return { append: file.write, flush: file.flush, close: file.close }
  }

  /** Writes data to the file block by block, because it's too large for the memory. */
  async writeWithStream(path: string, data: FileData, mode: 'w' | 'a'): Promise<void> {
    const file = await this.files.open(path, mode)
    try {
      for await (const block of blocksOf(data)) await file.write(block)
    } finally {
      await file.close()
    }
  }

  /** Writes a zip archive. It gets its final name only when it's complete. */
  pack(archive: string, entries: readonly PackedFile[]): Promise<void> {
    return this.files.pack(archive, entries)
  }

  /** Cuts the file after `length` bytes. */
  truncate(path: string, length: number): Promise<void> {
    return this.files.truncate(path, length)
  }

  copyFile(from: string, to: string): Promise<void> {
    return this.files.copy(from, to)
  }

  rename(from: string, to: string): Promise<void> {
    return this.files.rename(from, to)
  }

  /** Deletes the file. Returns false instead of throwing when that fails. */
  async delete(path: string): Promise<boolean> {
    try {
      await this.files.remove(path)
      return true
    } catch (error) {
      this.log.log('unlink failed:', error)
      return false
    }
  }

  /** Deletes a file of the data directory. Even a path with a leading "/" is taken as relative to this directory. */
  unlink(path: string): Promise<void> {
    return this.files.remove(`./${path}`)
  }

  /** Returns the names of all files and folders in the folder, without their paths. */
  getFiles(folder: string): Promise<string[]> {
    return this.files.names(folder)
  }

  /** Returns the absolute paths of all files in the folder and its subfolders, except those that another program has locked. */
  getFilesNonLocked(folder: string): Promise<string[]> {
    return this.files.walk(folder, 'writable')
  }

  async readDirRecursivly(folder: string, skipDates = false): Promise<{ path: string; stats?: FileFacts }[]> {
    const paths = await this.files.walk(folder)
    if (skipDates) return paths.map((path) => ({ path }))
    const found = await Promise.all(paths.map(async (path) => ({ path, stats: await this.files.stat(path).catch(() => undefined) })))
    return found.filter(({ stats }) => stats) // Files that were deleted meanwhile are left out.
  }

  /** Returns the path of every file in the folder and its subfolders, with the time of its last change unless `skipDates` is set. */
  async getFilesWithDate(folder: string, skipDates = false): Promise<{ path: string; date?: Date }[]> {
    const found = await this.readDirRecursivly(folder, skipDates)
    return found.map(({ path, stats }) => ({ path, date: stats && new Date(stats.changed) }))
  }
}

export interface AppendHandle {
  append(text: string): Promise<void>
  flush: OpenFile['flush']
  close: OpenFile['close']
}

const isBlock = (data: FileData): data is Block => typeof data === 'string' || data instanceof Uint8Array
const blocksOf = (data: FileData) => (isBlock(data) ? [data] : data)

async function allBlocks(data: FileData): Promise<Block[]> {
  const blocks: Block[] = []
  for await (const block of blocksOf(data)) blocks.push(block)
  return blocks
}
