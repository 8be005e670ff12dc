export interface HttpRequest {
  method: 'GET' | 'HEAD' | 'POST' | 'PUT' | 'DELETE'
  url: string
  headers: Readonly<Record<string, string>>
  body?: string | Uint8Array
  /** For the whole exchange, in milliseconds. */
  timeout: number
  onUploadProgress?(bytesSent: number): void
}

export interface HttpAnswer {
  status: number
  statusText: string
  /** By their names in lower case. */
  headers: Readonly<Record<string, string>>
  body: string
}

/**
 * Sends requests from a Node process, those of its page too: there no server has to allow the page's address, and every
 * header of the answer can be read.
 */
export interface HttpTransport {
  /**
   * Any status is an answer. Without one it fails, with the system's code for the reason; that of a time-out is
   * "ECONNABORTED". `id` is for `cancel`.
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
    // The library's own limit is one for silence: a server that sends a byte now and then would hold us for ever.
    const timer = setTimeout(() => {
      isLate = true
      controller.abort()
    }, timeout)
    try {
      // Loaded with the first request, because a window waits for its process to start.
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
      // Not the library's error: it holds the whole request, and so the member's credential.
      const { message, code } = failure as { message: string; code?: string }
      // Where a host has several addresses and none answers, the system has no words for it.
      throw isLate ? timeOut(timeout) : Object.assign(new Error(message || code), { code })
    } finally {
      clearTimeout(timer)
      underway.delete(id)
    }
  },

  cancel: (id) => underway.get(id)?.abort(),
}

const timeOut = (timeout: number) => Object.assign(new Error(`No answer within ${timeout / 1000} seconds`), { code: 'ECONNABORTED' })

/** Else the sign-in page of a hotel's network would pass for the web service, and get the credential. */
function refuseToLeave(from: string, to: string) {
  const { origin } = new URL(to)
  if (origin !== new URL(from).origin)
    throw new Error(`The answer came from ${origin}. Perhaps this network wants you to sign in to it first`)
}

const texts = (headers: object): Record<string, string> =>
  Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), String(value)]))
