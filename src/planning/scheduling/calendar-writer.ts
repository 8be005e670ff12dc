import type { WebAnnotation } from '../../api/endpoints/planning/annotations'
import type { CalendarChangeSet } from '../../api/endpoints/planning/calendar-changes'
import type { RequestSender } from '../../api/request-sender'
import { describeError } from '../../core/logging/errors'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import { token } from '../../core/services'
import type { Keyed } from '../../db/repository'
import type { DbSet } from '../../db/sets'
import type { AnnotationRow } from '../../db/tables/annotations'
import type { CalendarRecurrenceRow, PlannedActivityRow } from '../../db/tables/planning'
import { runSerializedByKey } from '../../domain/helpers/timing'
import { readRecord } from '../../domain/web-records/fields'
import type { SyncRequests } from '../../members/sync-requests'
import type { AppDbContext } from '../context'
import { annotationFields, calendarRecurrenceFields, plannedActivityFields } from '../web-records'
import { storeAnswered } from './unanswered-changes'

export interface Notice {
  type: 'success' | 'error'
  /** Text of the notice, translated or still in English. */
  text: string
  onClose: () => void
  /** Text of the notice's button for what the member can do next. Without it there is no such button. */
  primaryActionText?: string
  primaryAction?: () => void
}

/** The banner at the top of the window, with a notice for the member. A new notice replaces the old one. */
export interface Notices {
  show(id: string, props: Notice): void
  hide(): void
}

export const INotices = token<Notices>('INotices')

/** Sends changes of the calendar to the web service, and stores its answers on this computer. */
export class CalendarWriter {
  constructor(
    private readonly db: Pick<AppDbContext, 'annotations' | 'calendarRecurrences' | 'plannedActivities'>,
    private readonly sender: RequestSender,
    private readonly sync: Pick<SyncRequests, 'syncFull'>,
    private readonly log: TaggedLogger,
  ) {}

  /**
   * Sends a change and stores the answer. Throws only if the web service refused the change or its answer was lost, not if the answer can't
   * be stored: a sync brings the rest. With `inBackground` the member isn't told when the service can't be reached.
   */
  async write<Answer>(
    request: () => Promise<Answer>,
    keep: (answer: Answer) => Promise<unknown> = (answer) => storeChanges(this.db, answer as CalendarChangeSet),
    inBackground = false,
  ): Promise<Answer> {
    const answer = await (inBackground ? this.#ask(request) : this.sender.send(() => this.#ask(request)))
    try {
      await keep(answer)
      const { annotationsError } = (answer ?? {}) as Partial<CalendarChangeSet>
      if (annotationsError !== undefined) throw annotationsError
    } catch (error) {
      this.log.logWithIndexing(`A change of the calendar was made, but isn't complete on this computer yet. ${describeError(error)}`)
      void this.sync.syncFull()
    }
    return answer
  }

  async #ask<Answer>(request: () => Promise<Answer>): Promise<Answer> {
    try {
      const answer = await request()
      if (typeof answer === 'string' && answer) throw new Error(`This is no answer of the web service: ${answer.slice(0, 200)}`)
      return answer
    } catch (error) {
      void this.sync.syncFull()
      throw error
    }
  }
}

/**
 * Makes changes of the same activity or series one after the other. If they ran at the same time, one could bring back what the other has
 * deleted. A change takes up to three requests, and each of them up to a minute if the web service doesn't answer.
 */
export const changeInTurn = <T>(what: string, change: () => Promise<T>): Promise<T> =>
  runSerializedByKey(what, change, { longestTurn: 180_000 })

/**
 * Sends a request again if the connection failed, but only once. Perhaps only the answer was lost, but saving or deleting something on the
 * calendar twice does no harm.
 */
export async function askAgain<T>(request: () => Promise<T>): Promise<T> {
  try {
    return await request()
  } catch (error) {
    const { status, code } = error as { status?: number; code?: string }
    if (status !== undefined || code === 'ECONNABORTED') throw error
    return request()
  }
}

/** Stores the changes of the calendar that the web service has answered. Items that it lists both as changed and as deleted stay. */
export async function storeChanges(
  db: Pick<AppDbContext, 'annotations' | 'calendarRecurrences' | 'plannedActivities'>,
  { Activities, Annotations, Recurrences }: Partial<CalendarChangeSet>,
): Promise<void> {
  const activities = Array.isArray(Activities) ? { AddedOrModified: Activities } : Activities
  await replace(db.plannedActivities, activities, (record) => readRecord<PlannedActivityRow>(plannedActivityFields, record))
  await replace(db.annotations, Annotations, annotationFrom)
  const series = (Recurrences ?? []).map((record) => readRecord<CalendarRecurrenceRow>(calendarRecurrenceFields, record))
  await db.calendarRecurrences.upsertBatch(series)
}

export const annotationFrom = (record: WebAnnotation) => readRecord<AnnotationRow>(annotationFields, record)

async function replace<R extends Keyed, WebRecord>(
  set: DbSet<R>,
  changes: { AddedOrModified?: WebRecord[]; Deleted?: R['id'][] } | undefined,
  read: (record: WebRecord) => Partial<R>,
) {
  const rows = (changes?.AddedOrModified ?? []).map(read)
  await storeAnswered(set, rows)
  const deleted = (changes?.Deleted ?? []).filter((id) => !rows.some((row) => row.id === id))
  if (deleted.length) await set.deleteByIdBatch(deleted)
}
