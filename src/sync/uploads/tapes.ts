import { DateTime } from 'luxon'
import type { CancellationToken } from '../../api/http/cancellation'
import { clockShift } from '../../api/http/clock'
import { MessageType } from '../../core/bus/message-type'
import { systemClock } from '../../core/clock'
import { groupBy } from '../../core/group-by'
import { trackedAction } from '../../core/tracked-action'
import type { WorkoutRecordRow } from '../../db/tables/rides'
import type { RunContext } from '../actions/run'
import { SyncContext } from '../actions/unit'
import { ChunkedUploader, chunkSize, UploadResult } from './chunked-upload'
import { isTape, TapeFolder, type TapeLedger, type TapeUploadState, uploadedName } from './tape-folder'
import { bestRide, inOrder, number, type Ride, rearmedAt, type Segment } from './tape-pairing'

const target = {
  path: 'v2/bletapes',
  maxSize: 201 * chunkSize,
  tag: 'BleTapeUpload',
  subject: 'tape uploader',
  isAccepted: (status: number) => status === 201,
}

const day = 86_400_000
const keptFor = 30 * day
/** Longest time in milliseconds from the planned end of a ride until it's saved. The sensors are recorded until then. */
const longestEnd = 7_200_000

interface SentRide extends Ride {
  ledger: TapeLedger
}

/** A tape, and the ride during which it was recorded. */
interface Pair {
  segment: Segment
  ride: SentRide
  /** Number of the tape among those of its ride. Undefined if all numbers of the ride are used up. */
  generation?: number
  state: TapeUploadState
}

/** Uploads tapes that were recorded during rides on this computer. Each run uploads one tape. */
export class BleTapeUploader extends SyncContext {
  readonly #folder: TapeFolder

  constructor(
    context: RunContext,
    private readonly clock = systemClock,
  ) {
    super(context)
    this.#folder = context.container.get(TapeFolder)
  }

  async execute(cancelToken: CancellationToken) {
    for (const id of this.context.settings.rideIds ?? []) await this.#folder.ensureLedger(id)
    const names = await this.#folder.names()
    const segments = await this.#closedSegments(names)
    const pairs = await this.#number(segments, await this.#ridesDuring(segments))
    const waiting = pairs.filter(({ generation, ride, state }) => generation !== undefined && !state.done.includes(ride.id))
    for (const pair of waiting) if (await this.#upload(pair, cancelToken)) return
    if (waiting.length === 0) await this.#tidyUp(names, segments, pairs)
  }

  async #closedSegments(names: readonly string[]): Promise<Segment[]> {
    const shift = clockShift()
    const segments: Segment[] = []
    for (const tape of names.filter(isTape)) {
      const sidecar = await this.#folder.sidecar(tape)
      if (!sidecar || sidecar.stopped_unix_ms === null) continue
      // Shifts the times of tapes to those of the web service's clock. Rides have such times, but tapes those of this computer's clock.
      segments.push({ tape, sidecar, startMs: sidecar.started_unix_ms + shift, endMs: sidecar.stopped_unix_ms + shift })
    }
    return inOrder(segments)
  }

  /** Finds the rides that were uploaded from this computer, each with the period in which its tapes were recorded. */
  async #ridesDuring(segments: readonly Segment[]): Promise<SentRide[]> {
    if (segments.length === 0) return []
    const low = DateTime.fromMillis(Math.min(...segments.map(({ startMs }) => startMs)) - day, { zone: 'utc' })
    const high = DateTime.fromMillis(Math.max(...segments.map(({ endMs }) => endMs)), { zone: 'utc' })
    const sent = { memberId: this.member.id, isSynchronized: true, isOutside: false, isDeleted: false }
    const rows = await this.context.dbContext.workoutRecords.repository.all({ filter: { ...sent, dateTime: { between: { low, high } } } })
    const rides: SentRide[] = []
    for (const ride of rows.map(rideOf).sort((one, other) => one.startMs - other.startMs || (one.id < other.id ? -1 : 1))) {
      const ledger = await this.#folder.ledger(ride.id)
      if (ledger) rides.push(await this.#limited({ ...ride, ledger }, segments))
    }
    return rides
  }

  /**
   * A new recording of the sensors begins only after a ride. So if one began during this ride, the ride counts as ended there. That time is
   * stored, as the tape that shows it may be deleted before the next run.
   */
  async #limited(ride: SentRide, segments: readonly Segment[]): Promise<SentRide> {
    const known = ride.ledger.endMs ?? Number.POSITIVE_INFINITY
    const limit = Math.min(known, rearmedAt(ride, segments) ?? known)
    const ledger = limit < known ? { ...ride.ledger, endMs: limit } : ride.ledger
    if (ledger !== ride.ledger) await this.#folder.saveLedger(ride.id, ledger)
    return { ...ride, ledger, endMs: Math.min(ride.endMs, limit - 1) }
  }

  async #number(segments: readonly Segment[], rides: readonly SentRide[]): Promise<Pair[]> {
    const byRide = groupBy(segments, (segment) => bestRide(segment, rides))
    const pairs: Pair[] = []
    for (const ride of rides) {
      const tapes = byRide.get(ride) ?? []
      const states = await Promise.all(tapes.map(({ tape }) => this.#folder.uploadState(tape)))
      const known = states.map(({ assignments }) => assignments[ride.id])
      const { numbers, next } = number(known, ride.ledger.next)
      if (next !== ride.ledger.next) await this.#folder.saveLedger(ride.id, { ...ride.ledger, next })
      for (const [at, segment] of tapes.entries()) {
        const state = states[at]!
        const generation = numbers[at]
        if (generation === undefined) this.log(`tape uploader: no generation assigned ${segment.tape} ${ride.id}`)
        else if (known[at] === undefined) {
          state.assignments[ride.id] = generation
          await this.#folder.saveUploadState(segment.tape, state)
        }
        pairs.push({ segment, ride, generation, state })
      }
    }
    return pairs
  }

  /** Uploads a tape. Answers whether the web service has it now. */
  async #upload({ segment: { tape }, ride, generation, state }: Pair, cancelToken: CancellationToken): Promise<boolean> {
    const fileName = uploadedName(ride.id, generation!)
    const status = await new ChunkedUploader(this.context, target).upload(this.#folder.pathOf(tape), fileName, cancelToken)
    const isThere = status === UploadResult.Success || status === UploadResult.AlreadyExists
    if (status !== UploadResult.InvalidResponse) await this.#folder.saveUploadState(tape, { ...state, done: [...state.done, ride.id] })
    const { messageBus } = this.context
    // Asks for another run for the next tape. More urgent sync jobs can run before it.
    await messageBus.publish(
      isThere ? { type: MessageType.BleTapeUpload, rideIds: [] } : trackedAction('BleTapeUploadFailed', { fileName, status }),
    )
    return isThere
  }

  async #tidyUp(names: readonly string[], segments: readonly Segment[], pairs: readonly Pair[]) {
    const limit = this.clock.now() - keptFor
    const paired = new Map(pairs.map((pair) => [pair.segment, pair]))
    for (const segment of segments) {
      const pair = paired.get(segment)
      const isOver = pair ? pair.state.done.includes(pair.ride.id) : segment.endMs < limit
      if (isOver) await this.#folder.remove(segment.tape)
    }
    await this.#folder.removeOrphans(names)
    const isRecording = names.filter(isTape).length > segments.length
    if (!isRecording && names.length > 0) await this.#folder.expireLedgers(limit)
  }
}

function rideOf({ id, dateTime, duration, updated }: WorkoutRecordRow): Ride {
  const startMs = dateTime.toMillis()
  const nominalEnd = startMs + duration.toMillis()
  return { id: id.toLowerCase(), startMs, endMs: Math.max(nominalEnd, Math.min(updated.toMillis(), nominalEnd + longestEnd)) }
}
