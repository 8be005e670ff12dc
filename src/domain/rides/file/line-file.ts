import type { AppendHandle, FileSystem } from '../../../core/files/file-system'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import { restoreFile } from '../../helpers/replace-file'

const lineFeed = 10

/**
 * A text file to which only whole lines are added. If a crash or a full disk cuts the last line short, the rest of it is removed before
 * more is written. A power failure may lose the lines of the last moments.
 */
export class LineFile {
  #isTorn = false
  #flushing?: Promise<void>

  private constructor(
    private readonly files: FileSystem,
    private readonly path: string,
    private readonly file: AppendHandle,
    /** Length of the file in bytes, without a last line that was only written in part. */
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

  /** Appends the lines to the file. If that fails, none of them is added. */
  async append(lines: readonly string[]): Promise<void> {
    const text = lines.map((line) => `${line}\n`).join('')
    try {
      if (this.#isTorn) await this.#mend()
      await this.file.append(text)
      this.length += new TextEncoder().encode(text).length
    } catch (error) {
      this.#isTorn = true
      // Removes the incomplete line from the file. If that fails now, the next call does it.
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
   * Makes sure that the lines are on the disk, without waiting for it: a busy disk may take seconds. Lines that arrive meanwhile are
   * covered by the next call.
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
