import { type CancellationToken, isCancellation } from '../../api/http/cancellation'
import { describeErrorMessage } from '../../core/logging/errors'
import { type TaggedLogger, TaggedLoggerFactory } from '../../core/logging/tagged-logger'
import type { RunContext } from '../actions/run'

export enum UploadResult {
  Success = 'success',
  /** The service will never take the file. */
  Failure = 'failure',
  AlreadyExists = 'already_exists',
  FileSizeLimitExceeded = 'file_size_limit_exceeded',
  /** Nobody answered, or not as expected: the same file may fare better another time. */
  InvalidResponse = 'invalid_response',
}

export interface UploadTarget {
  /** Its parts go to `/stream`, the list of them to `/stream-complete`. */
  path: string
  /** In bytes. */
  maxSize: number
  /** Under which the log has the upload, and what its lines begin with. */
  tag: string
  subject: string
  /** The status of an answer that says yes. */
  isAccepted(status: number): boolean
  /** Of a file without a part the service may say that it doesn't know it. Otherwise it says 0. */
  isUnknownWithoutParts?: boolean
}

export const chunkSize = 524_288
const maxTries = 5

/** Names a part of a file, so that the service knows its place. */
export const blockIdOf = (chunk: number) => btoa(String(chunk).padStart(6, '0'))

/** Ends an upload early. */
class Ended extends Error {
  constructor(
    readonly result: UploadResult,
    readonly reason: string,
    readonly details?: object,
  ) {
    super(reason)
  }
}

/** Sends a file in parts. One that was cut off goes on where it stopped, as the service knows which parts it has. */
export class ChunkedUploader {
  readonly #logger: TaggedLogger

  constructor(
    private readonly context: RunContext,
    private readonly target: UploadTarget,
  ) {
    this.#logger = context.container.get(TaggedLoggerFactory).makeTaggedLogger(target.tag)
  }

  /** `name` is what the service calls it. Fails only when it's called off. */
  async upload(path: string, name: string, cancelToken: CancellationToken): Promise<UploadResult> {
    try {
      await this.#upload(path, name, cancelToken)
      this.#log('committed', { fileName: name })
      return UploadResult.Success
    } catch (error) {
      if (isCancellation(error)) throw error
      const { result, reason, details } = error instanceof Ended ? error : unexpected(error)
      this.#log(reason, { fileName: name, ...details })
      return result
    }
  }

  async #upload(path: string, name: string, cancelToken: CancellationToken) {
    const size = await this.#measure(path)
    const chunkCount = Math.ceil(size / chunkSize)
    const blockIds = Array.from({ length: chunkCount }, (_, chunk) => blockIdOf(chunk))
    for (let chunk = await this.#countStaged(name, chunkCount, cancelToken); chunk < chunkCount; chunk++) {
      await this.context.throttle.wait()
      const expected = Math.min(chunkSize, size - chunk * chunkSize)
      const bytes = await this.context.fileSystem.readFileFromOffset(path, chunk * chunkSize, expected)
      const id = blockIds[chunk]!
      if (bytes.length !== expected) throw new Ended(UploadResult.InvalidResponse, 'short read', { id, expected, read: bytes.length })
      await this.#send({ chunk: Buffer.from(bytes).toString('base64'), blockId: id, name }, cancelToken)
    }
    await this.#complete({ fileName: name, blockIds }, cancelToken)
  }

  async #measure(path: string): Promise<number> {
    const size = await this.context.fileSystem.getLength(path).catch((error) => {
      throw new Ended(UploadResult.InvalidResponse, 'could not measure the file', { error: describeErrorMessage(error) })
    })
    if (size === 0) throw new Ended(UploadResult.Failure, 'empty file')
    if (size > this.target.maxSize) throw new Ended(UploadResult.FileSizeLimitExceeded, 'the file is too large', { size })
    return size
  }

  /** How many parts the service has already. */
  async #countStaged(name: string, chunkCount: number, cancelToken: CancellationToken): Promise<number> {
    const path = `${this.target.path}/${name}`
    const options = { uncached: true, validateStatus: null, cancelToken } as const
    const { status: known } = await this.context.httpClient.head(path, options)
    if (known === 200) throw new Ended(UploadResult.AlreadyExists, 'already committed')
    if (known !== 404) throw new Ended(UploadResult.InvalidResponse, 'unexpected head status', { status: known })
    const { status, data } = await this.context.httpClient.get(path, options)
    if (status === 400) throw new Ended(UploadResult.FileSizeLimitExceeded, 'the service finds the file too large')
    if (status === 404 && this.target.isUnknownWithoutParts) return 0
    if (status !== 200 || !Number.isInteger(data) || data < 0 || data > chunkCount)
      throw new Ended(UploadResult.InvalidResponse, 'invalid continuation response', { status, data, chunkCount })
    return data
  }

  async #send(part: { chunk: string; blockId: string; name: string }, cancelToken: CancellationToken) {
    const { blockId: id } = part
    let problem: string | undefined
    for (let tries = 0; tries < maxTries; tries++) {
      if (problem) this.#log('chunk retrying', { fileName: part.name, id, tries, error: problem })
      problem = await this.#post('stream', part, cancelToken).catch((error) => {
        if (isCancellation(error) || error instanceof Ended) throw error
        return describeErrorMessage(error)
      })
      if (!problem) return
    }
    throw new Ended(UploadResult.InvalidResponse, 'chunk failed after retries', { id, error: problem })
  }

  async #complete(list: { fileName: string; blockIds: string[] }, cancelToken: CancellationToken) {
    const problem = await this.#post('stream-complete', list, cancelToken)
    if (problem) throw new Ended(UploadResult.InvalidResponse, 'completion not ready', { error: problem })
  }

  /** Answers what the service had against it for now. */
  async #post(path: string, body: object, cancelToken: CancellationToken): Promise<string | undefined> {
    const { target, context } = this
    const { status } = await context.httpClient.post(`${target.path}/${path}`, body, { validateStatus: null, cancelToken })
    if (status === 400) throw new Ended(UploadResult.Failure, `rejected by ${path}`)
    return target.isAccepted(status) ? undefined : `status ${status}`
  }

  #log(text: string, details: object) {
    this.#logger.log(`${this.target.subject}: ${text}`, details)
  }
}

const unexpected = (error: unknown) => new Ended(UploadResult.InvalidResponse, 'no answer', { error: describeErrorMessage(error) })
