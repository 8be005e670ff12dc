import { chunks } from '../../core/chunks'
import type { Locale } from '../../enums/member'
import type { CancellationToken } from '../http/cancellation'
import { type HttpClient, HttpError, type HttpResponse, type RequestOptions } from '../http/client'

/** The base of the clients of the web service: each speaks for one of its paths. */
export class ApiEndpoint {
  constructor(
    readonly http: HttpClient,
    readonly path: string,
  ) {}

  /** What the service doesn't have any more counts as deleted. Answers what the service says of a deletion. */
  protected async deleteAt(path: string, options?: RequestOptions): Promise<any> {
    try {
      return (await this.http.delete(path, options)).data
    } catch (error) {
      if (!(error instanceof HttpError && error.status === 404)) throw error
    }
  }
}

export type Id = number | string

interface Reading {
  /** Whether the names in the answer begin with small letters. */
  camelCase?: boolean
  /** More query text, such as "i2=true". */
  additionalParams?: string
}

export interface EndpointOptions {
  path: string
  /** For whole rows. They come with capitals unless it says otherwise. */
  batch?: Reading
  /** For ids and times. They come in camel case unless it says otherwise. */
  stubs?: Reading
}

/** That a row exists, and when it was changed. */
export interface Stub {
  id: Id
  updated: string
}

export interface BatchResult<Row = any> {
  models: Row[]
  /** How many ids the next batch should have at most. */
  preferredBatchSize?: number
}

export interface RowBatch<Row = any> extends BatchResult<Row> {
  /** The service refused these, or took too long over them. */
  refused: { id: Id; error: HttpError }[]
}

/** Reads rows of one kind: first which there are and when each was changed, then those that are wanted. */
export class SyncEndpoint<Row = any> extends ApiEndpoint {
  #maxBatchSize = Number.POSITIVE_INFINITY
  /** Whether the row that was last asked for by itself took too long. */
  #wasLate = false

  constructor(
    http: HttpClient,
    readonly options: EndpointOptions,
  ) {
    super(http, options.path)
  }

  getBaseUrl(): string {
    return this.path
  }

  getStubs(cancelToken?: CancellationToken): Promise<BatchResult<Stub>> {
    const { camelCase = true, additionalParams } = this.options.stubs ?? {}
    return this.#read(withQuery(this.getBaseUrl(), additionalParams), { camelCase, cancelToken, uncached: true })
  }

  fetchBatch(ids: readonly Id[], cancelToken?: CancellationToken): Promise<BatchResult<Row>> {
    const { camelCase = false, additionalParams } = this.options.batch ?? {}
    // An answer of the last second may be from before the change that is to be fetched.
    const options = { camelCase, cancelToken, uncached: true, timeout: 60_000 }
    return this.#read(withQuery(this.getBaseUrl(), idsQuery(ids), additionalParams), options)
  }

  /** Nothing when the service doesn't have the row. */
  async get(id: Id, cancelToken?: CancellationToken): Promise<Row | undefined> {
    const { models, refused } = await this.getBatch([id], cancelToken)
    if (refused[0]) throw refused[0].error
    return models[0]
  }

  /**
   * What the service refuses is asked for again in smaller batches, so that one bad row costs only itself. It fails when
   * nobody answers and when of several rows nothing came.
   */
  async getBatch(ids: readonly Id[], cancelToken?: CancellationToken): Promise<RowBatch<Row>> {
    const result: RowBatch<Row> = { models: [], refused: [] }
    const waiting = [ids]
    for (let part = waiting.shift(); part; part = waiting.shift()) {
      try {
        const { models, preferredBatchSize } = await this.fetchBatch(part, cancelToken)
        result.models.push(...models)
        result.preferredBatchSize = preferredBatchSize
        this.#wasLate = false
      } catch (error) {
        const isLate = (error as HttpError).code === 'ECONNABORTED'
        if (!isLate && !isRefusal(error)) throw error
        const size = part.length < 4 ? 1 : Math.round(part.length / 2)
        if (part.length > 1) waiting.unshift(...chunks(part, size))
        else {
          // A single row may be too large for this connection. If the next is late, too, nobody answers.
          if (isLate && this.#wasLate) throw error
          this.#wasLate = isLate
          result.refused.push({ id: part[0]!, error: error as HttpError })
        }
        // The next batch of this size would take too long as well.
        if (isLate) this.#maxBatchSize = Math.min(this.#maxBatchSize, size)
      }
    }
    const [first] = result.refused
    if (first && ids.length > 1 && result.refused.length === ids.length) throw first.error
    return result
  }

  async #read<T>(path: string, options: Parameters<HttpClient['get']>[1]): Promise<BatchResult<T>> {
    const { data, headers } = await this.http.get(path, options)
    if (!Array.isArray(data)) throw new Error(`GET ${this.path} was answered with something else than a list`)
    const size = Math.min(this.#maxBatchSize, batchSizeHint(headers))
    return { models: data, ...(Number.isFinite(size) && { preferredBatchSize: size }) }
  }
}

/** Reads the texts of rows in one language. */
export class LocaleSyncEndpoint<Row = any> extends SyncEndpoint<Row> {
  constructor(
    http: HttpClient,
    private readonly locale: Locale,
    options: EndpointOptions,
  ) {
    super(http, { ...options, batch: { ...options.batch, camelCase: true } })
  }

  override getBaseUrl() {
    return `${this.path}/${this.locale.toLowerCase()}`
  }
}

/** For kinds with so few rows that one request brings them all. */
export class PrefetchedSyncEndpoint<Row extends { id: Id; updated?: string }> extends SyncEndpoint<Row> {
  #rows: Row[] = []

  constructor(
    { http, path }: ApiEndpoint,
    private readonly fetch: (cancelToken?: CancellationToken) => Promise<HttpResponse<Row[]>>,
    private readonly updatedOf = (row: Row) => row.updated!,
  ) {
    super(http, { path, batch: { camelCase: true } })
  }

  override async getStubs(cancelToken?: CancellationToken) {
    this.#rows = (await this.fetch(cancelToken)).data
    return { models: this.#rows.map((row) => ({ id: row.id, updated: this.updatedOf(row) })) }
  }

  override async getBatch(ids: readonly Id[]) {
    return { models: this.#rows.filter(({ id }) => ids.includes(id)), refused: [] }
  }
}

export const idsQuery = (ids: readonly Id[]) => `ids=${ids.map(encodeURIComponent).join(',')}`

function withQuery(path: string, ...parts: (string | undefined)[]): string {
  const query = parts.map((part) => part?.trim()).filter(Boolean)
  return query.length ? `${path}?${query.join('&')}` : path
}

function batchSizeHint(headers: HttpResponse['headers']): number {
  const size = Number(headers['glimmerfenn-batchsize'])
  return size > 0 ? Math.ceil(size) : Number.POSITIVE_INFINITY
}

/** Does it concern the rows asked for? A missing credential and a service in trouble would refuse all others too. */
export function isRefusal(error: unknown): boolean {
  const status = (error instanceof HttpError && error.status) || 0
  return status >= 400 && status <= 500 && status !== 401 && status !== 429
}

/** Did nobody answer, or nobody who could? The same request may succeed when the service is back. */
export const isServiceAway = (error: unknown) => error instanceof HttpError && !isRefusal(error)
