import type { AppendHandle, FileSystem } from '../../../core/files/file-system'
import { restoreFile } from '../../helpers/replace-file'

const lineFeed = 10

/**
 * A file that grows by whole lines. A crash or a full disk may cut the last one short; nothing is ever added to such a half. A power
 * cut takes what was added in the last moments.
 */
export class LineFile {
  #isTorn = false
  #flushing?: Promise<void>

  private constructor(
    private readonly files: FileSystem,
    private readonly path: string,
    private readonly file: AppendHandle,
    /** In bytes, of all that is written as a whole. */
    private length: number,
  ) {}

  /** Creates the file if it isn't there. */
  static async open(files: FileSystem, path: string): Promise<LineFile> {
    await restoreFile(files, path)
    const content = (await files.exists(path)) ? await files.readRaw(path) : new Uint8Array()
    const length = content.lastIndexOf(lineFeed) + 1
    if (length < content.length) await files.truncate(path, length)
    return new LineFile(files, path, await files.openAppendHandle(path), length)
  }

  /** All of the lines, or none: then it fails. */
  async append(lines: readonly string[]): Promise<void> {
    const text = lines.map((line) => `${line}\n`).join('')
    try {
      if (this.#isTorn) await this.#mend()
      await this.file.append(text)
      this.length += new TextEncoder().encode(text).length
    } catch (error) {
      this.#isTorn = true
      // If that fails, too, the next call has to do it.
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

  /** Nobody waits for it with the next line: a busy disk may take seconds. What comes meanwhile is flushed with what follows. */
  #flush() {
    this.#flushing ??= this.file
      .flush()
      .catch((error) => console.error(`${this.path} can't be flushed:`, error))
      .finally(() => (this.#flushing = undefined))
  }

  async #mend() {
    await this.files.truncate(this.path, this.length)
    this.#isTorn = false
  }
}
