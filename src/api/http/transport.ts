export interface HttpRequest {
  method: 'GET' | 'HEAD' | 'POST' | 'PUT' | 'DELETE'
  url: string
  headers: Readonly<Record<string, string>>
  body?: string | Uint8Array
  /** Timeout in milliseconds for the whole request and its response. */
  timeout: number
  onUploadProgress?(bytesSent: number): void
}

export interface HttpAnswer {
  status: number
  statusText: string
  /** The headers of the response, with their names in lower case. */
  headers: Readonly<Record<string, string>>
  body: string
}

/**
 * Sends HTTP requests from a Node process, also on behalf of the page beside it. In Node, the browser's cross-origin rules don't apply, and
 * all response headers can be read.
 */
export interface HttpTransport {
  /**
   * Sends a request and resolves to its response, whatever the status. Rejects when there's no response, with the system's error code; the
   * code of a timeout is "ECONNABORTED". `id` identifies the request for `cancel`.
   */
  send(id: string, request: HttpRequest): Promise<HttpAnswer>
  cancel(id: string): void
}

const underway = new Map<string, AbortController>()

/** The `http` of a process's `machine`. */
export const http: HttpTransport = {
  async send(id, { method, url, headers, body, timeout, onUploadProgress }) {
    const controller = new AbortController()
    underway.set(id, controller)
    let isLate = false
    // The HTTP library's own timeout only limits silence: a server that sends a byte now and then could keep the request open for ever.
    const timer = setTimeout(() => {
      isLate = true
      controller.abort()
    }, timeout)
    try {
      // The HTTP library is loaded with the first request instead of at the start, because windows wait for this process to start.
      const { default: axios } = await import('axios')
      const answer = await axios.request<string>({
        method,
        url,
        headers,
        data: typeof body === 'object' ? Buffer.from(body.buffer, body.byteOffset, body.byteLength) : body,
        signal: controller.signal,
        responseType: 'text',
        transformRequest: (data) => data,
        transformResponse: (data) => data,
        validateStatus: null,
        onUploadProgress: onUploadProgress && (({ loaded }) => onUploadProgress(loaded)),
        beforeRedirect: ({ href }) => refuseToLeave(url, href),
      })
      return { status: answer.status, statusText: answer.statusText, headers: texts(answer.headers), body: answer.data ?? '' }
    } catch (failure) {
      // Don't throw the HTTP library's own error: it contains the whole request with the member's credentials.
      const { message, code } = failure as { message: string; code?: string }
      // The error's message is empty when a host has several addresses and none of them answers.
      throw isLate ? timeOut(timeout) : Object.assign(new Error(message || code), { code })
    } finally {
      clearTimeout(timer)
      underway.delete(id)
    }
  },

  cancel: (id) => underway.get(id)?.abort(),
}

const timeOut = (timeout: number) => Object.assign(new Error(`No answer within ${timeout / 1000} seconds`), { code: 'ECONNABORTED' })

/**
 * Refuses redirects to another site. Otherwise the sign-in page of a hotel's network could pass for the web service and get the member's
 * credentials.
 */
function refuseToLeave(from: string, to: string) {
  const { origin } = new URL(to)
  if (origin !== new URL(from).origin)
    throw new Error(`The answer came from ${origin}. Perhaps this network wants you to sign in to it first`)
}

const texts = (headers: object): Record<string, string> =>
  Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), String(value)]))
