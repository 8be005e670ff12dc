import type { CancellationToken } from '../http/cancellation'
import { type HttpClient, HttpError, type HttpResponse } from '../http/client'
import { SyncEndpoint } from './sync-endpoint'

/** Timeout in milliseconds for uploads and downloads of whole rides, which are large because they contain data for every second. */
export const rideTimeout = 90_000

export type WebRide = Record<string, any> & { Id: string }

export enum WorkoutRecordStatus {
  Settled = 0,
  Processing = 1,
  Deleted = 2,
}

const withSeconds = { additionalParams: 'i2=true' }

export class WorkoutRecordsEndpoint extends SyncEndpoint<WebRide> {
  constructor(http: HttpClient) {
    super(http, { path: 'v4/workoutrecords', batch: withSeconds, stubs: withSeconds })
  }

  /**
   * Uploads a ride. One with `OutsideInfo` was recorded elsewhere and came from the web service, so it isn't sent back: its body is
   * returned as the answer.
   */
  async put<Body extends { OutsideInfo?: unknown }>(body: Body, cancelToken?: CancellationToken): Promise<Body | { Updated: string }> {
    if (body.OutsideInfo) return body
    return (await this.http.put(this.path, body, { cancelToken, timeout: rideTimeout })).data
  }

  /** Changes details of a ride that the web service already has. */
  post(edits: { id: string }): Promise<HttpResponse<{ Updated: string; Tss: number }>> {
    return this.http.post(this.path, edits, { timeout: rideTimeout })
  }

  delete(id: string, cancelToken?: CancellationToken): Promise<void> {
    return this.deleteAt(`${this.path}?id=${encodeURIComponent(id)}`, { cancelToken, timeout: rideTimeout })
  }

  /** Returns how far the web service is with processing an uploaded ride; null when the ride is unknown or the request fails. */
  status(id: string, cancelToken?: CancellationToken): Promise<WorkoutRecordStatus | null> {
    return this.knownStatus(id, cancelToken).catch(() => null)
  }

  /**
   * Returns how far the web service is with processing a ride; null only for a ride that it has never had. Throws when the request fails.
   */
  async knownStatus(id: string, cancelToken?: CancellationToken): Promise<WorkoutRecordStatus | null> {
    try {
      const path = `${this.path}/${encodeURIComponent(id)}/status`
      return (await this.http.get(path, { cancelToken, uncached: true })).data.status
    } catch (error) {
      if (error instanceof HttpError && error.status === 404) return null
      throw error
    }
  }
}
