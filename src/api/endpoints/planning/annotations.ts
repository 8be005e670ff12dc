import type { CancellationToken } from '../../http/cancellation'
import type { HttpClient } from '../../http/client'
import { type Id, idsQuery, SyncEndpoint } from '../sync-endpoint'

export type WebAnnotation = Record<string, any> & { id: string }

/** Notes, time off, and the marks that plans and stage races add to the calendar. */
export class AnnotationsEndpoint extends SyncEndpoint<WebAnnotation> {
  constructor(http: HttpClient) {
    super(http, { path: 'v4/annotations', batch: { camelCase: true } })
  }

  /**
   * Saves an annotation. For time off, the answer also has the planned activities of these days, and the custom plan that could be adapted.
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

  /** Deletes all annotations of this type that belong to the plan. */
  async deleteGroupedAnnotations(groupId: string, typeId: number, cancelToken?: CancellationToken): Promise<void> {
    await this.deleteAt(`${this.path}?groupId=${encodeURIComponent(groupId)}&typeId=${typeId}`, { cancelToken })
  }
}
