import { HttpClient } from '../../src/api/http/client'
import { http } from '../../src/api/http/transport'
import { MessageBus } from '../../src/core/bus/message-bus'
import { MessageType } from '../../src/core/bus/message-type'
import type { Clock } from '../../src/core/clock'
import { FileSystem } from '../../src/core/files/file-system'
import { logger, TaggedLoggerFactory } from '../../src/core/logging/tagged-logger'
import { fill, one, type Services } from '../../src/core/services'
import type { Member } from '../../src/members/member'
import type { SyncSettings } from '../../src/sync/actions/run'
import { SyncRequestMethods, type SyncRequestName } from '../../src/sync/requests'
import { SyncService } from '../../src/sync/service/sync-service'
import { SyncState } from '../../src/sync/service/sync-state'
import type { SyncComputer, SyncProcess } from '../../src/sync/test-computer'
import { TapeFolder } from '../../src/sync/uploads/tape-folder'
import type { Recording } from './edits'
import { Lifetime } from './lifetime'
import type { Profiles } from './profiles'
import { openWindow } from './window'

export interface Person {
  name: string
  member: SyncSettings['member']
}

/** A clock whose timers never fire: the test itself does later what the sync worker would do after some time. */
const standingClock: Clock = { now: () => 0, after: () => () => {} }

/**
 * Passes requests of the windows to the sync worker. The windows don't wait for the result, as a synchronisation may end with a killed
 * worker.
 */
class Requests extends SyncRequestMethods {
  readonly #underway = new Set<Promise<unknown>>()

  constructor(private readonly machine: Machine) {
    super()
  }

  async request(name: SyncRequestName, fields: object): Promise<boolean> {
    const { sync, lifetime } = this.machine
    const done = Promise.race([sync.request(name, fields), lifetime.over]).finally(() => this.#underway.delete(done))
    this.#underway.add(done)
    return true
  }

  cancel() {}

  async done() {
    while (this.#underway.size) await Promise.all(this.#underway)
  }
}

/** A simulated computer with its sync worker and a window for each of its members. */
export class Machine {
  readonly process: SyncProcess
  /** Services of each member's main window, by member id. */
  readonly #windows = new Map<number, Services>()
  readonly #requests = new Requests(this)
  /** The ride that the computer's member is recording now. */
  recording?: Recording
  #turns: Promise<unknown> = Promise.resolve()
  person: Person
  lifetime!: Lifetime
  sync!: SyncService
  #worker!: SyncProcess

  constructor(
    readonly name: string,
    readonly computer: SyncComputer,
    readonly people: readonly [Person, ...Person[]],
    /** Hours by which the computer's clock is ahead. */
    readonly ahead: number,
    private readonly profiles: Profiles,
  ) {
    this.process = computer.startProcess()
    this.person = people[0]
    for (const { member } of people) this.#windows.set(member.id, openWindow(this.process, member.id, this.#requests))
    this.#startWorker()
  }

  get window() {
    return this.#windows.get(this.person.member.id)!
  }

  /** Completes when the sync worker has handled all requests of the windows. */
  idle() {
    return this.#requests.done()
  }

  get lines() {
    return this.#worker.lines
  }

  /**
   * Makes the sync worker forget answers of the web service that it has kept for a short time, by changing the sign-in for a moment. In
   * this test one synchronisation follows another so closely that it would get the old answers.
   */
  forgetAnswers() {
    const http = this.#worker.services.get(HttpClient)
    const { authToken } = http
    http.setAuthToken(null)
    http.setAuthToken(authToken)
  }

  /** Kills the sync worker without waiting for its work, and starts a new one. It's for another member if one is given. */
  async restartWorker(person = this.person) {
    await this.lifetime.end()
    this.#worker.kill()
    this.person = person
    this.#startWorker()
  }

  /** Runs `work` after everything that this computer was told to do before. */
  inTurn(work: () => Promise<void>): Promise<void> {
    const done = this.#turns.then(work)
    this.#turns = done
    return done
  }

  close() {
    this.#worker.kill()
    this.process.kill()
    this.computer.remove()
  }

  #startWorker() {
    const { name, member } = this.person
    this.lifetime = new Lifetime()
    const { through } = this.lifetime
    this.#worker = this.computer.startProcess((service) =>
      through((service as unknown) === http ? (this.profiles.through(http) as unknown as typeof service) : service),
    )
    const { services } = this.#worker
    fill(services, [one(TapeFolder, [FileSystem, logger('BleTapeUploader')])])
    for (const client of [services.get(HttpClient), this.process.services.get(HttpClient)]) client.setAuthToken(btoa(`${name}:${name}`))
    const ofWorker = services.get(MessageBus)
    const ofWindows = this.process.services.get(MessageBus)
    for (const type of [MessageType.EntitiesSaved, MessageType.EntitiesDeleted] as const)
      ofWorker.subscribe(type, (message) => void ofWindows.publish(message))
    const log = services.get(TaggedLoggerFactory).makeTaggedLogger('')
    const state = new SyncState(services.get(MessageBus), standingClock)
    this.sync = new SyncService(services, () => ({ current: member as Member }), services.get(HttpClient), state, log, standingClock)
  }
}
