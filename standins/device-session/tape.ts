import { createWriteStream, mkdirSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { constants, createGzip } from 'node:zlib'

/**
 * Describes the recording of device messages that the application wants. The application sends a new description after each ride, so that
 * each ride has recordings of its own.
 */
export interface Arming {
  dir: string
  sessionId: string
  generation: number
  appVersion: string
}

/**
 * Records the messages between devices and application in a compressed file, one line of JSON each. A second file beside it describes the
 * recording.
 */
export class Tape {
  // Each line is written to the disk at once, so that the recording can be read to its last second even if this process was killed.
  readonly #lines = createGzip({ flush: constants.Z_SYNC_FLUSH })
  readonly #written: Promise<void>
  readonly #description: string
  readonly #facts: { v: 1; session_id: string; generation: number; started_unix_ms: number }

  constructor({ dir, sessionId, generation, appVersion }: Arming) {
    const started = Date.now()
    const path = join(dir, `capture-${sessionId}-${String(generation).padStart(4, '0')}`)
    this.#description = `${path}.json`
    this.#facts = { v: 1, session_id: sessionId, generation, started_unix_ms: started }
    mkdirSync(dir, { recursive: true })
    this.#describe(null, null)
    this.#written = pipeline(this.#lines, createWriteStream(`${path}.ndjson.gz`))
    // An error while writing the file is reported by `close`, so it's ignored here.
    this.#written.catch(() => {})
    this.record('armed', { appVersion })
  }

  record(kind: string, data: object) {
    if (this.#lines.writable) this.#lines.write(`${JSON.stringify({ at: Date.now(), kind, ...data })}\n`)
  }

  /** Completes the recording's file, and only then marks it as complete in the file that describes it. */
  async close(reason: string) {
    const stopped = Date.now()
    this.#lines.end()
    await this.#written
    this.#describe(stopped, reason)
  }

  #describe(stopped: number | null, reason: string | null) {
    const half = `${this.#description}.tmp`
    writeFileSync(half, JSON.stringify({ ...this.#facts, stopped_unix_ms: stopped, stop_reason: reason }))
    renameSync(half, this.#description)
  }
}
