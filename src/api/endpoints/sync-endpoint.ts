import { chunks } from '../../core/chunks'
import type { Locale } from '../../enums/member'
import type { CancellationToken } from '../http/cancellation'
import { type HttpClient, HttpError, type HttpResponse, type RequestOptions } from '../http/client'

/** The base of all classes that send requests to the web service. Each class is responsible for one path. */
export class ApiEndpoint {
  constructor(
    readonly http: HttpClient,
    readonly path: string,
  ) {}

  /** Deletes a row at the web service and returns its answer. A row that the service doesn't have counts as deleted. */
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
  /** True when the field names in the web service's answer should begin with small letters. */
  camelCase?: boolean
  /** Additional query parameters, such as "i2=true". */
  additionalParams?: string
}

export interface EndpointOptions {
  path: string
  /** Options for requests of whole rows. The field names in the answer begin with capitals by default. */
  batch?: Reading
  /** Options for requests of the rows' ids and times only. The field names in the answer begin with small letters by default. */
  stubs?: Reading
}

/** The id of a row at the web service, and the time of the row's last change. */
export interface Stub {
  id: Id
  updated: string
}

export interface BatchResult<Row = any> {
  models: Row[]
  /** The maximum number of rows that the next request should ask for, because larger ones have failed. */
  preferredBatchSize?: number
}

export interface RowBatch<Row = any> extends BatchResult<Row> {
  /** The rows that couldn't be fetched, because the web service refused them or took too long. */
  refused: { id: Id; error: HttpError }[]
}

/** Reads the rows of one type from the web service: first the ids and times of all rows, then the whole rows that are needed. */
export class SyncEndpoint<Row = any> extends ApiEndpoint {
  #maxBatchSize = Number.POSITIVE_INFINITY
  /** True when the last request for a single row timed out. */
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
    // Bypass the cache: its answer may be older than the change that is to be fetched.
    const options = { camelCase, cancelToken, uncached: true, timeout: 60_000 }
    return this.#read(withQuery(this.getBaseUrl(), idsQuery(ids), additionalParams), options)
  }

  /** Fetches a row; undefined when the web service doesn't have it. */
  async get(id: Id, cancelToken?: CancellationToken): Promise<Row | undefined> {
    const { models, refused } = await this.getBatch([id], cancelToken)
    if (refused[0]) throw refused[0].error
    return models[0]
  }

  /**
   * Fetches rows from the web service. When a request is refused or takes too long, its rows are requested again in smaller batches, so
   * that one bad row doesn't affect the others. Throws when the service can't be reached, or when all of several rows fail.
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
          // A timeout for a single row may mean that the row is too large for a slow connection. When the next single row times out, too,
          // the service can't be reached.
          if (isLate && this.#wasLate) throw error
          this.#wasLate = isLate
          result.refused.push({ id: part[0]!, error: error as HttpError })
        }
        // Another request for so many rows would probably time out, too.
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

/** Reads the translations of rows, such as workout descriptions, in one language. */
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

/** Reads a table with so few rows that a single request fetches them all. */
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

/** Returns true if the web service refused only the requested rows. Statuses such as 401 and 503 would affect every other row, too. */
export function isRefusal(error: unknown): boolean {
  const status = (error instanceof HttpError && error.status) || 0
  return status >= 400 && status <= 500 && status !== 401 && status !== 429
}

/** Returns true if the web service couldn't be reached or couldn't work. The same request may succeed later. */
export const isServiceAway = (error: unknown) => error instanceof HttpError && !isRefusal(error)
