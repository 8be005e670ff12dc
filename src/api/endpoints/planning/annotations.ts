import type { CancellationToken } from '../../http/cancellation'
import type { HttpClient } from '../../http/client'
import { type Id, idsQuery, SyncEndpoint } from '../sync-endpoint'

export type WebAnnotation = Record<string, any> & { id: string }

/** Reads and writes the calendar's annotations: notes, time off, and the marks of plans and stage races. */
export class AnnotationsEndpoint extends SyncEndpoint<WebAnnotation> {
  constructor(http: HttpClient) {
    super(http, { path: 'v4/annotations', batch: { camelCase: true } })
  }

  /**
   * Saves a calendar annotation, such as a note. For time off, the answer also has the planned activities of these days, and the custom
   * plan that could be adapted to it.
   */
  async put(
    annotation: object,
    cancelToken?: CancellationToken,
  ): Promise<{ annotation: WebAnnotation; activities: { id: string }[]; customPlanId: string | null }> {
    return (await this.http.put(this.path, annotation, { camelCase: true, cancelToken })).data
  }

  async delete(ids: Id | readonly Id[], cancelToken?: CancellationToken): Promise<void> {
    await this.deleteAt(`${this.path}?${idsQuery([ids].flat())}`, { cancelToken })
  }

  /** Deletes all calendar annotations of this type that belong to the plan `groupId`. */
  async deleteGroupedAnnotations(groupId: string, typeId: number, cancelToken?: CancellationToken): Promise<void> {
    await this.deleteAt(`${this.path}?groupId=${encodeURIComponent(groupId)}&typeId=${typeId}`, { cancelToken })
  }
}
