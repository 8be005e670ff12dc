import type { AppendHandle, FileSystem } from '../../../core/files/file-system'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import { restoreFile } from '../../helpers/replace-file'

const lineFeed = 10

/**
 * A file that only grows by whole lines. If a crash or a full disk cuts the last line short, the rest of it is removed before
 * more is written. A power failure may lose the lines of the last moments.
 */
export class LineFile {
  #isTorn = false
  #flushing?: Promise<void>

  private constructor(
    private readonly files: FileSystem,
    private readonly path: string,
    private readonly file: AppendHandle,
    /** Length in bytes of all lines that were written completely. */
    private length: number,
    private readonly log: Pick<TaggedLogger, 'log'>,
  ) {}

  /** Opens the file, or creates it if it doesn't exist. */
  static async open(files: FileSystem, path: string, log: Pick<TaggedLogger, 'log'>): Promise<LineFile> {
    await restoreFile(files, path)
    const content = (await files.exists(path)) ? await files.readRaw(path) : new Uint8Array()
    const length = content.lastIndexOf(lineFeed) + 1
    if (length < content.length) await files.truncate(path, length)
    return new LineFile(files, path, await files.openAppendHandle(path), length, log)
  }

  /** Writes all of the lines or, if it fails, none. */
  async append(lines: readonly string[]): Promise<void> {
    const text = lines.map((line) => `${line}\n`).join('')
    try {
      if (this.#isTorn) await this.#mend()
      await this.file.append(text)
      this.length += new TextEncoder().encode(text).length
    } catch (error) {
      this.#isTorn = true
      // If the file can't be shortened now, the next call does it.
      await this.#mend().catch(() => {})
      throw error
    }
    this.#flush()
  }

  async close(): Promise<void> {
    await this.#flushing
    this.#flush()
    await this.#flushing
    await this.file.close()
  }

  /**
   * Flushes in the background, since a busy disk may take seconds. Lines that are appended during a flush are covered by the
   * next one.
   */
  #flush() {
    this.#flushing ??= this.file
      .flush()
      .catch((error) => this.log.log(`${this.path} can't be flushed:`, error))
      .finally(() => (this.#flushing = undefined))
  }

  async #mend() {
    await this.files.truncate(this.path, this.length)
    this.#isTorn = false
  }
}
