import { type CancellationToken, isCancellation } from '../../api/http/cancellation'
import { describeErrorMessage } from '../../core/logging/errors'
import { type TaggedLogger, TaggedLoggerFactory } from '../../core/logging/tagged-logger'
import type { RunContext } from '../actions/run'

export enum UploadResult {
  Success = 'success',
  /** The web service has refused the file, and would refuse it again. */
  Failure = 'failure',
  AlreadyExists = 'already_exists',
  FileSizeLimitExceeded = 'file_size_limit_exceeded',
  /** The web service gave no answer or an unexpected one. The same file may be accepted another time. */
  InvalidResponse = 'invalid_response',
}

export interface UploadTarget {
  /**
   * Path of the web service for this kind of file. Pieces of the file are sent to `/stream` below it, and their list to `/stream-complete`.
   */
  path: string
  /** Largest accepted file in bytes. */
  maxSize: number
  /** `tag` marks the upload's lines in the log, so that they can be found there. `subject` is the text with which each of them begins. */
  tag: string
  subject: string
  /** Whether this HTTP status of the answer means that the upload has succeeded. */
  isAccepted(status: number): boolean
  /** If no piece of a file has been uploaded yet, the web service answers either 404 (true) or that it has 0 pieces (false). */
  isUnknownWithoutParts?: boolean
}

export const chunkSize = 524_288
const maxTries = 5

/** Id for a piece of the file. It tells the web service where in the file the piece belongs. */
export const blockIdOf = (chunk: number) => btoa(String(chunk).padStart(6, '0'))

/** Thrown inside this file to end an upload early. It contains the upload's result. */
class Ended extends Error {
  constructor(
    readonly result: UploadResult,
    readonly reason: string,
    readonly details?: object,
  ) {
    super(reason)
  }
}

/** Uploads a file in pieces. After an interruption it goes on where it stopped, as the web service knows which pieces it has. */
export class ChunkedUploader {
  readonly #logger: TaggedLogger

  constructor(
    private readonly context: RunContext,
    private readonly target: UploadTarget,
  ) {
    this.#logger = context.container.get(TaggedLoggerFactory).makeTaggedLogger(target.tag)
  }

  /** Uploads the file at `path`. The web service calls it `name`. Throws only if the upload is cancelled. */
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

  /** Asks the web service how many pieces of the file it has already. */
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

  /** Sends a request. Answers undefined if it was accepted, or a text with the problem if it may succeed another time. */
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
