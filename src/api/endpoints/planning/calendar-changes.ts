import type { DateTime } from 'luxon'
import type { CancellationToken } from '../../http/cancellation'
import type { HttpClient } from '../../http/client'
import { AnnotationsEndpoint, type WebAnnotation } from './annotations'

/** Of a planned activity or a series. */
export type WebRecord = Record<string, any> & { Id: string }

/** What else the service has changed on the calendar. */
export interface CalendarChangeSet {
  Activities?: WebRecord[] | { AddedOrModified: WebRecord[]; Deleted: string[] }
  Annotations: { AddedOrModified: WebAnnotation[]; Deleted?: string[] }
  Recurrences?: WebRecord[]
  /** The plan that could be adapted to the change. Nothing, or only zeros, when there's none. */
  CustomPlanId?: string | null
  /** Why annotations are missing. The change itself was made. */
  annotationsError?: unknown
}

/** The service names changed annotations only by their ids. Here they take the place of the ids. */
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

/** A day as the service takes it, which is the date that the time shows in its own zone. */
export const midnight = (day: DateTime) => `${day.toISODate()}T00:00:00.000Z`
