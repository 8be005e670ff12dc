import type { CancellationToken } from '../http/cancellation'
import type { HttpClient, HttpResponse } from '../http/client'
import { ApiEndpoint, idsQuery } from './sync-endpoint'

export interface WebSetting<Value = unknown> {
  id: string
  value: Value
  updated: string
}

/** Reads and writes the member's own settings, which are the same on all their computers. */
export class MemberSettingsEndpoint extends ApiEndpoint {
  constructor(http: HttpClient) {
    super(http, 'v1/membersettings')
  }

  get(ids: readonly string[], cancelToken?: CancellationToken): Promise<HttpResponse<WebSetting[]>> {
    return this.http.get(`${this.path}?${idsQuery(ids)}`, { camelCase: true, cancelToken })
  }

  put(setting: { id: string; value: unknown; updated: unknown }, cancelToken?: CancellationToken): Promise<HttpResponse<WebSetting>> {
    return this.http.put(this.path, setting, { camelCase: true, cancelToken })
  }
}

/** Reads the web service's own settings, which are the same for all members. */
export class SettingsEndpoint extends ApiEndpoint {
  constructor(http: HttpClient) {
    super(http, 'v1/settings')
  }

  get(ids: readonly string[], cancelToken?: CancellationToken): Promise<HttpResponse<WebSetting<any>[]>> {
    return this.http.get(`${this.path}?${idsQuery(ids)}`, { camelCase: true, cancelToken })
  }
}
