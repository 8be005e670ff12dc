import { HttpClient } from '../../src/api/http/client'
import { MessageBus } from '../../src/core/bus/message-bus'
import type { Clock } from '../../src/core/clock'
import { FileSystem } from '../../src/core/files/file-system'
import { logger, TaggedLoggerFactory } from '../../src/core/logging/tagged-logger'
import { fill, one } from '../../src/core/services'
import type { Member } from '../../src/members/member'
import type { SyncSettings } from '../../src/sync/actions/run'
import { SyncService } from '../../src/sync/service/sync-service'
import { SyncState } from '../../src/sync/service/sync-state'
import type { SyncComputer, SyncProcess } from '../../src/sync/test-computer'
import { TapeFolder } from '../../src/sync/uploads/tape-folder'
import type { Recording } from './edits'
import { Lifetime } from './lifetime'

export interface Person {
  name: string
  member: SyncSettings['member']
}

/** What the worker would do some time later is left to later steps. */
const standingClock: Clock = { now: () => 0, after: () => () => {} }

/** A computer with the worker that syncs, and a window in which its member works. */
export class Machine {
  readonly window: SyncProcess
  /** A ride that its member is on. */
  recording?: Recording
  #riding: Promise<unknown> = Promise.resolve()
  person: Person
  lifetime!: Lifetime
  sync!: SyncService
  #worker!: SyncProcess

  constructor(
    readonly name: string,
    readonly computer: SyncComputer,
    readonly people: readonly [Person, ...Person[]],
    /** How far its clock is ahead, in hours. */
    readonly ahead: number,
  ) {
    this.window = computer.startProcess()
    this.person = people[0]
    this.#startWorker()
  }

  get lines() {
    return this.#worker.lines
  }

  /** Runs follow each other so closely here that one would get the answers of the last. */
  forgetAnswers() {
    const http = this.#worker.services.get(HttpClient)
    const { authToken } = http
    http.setAuthToken(null)
    http.setAuthToken(authToken)
  }

  /** Nothing that it did is waited for, and somebody may sign in after that. */
  async restartWorker(person = this.person) {
    await this.lifetime.end()
    this.#worker.kill()
    this.person = person
    this.#startWorker()
  }

  /** A rider does one thing after the other. */
  ride(work: () => Promise<void>): Promise<void> {
    const done = this.#riding.then(work)
    this.#riding = done
    return done
  }

  close() {
    this.#worker.kill()
    this.window.kill()
    this.computer.remove()
  }

  #startWorker() {
    const { name, member } = this.person
    this.lifetime = new Lifetime()
    this.#worker = this.computer.startProcess(this.lifetime.through)
    const { services } = this.#worker
    fill(services, [one(TapeFolder, [FileSystem, logger('BleTapeUploader')])])
    const http = services.get(HttpClient)
    http.setAuthToken(btoa(`${name}:${name}`))
    const log = services.get(TaggedLoggerFactory).makeTaggedLogger('')
    const state = new SyncState(services.get(MessageBus), standingClock)
    this.sync = new SyncService(services, () => ({ current: member as Member }), http, state, log, standingClock)
  }
}
