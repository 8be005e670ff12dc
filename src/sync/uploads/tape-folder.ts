// The folder "ble-tapes". Its names and records are shared with the capture recorder, which is another program:
//
//   capture-SESSION-0002.ndjson.gz       a tape: what the sensors sent; "-01" and so on where it was split
//   capture-SESSION-0002.json            its sidecar, from the recorder
//   capture-SESSION-0002.upload.json     how far its upload is
//   RIDE.activity.json                   the ledger of a ride that was sent from this computer
import type { FileSystem } from '../../core/files/file-system'
import { describeErrorMessage } from '../../core/logging/errors'
import type { TaggedLogger } from '../../core/logging/tagged-logger'

/** Description of a tape. Times are those of the computer's clock, in milliseconds since 1970. */
export interface TapeSidecar {
  v: 1
  session_id: string
  /** Number of the recording within its session. It rises each time the recorder is armed. */
  generation: number
  started_unix_ms: number
  /** Null while the tape is being recorded. */
  stopped_unix_ms: number | null
  /** "re-arm" if recording stopped because a new recording began. */
  stop_reason: string | null
}

export interface TapeUploadState {
  /** Number of the tape within each ride to which it was assigned. */
  assignments: Record<string, number>
  /** Ids of rides for which the tape needn't be uploaded any more. */
  done: string[]
}

export interface TapeLedger {
  /** Number for the ride's next tape. */
  next: number
  /** Time in milliseconds from which on tapes belong to another ride. */
  endMs?: number
}

export const maxGeneration = 9999

const folder = 'ble-tapes'
const ending = '.ndjson.gz'
const ledgerEnding = '.activity.json'

export const isTape = (name: string) => name.startsWith('capture-') && name.endsWith(ending)
export const isRideId = (id: string) => /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/.test(id.toLowerCase())
export const numbered = (generation: number) => String(generation).padStart(4, '0')
/** Name of a ride's tape at the web service. */
export const uploadedName = (rideId: string, generation: number) => `${rideId}-${numbered(generation)}${ending}`

const withoutEnding = (tape: string) => tape.slice(0, -ending.length)
const sidecarOf = (tape: string) => `${withoutEnding(tape)}.json`
const stateOf = (tape: string) => `${withoutEnding(tape)}.upload.json`

export class TapeFolder {
  constructor(
    private readonly fileSystem: FileSystem,
    private readonly log: TaggedLogger,
  ) {}

  /** Names of all files; empty if the folder doesn't exist. */
  async names(): Promise<string[]> {
    return (await this.fileSystem.exists(folder)) ? this.fileSystem.getFiles(folder) : []
  }

  pathOf(name: string): string {
    return `${folder}/${name}`
  }

  /** Description of a tape. Undefined if the recorder hasn't written one, or if it's damaged. */
  async sidecar(tape: string): Promise<TapeSidecar | undefined> {
    const record = await this.#read(sidecarOf(tape))
    return isSidecar(record) ? record : undefined
  }

  async uploadState(tape: string): Promise<TapeUploadState> {
    const record = await this.#read(stateOf(tape))
    const { assignments, done } = record?.v === 1 ? (record as Partial<TapeUploadState>) : {}
    const isNumbered = ([, generation]: [string, unknown]) => isCount(generation) && generation >= 1 && generation <= maxGeneration
    return {
      assignments: Object.fromEntries(Object.entries(assignments ?? {}).filter(isNumbered)),
      done: Array.isArray(done) ? done.filter((id) => typeof id === 'string') : [],
    }
  }

  saveUploadState(tape: string, state: TapeUploadState): Promise<void> {
    return this.#write(stateOf(tape), state)
  }

  /** Ledger of a ride. Undefined if the ride wasn't sent from this computer. */
  async ledger(rideId: string): Promise<TapeLedger | undefined> {
    if (!(await this.fileSystem.exists(this.pathOf(rideId + ledgerEnding)))) return undefined
    const record = await this.#read(rideId + ledgerEnding)
    const { next, endMs } = record?.v === 1 ? (record as Partial<TapeLedger>) : {}
    return { next: isCount(next) && next >= 1 && next <= maxGeneration + 1 ? next : 1, ...(isCount(endMs) && { endMs }) }
  }

  saveLedger(rideId: string, ledger: TapeLedger): Promise<void> {
    return this.#write(rideId + ledgerEnding, ledger)
  }

  /** Records that the ride was sent from this computer, so that its tapes will be uploaded. */
  async ensureLedger(rideId: string): Promise<void> {
    const id = rideId.toLowerCase()
    if (!isRideId(id)) return this.log.log('tape uploader: skipping an unusable ride id', { id: rideId })
    const hasFolder = await this.fileSystem.exists(folder)
    if (hasFolder && !(await this.ledger(id))) await this.saveLedger(id, { next: 1 })
  }

  async remove(tape: string): Promise<void> {
    for (const name of [tape, sidecarOf(tape), stateOf(tape)]) await this.#remove(name)
  }

  /** Removes files whose tape is gone. The description of a running recording stays, as it may be written before its tape. */
  async removeOrphans(names: readonly string[]): Promise<void> {
    const belonging = new Set(names.filter(isTape).flatMap((tape) => [sidecarOf(tape), stateOf(tape)]))
    const orphans = names.filter((name) => name.startsWith('capture-') && name.endsWith('.json') && !belonging.has(name))
    for (const name of orphans) {
      const record = await this.#read(name)
      const isOver = name.endsWith('.upload.json') || (isSidecar(record) && record.stopped_unix_ms !== null)
      if (!isOver) continue
      this.log.log('tape uploader: removing an orphaned sibling', { name })
      await this.#remove(name)
    }
  }

  /** Removes ledgers that were last changed before this time. */
  async expireLedgers(before: number): Promise<void> {
    for (const { path, date } of await this.fileSystem.getFilesWithDate(folder))
      if (path.endsWith(ledgerEnding) && date!.getTime() < before) await this.fileSystem.delete(path)
  }

  async #remove(name: string) {
    const path = this.pathOf(name)
    if (await this.fileSystem.exists(path)) await this.fileSystem.delete(path)
  }

  /** Reads a record. Undefined if its file is missing or damaged. */
  async #read(name: string): Promise<Record<string, unknown> | undefined> {
    const path = this.pathOf(name)
    if (!(await this.fileSystem.exists(path))) return undefined
    try {
      return JSON.parse(await this.fileSystem.read(path)) ?? undefined
    } catch (error) {
      this.log.log('tape uploader: read failed', { path, message: describeErrorMessage(error) })
      return undefined
    }
  }

  #write(name: string, record: object) {
    return this.fileSystem.write(this.pathOf(name), JSON.stringify({ v: 1, ...record }))
  }
}

const isCount = (value: unknown): value is number => Number.isSafeInteger(value) && (value as number) >= 0
const isTextOrNull = (value: unknown) => value === null || typeof value === 'string'

function isSidecar(record: any): record is TapeSidecar {
  return (
    record?.v === 1 &&
    typeof record.session_id === 'string' &&
    isCount(record.generation) &&
    isCount(record.started_unix_ms) &&
    (record.stopped_unix_ms === null || isCount(record.stopped_unix_ms)) &&
    isTextOrNull(record.stop_reason)
  )
}
