// The folder "ble-tapes", in which a separate program records what sensors send during rides. Both programs rely on these names:
//
//   capture-SESSION-0002.ndjson.gz       a tape, with "-01" and so on in its name if a long recording was split;
//   capture-SESSION-0002.json            what the recorder writes about the tape, such as its start and end;
//   capture-SESSION-0002.upload.json     to which rides the tape belongs, and whether it was uploaded;
//   RIDE.activity.json                   a note that the ride with this id was uploaded from this computer.
import type { FileSystem } from '../../core/files/file-system'
import { describeErrorMessage } from '../../core/logging/errors'
import type { TaggedLogger } from '../../core/logging/tagged-logger'

/** What the recorder writes about a tape. Times are those of the computer's clock, in milliseconds since 1970. */
export interface TapeSidecar {
  v: 1
  session_id: string
  /** Number of the recording. It starts anew with each start of the recorder, and rises each time a recording begins. */
  generation: number
  started_unix_ms: number
  /** Time at which the tape ended. Null while it's still being recorded. */
  stopped_unix_ms: number | null
  /** Why the recording ended. "re-arm" means that a new recording has begun. */
  stop_reason: string | null
}

export interface TapeUploadState {
  /** Rides to which the tape belongs, by their id. The value is the tape's number among those of the ride. */
  assignments: Record<string, number>
  /** Ids of those rides for which the tape has been uploaded or needn't be. */
  done: string[]
}

export interface TapeLedger {
  /** Number for the ride's next tape. */
  next: number
  /** Time in milliseconds since 1970. Tapes recorded after it belong to another ride. */
  endMs?: number
}

export const maxGeneration = 9999

const folder = 'ble-tapes'
const ending = '.ndjson.gz'
const ledgerEnding = '.activity.json'

export const isTape = (name: string) => name.startsWith('capture-') && name.endsWith(ending)
export const isRideId = (id: string) => /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/.test(id.toLowerCase())
export const numbered = (generation: number) => String(generation).padStart(4, '0')
/** Name that the web service gives to a tape of a ride. */
export const uploadedName = (rideId: string, generation: number) => `${rideId}-${numbered(generation)}${ending}`

const withoutEnding = (tape: string) => tape.slice(0, -ending.length)
const sidecarOf = (tape: string) => `${withoutEnding(tape)}.json`
const stateOf = (tape: string) => `${withoutEnding(tape)}.upload.json`

export class TapeFolder {
  constructor(
    private readonly fileSystem: FileSystem,
    private readonly log: TaggedLogger,
  ) {}

  /** Names of all files in the folder of tapes; empty if that doesn't exist. */
  async names(): Promise<string[]> {
    return (await this.fileSystem.exists(folder)) ? this.fileSystem.getFiles(folder) : []
  }

  pathOf(name: string): string {
    return `${folder}/${name}`
  }

  /** What the recorder has written about a tape. Undefined if it has written nothing, or if the file is damaged. */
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

  /** What this computer knows about the tapes of a ride. Undefined if the ride wasn't uploaded from this computer. */
  async ledger(rideId: string): Promise<TapeLedger | undefined> {
    if (!(await this.fileSystem.exists(this.pathOf(rideId + ledgerEnding)))) return undefined
    const record = await this.#read(rideId + ledgerEnding)
    const { next, endMs } = record?.v === 1 ? (record as Partial<TapeLedger>) : {}
    return { next: isCount(next) && next >= 1 && next <= maxGeneration + 1 ? next : 1, ...(isCount(endMs) && { endMs }) }
  }

  saveLedger(rideId: string, ledger: TapeLedger): Promise<void> {
    return this.#write(rideId + ledgerEnding, ledger)
  }

  /** Notes that a ride was uploaded from this computer. Only then are its tapes uploaded, too. */
  async ensureLedger(rideId: string): Promise<void> {
    const id = rideId.toLowerCase()
    if (!isRideId(id)) return this.log.log('tape uploader: skipping an unusable ride id', { id: rideId })
    const hasFolder = await this.fileSystem.exists(folder)
    if (hasFolder && !(await this.ledger(id))) await this.saveLedger(id, { next: 1 })
  }

  async remove(tape: string): Promise<void> {
    for (const name of [tape, sidecarOf(tape), stateOf(tape)]) await this.#remove(name)
  }

  /**
   * Deletes files that describe a tape which no longer exists. A file about a running recording stays, as it may be written before the tape
   * itself.
   */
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

  /** Deletes notes about rides that were last changed before this time. */
  async expireLedgers(before: number): Promise<void> {
    for (const { path, date } of await this.fileSystem.getFilesWithDate(folder))
      if (path.endsWith(ledgerEnding) && date!.getTime() < before) await this.fileSystem.delete(path)
  }

  async #remove(name: string) {
    const path = this.pathOf(name)
    if (await this.fileSystem.exists(path)) await this.fileSystem.delete(path)
  }

  /** Reads a JSON file in the folder of tapes. Undefined if it's missing or damaged. */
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
