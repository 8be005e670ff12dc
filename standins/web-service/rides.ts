import { ActivityProcessingStage, StressEstimateType } from '../../src/members/enums/activity'
import { rowsOf } from './collections'
import { asWritten, field, Refusal, type Resources } from './resource'
import type { Row, Store } from './store'
import type { Switches } from './switches'

enum RideStatus {
  Settled,
  Processing,
  Deleted,
}

/** What the service has done with a finished ride. Hosted pages know the ride by a number, applications by its id. */
export interface RideProcessed {
  id: number
  guid: string
  stage: ActivityProcessingStage
}

/** How long the service seems to work on an uploaded ride. */
const processingTime = 1000

/**
 * A ride is stored once and shown in two forms: as its record and, beside other sports, as an activity.
 * `processed` is told when the service is done with one.
 */
export class Rides {
  readonly #processing = new Map<string, NodeJS.Timeout>()

  constructor(
    private readonly store: Store,
    private readonly switches: () => Switches,
    private readonly processed: (member: number, ride: RideProcessed) => void,
  ) {}

  resources(): Resources {
    const { store, switches } = this
    const remove = (member: number, id: string) => this.#remove(member, id)
    return {
      'GET v4/workoutrecords': rowsOf(store, switches, ['ride'], asRecord),
      'PUT v4/workoutrecords': ({ member, body }) => this.#upload(member, body),
      'POST v4/workoutrecords': ({ member, body }) => {
        const { outsideWorkoutName, ...edits } = body
        const ride = this.#existing(member, field(body, 'id'))
        if (outsideWorkoutName !== undefined && ride.outsideInfo)
          edits.outsideInfo = { ...ride.outsideInfo, workoutName: outsideWorkoutName }
        const { updated, tss } = store.write('ride', member, withStress({ ...ride, ...edits, memberId: member }))
        return { updated, tss }
      },
      'DELETE v4/workoutrecords': ({ member, query }) => remove(member, query.id ?? ''),
      'GET v4/workoutrecords/{id}/status': ({ member, path }) => asWritten({ status: this.#status(member, path.id!) }),

      'GET v1/activities': rowsOf(store, switches, ['ride', 'activity'], asActivity),
      'GET v1/activities/{id}': ({ member, path }) => asActivity(this.#existing(member, path.id!)),
      'POST v1/activities/{id}': ({ member, path, body }) => this.#edit(member, path.id!, body),
      'DELETE v1/activities/{id}': ({ member, path }) => remove(member, path.id!),
    }
  }

  close() {
    for (const timer of this.#processing.values()) clearTimeout(timer)
  }

  #upload(member: number, body: any) {
    const id = field(body, 'id')
    const before = this.store.one('ride', member, id)
    const ride = this.store.write('ride', member, { ...rideOf(body, before), id, memberId: member })
    clearTimeout(this.#processing.get(id))
    const done = () => {
      this.#processing.delete(id)
      this.processed(member, { id: numberOf(id), guid: id, stage: ActivityProcessingStage.Created })
    }
    this.#processing.set(id, setTimeout(done, processingTime))
    return { id, updated: ride.updated, tss: ride.tss }
  }

  #status(member: number, id: string): RideStatus {
    if (this.store.wasRemoved('ride', member, id)) return RideStatus.Deleted
    this.#existing(member, id)
    return this.#processing.has(id) ? RideStatus.Processing : RideStatus.Settled
  }

  #existing(member: number, id: string): Row {
    const found = this.store.one('ride', member, id) ?? this.store.one('activity', member, id)
    if (!found) throw new Refusal(404, `There is no ride or activity "${id}"`)
    return found
  }

  #edit(member: number, id: string, body: any) {
    const { name, metrics = [], ...edits } = body
    const before = this.#existing(member, id)
    const collection = this.store.one('ride', member, id) ? 'ride' : 'activity'
    if (name !== undefined) edits.externalName = name
    this.store.write(collection, member, { ...before, ...edits, id: before.id })
    const metricIds = this.store.stubs('activityMetric', member).map((stub) => stub.id)
    const stored = this.store.read('activityMetric', member, metricIds)
    return {
      metrics: metrics.map(({ type, value, parameters = '' }: { type: number; value: number; parameters?: string }) => {
        const old = stored.find((metric) => metric.activityId === id && metric.type === type)
        // Clients keep a metric by its id, and a member has few: numbers are counted up for each of them.
        const metricId = old?.id ?? Math.max(0, ...stored.map((metric) => Number(metric.id))) + 1
        const metric = this.store.write('activityMetric', member, { ...old, id: metricId, activityId: id, type, value, parameters })
        if (!old) stored.push(metric)
        return metric
      }),
    }
  }

  #remove(member: number, id: string) {
    const removed = this.store.remove('ride', member, id) || this.store.remove('activity', member, id)
    if (!removed && !this.store.wasRemoved('ride', member, id)) throw new Refusal(404, `There is no ride or activity "${id}"`)
    clearTimeout(this.#processing.get(id))
    this.#processing.delete(id)
    if (removed) this.processed(member, { id: numberOf(id), guid: id, stage: ActivityProcessingStage.Deleted })
  }
}

export const numberOf = (id: string) => Number.parseInt(id.slice(0, 8), 16)

/** From what is uploaded to what is given back: the same figures under other names. */
function rideOf({ package: uploaded, ...body }: any, before?: Row) {
  const data = uploaded && {
    workoutFilePoints: uploaded.workoutFilePoints,
    extendIntervals: uploaded.extendIntervals,
    workoutDataPoints: uploaded.dataList?.map((point: any) => ({
      t: point._ticks,
      c: point.cadence,
      d: point.distance,
      h: point.hRate,
      w: point.watts,
      s: point.kmh,
      a: point.targetData,
      time: point.time,
      status: point.status,
      rr: point.rrIntervals,
    })),
  }
  return {
    ...before,
    ...body,
    data: data ?? before?.data ?? null,
    outsideInfo: before?.outsideInfo ?? null,
    duration: secondsOf(body.duration),
    activeDuration: body.activeDuration == null ? null : secondsOf(body.activeDuration),
  }
}

const asRecord = (ride: Row) => ({ ...ride, duration: durationText(ride.duration) })

function asActivity({
  activityType,
  memberId,
  motivation,
  failed,
  failReason,
  plannedActivityIdToAssociate,
  recommendationReason,
  ...ride
}: Row) {
  return { externalName: null, externalSource: null, isExternal: false, weight: null, ...ride, type: activityType ?? ride.type }
}

/** Reads "dd:hh:mm:ss.SSS", in which applications send durations. */
function secondsOf(text: string): number {
  const parts = String(text).split(':').map(Number)
  if (parts.length !== 4 || parts.some(Number.isNaN)) throw new Refusal(400, `"${text}" is no duration like 00:01:30:00.000`)
  const [days, hours, minutes, seconds] = parts as [number, number, number, number]
  return ((days * 24 + hours) * 60 + minutes) * 60 + seconds
}

/** Hours, minutes and seconds; from a day on as ISO 8601. */
function durationText(seconds: number): string {
  return seconds < 86_400 ? new Date(seconds * 1000).toISOString().slice(11, 23) : `PT${seconds}S`
}

/** The stress score that a ride has after an edit: the member's own figure, or that of its power at its FTP. */
function withStress(ride: Row): Row {
  const { stressEstimateType, stressEstimateValue, normalizedPower, ftp, tss } = ride
  const hours = (ride.activeDuration ?? ride.duration) / 3600
  if (stressEstimateType === StressEstimateType.Uir)
    return { ...ride, tss: Math.round(100 * hours * (0.5 + 0.05 * stressEstimateValue) ** 2) }
  if (stressEstimateType && stressEstimateValue != null) return { ...ride, tss: stressEstimateValue }
  return { ...ride, tss: ftp && normalizedPower ? Math.round(100 * hours * (normalizedPower / ftp) ** 2) : tss }
}
