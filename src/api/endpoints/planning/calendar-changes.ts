import type { DateTime } from 'luxon'
import type { CancellationToken } from '../../http/cancellation'
import type { HttpClient } from '../../http/client'
import { AnnotationsEndpoint, type WebAnnotation } from './annotations'

/** A row of the member's calendar, such as a planned activity, as JSON of the web service. */
export type WebRecord = Record<string, any> & { Id: string }

/** All changes of the calendar that the web service has made because of one request, besides the requested change. */
export interface CalendarChangeSet {
  Activities?: WebRecord[] | { AddedOrModified: WebRecord[]; Deleted: string[] }
  Annotations: { AddedOrModified: WebAnnotation[]; Deleted?: string[] }
  Recurrences?: WebRecord[]
  /** The id of the plan that could be adapted to the change of the calendar. Absent, null or an id of zeros when there is none. */
  CustomPlanId?: string | null
  /** The error that kept the changed annotations, such as notes, from being fetched. The change of the calendar itself succeeded. */
  annotationsError?: unknown
}

/**
 * Fetches the calendar annotations that a request has changed, because the service's answer has only their ids, and puts them in place of
 * the ids.
 */
export async function replaceAnnotations<Changes extends CalendarChangeSet>(
  http: HttpClient,
  changes: Changes,
  cancelToken?: CancellationToken,
): Promise<Changes> {
  if (typeof changes !== 'object') throw new Error(`This is no change of the calendar: ${String(changes).slice(0, 200)}`)
  const named: { Id: string }[] = (changes.Annotations?.AddedOrModified as any) ?? []
  const ids = named.map(({ Id }) => Id)
  const { models, error } = ids.length ? await annotationsOf(http, ids, cancelToken) : { models: [] }
  return {
    ...changes,
    Annotations: { ...changes.Annotations, AddedOrModified: models },
    ...(error !== undefined && { annotationsError: error }),
  }
}

async function annotationsOf(http: HttpClient, ids: string[], cancelToken?: CancellationToken) {
  try {
    const { models, refused } = await new AnnotationsEndpoint(http).getBatch(ids, cancelToken)
    return { models, error: refused[0]?.error }
  } catch (error) {
    return { models: [], error }
  }
}

/** Formats a day for the web service: the date in the time's own zone, written as midnight UTC. */
export const midnight = (day: DateTime) => `${day.toISODate()}T00:00:00.000Z`
