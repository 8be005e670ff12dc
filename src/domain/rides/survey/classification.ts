import { DateTime } from 'luxon'
import type { ClassificationsEndpoint } from '../../../api/endpoints/classifications'
import type { OnlineService } from '../../../api/online'
import type { MessageBus } from '../../../core/bus/message-bus'
import { type Clock, systemClock } from '../../../core/clock'
import { describeError } from '../../../core/logging/errors'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import { trackedAction } from '../../../core/tracked-action'
import type { ClassificationRow } from '../../../db/tables/rides'
import type { MemberSettingService } from '../../../members/member-settings'
import { MemberSettingKey } from '../../../members/setting-keys'
import type { DomainDbContext } from '../../context'
import { buildJsonPackageModel } from '../file/ride-package'
import type { RideTickData } from '../file/ride-tick-writer'
import { outcomeOf, type RideOutcome } from './ride-outcome'
import type { SurveyElementStub } from './survey-elements'

export interface RideToClassify {
  ftp: number
  workoutId: number
  memberId: number
  tickData: RideTickData
  /** True if the member ended the ride before the workout's cooldown. */
  beforeCooldown: boolean
  /** Resolves to "flushed" when all seconds of the ride are in its file. */
  dataFlushed?: Promise<unknown>
}

/** The questions that the member gets after a ride. */
export interface RideSurvey {
  surveyType: RideOutcome
  surveyElementStubs: SurveyElementStub[]
}

/**
 * Sends the data of rides to the web service, which judges how they went and returns questions for the member. A ride is sent near its end,
 * and again if it continues: only the last answer counts. After a failure it's sent again with the next call.
 */
export class RideClassificationService {
  readonly #queued = new Map<string, RideToClassify>()
  readonly #running = new WeakMap<RideToClassify, Promise<void>>()
  readonly #surveys = new Map<string, { surveyType: RideOutcome | null; surveyElementStubs: SurveyElementStub[] }>()

  constructor(
    private readonly endpoint: Pick<ClassificationsEndpoint, 'classify'>,
    private readonly bus: Pick<MessageBus, 'publish'>,
    private readonly online: Pick<OnlineService, 'isOnline'>,
    private readonly db: Pick<DomainDbContext, 'classifications'>,
    private readonly settings: Pick<MemberSettingService, 'value'>,
    private readonly log: TaggedLogger,
    private readonly clock: Clock = systemClock,
  ) {}

  /** Remembers the ride's data for the next request to the web service. It replaces earlier data of the same ride. */
  queueRideForClassification(rideId: string, ride: RideToClassify) {
    this.#queued.set(rideId, ride)
  }

  /** Asks the web service how the ride went. Resolves when it has answered or the request has failed, and never rejects. */
  async classifyQueuedRideData(rideId: string): Promise<void> {
    const ride = this.#queued.get(rideId)
    if (ride) await this.#run(rideId, ride)
  }

  hasClassificationPending(rideId: string): boolean {
    return this.#queued.has(rideId)
  }

  /** The questions for the member after this ride, or null if there are none. After `signal` is aborted, no new request is sent. */
  async getSurveyForWorkout(rideId: string | null, signal?: AbortSignal): Promise<RideSurvey | null> {
    if (!rideId) return null
    await this.#classifyNewest(rideId, signal)
    if (this.#queued.has(rideId) && this.online.isOnline && !signal?.aborted) {
      this.log.log(`Classification upload failed for guid ${rideId}, retrying once`)
      await this.#classifyNewest(rideId, signal)
    }
    const { surveyType = null, surveyElementStubs = [] } = this.#surveys.get(rideId) ?? {}
    return surveyType === null || surveyElementStubs.length === 0 ? null : { surveyType, surveyElementStubs }
  }

  async getSurveyElementStubsForWorkout(rideId: string | null): Promise<SurveyElementStub[] | null> {
    if (!rideId) return null
    if (this.hasClassificationPending(rideId)) await this.#classifyNewest(rideId)
    else this.log.logWithIndexing(`getSurveyElementStubsForWorkout called but no classification is queued or in flight for guid ${rideId}`)
    const stubs = this.#surveys.get(rideId)?.surveyElementStubs
    this.log.log(`N. of stubs retrieved for guid ${rideId}: ${stubs?.length}`)
    return stubs ?? null
  }

  /** Reads from the database how the web service has judged this ride. Also works for older rides. */
  getClassification(rideId: string | null): Promise<ClassificationRow | null> {
    return loadClassificationsByRecordIds(this.db, rideId)
  }

  /** The kind of survey that suits the way the ride went. A setting lets administrators choose another one. */
  surveyToShow(classification: Pick<ClassificationRow, 'type' | 'isCutShort'> | null): RideOutcome | null {
    const overrideType: RideOutcome | null = this.settings.value(MemberSettingKey.OverrideClassification)
    const surveyToShow = overrideType ?? outcomeOf(classification)
    void this.bus.publish(trackedAction('PostRideSurveyPrepare', { overrideType, classification, surveyToShow }))
    return surveyToShow
  }

  /** Sends the ride's data to the web service. Newer data that arrives meanwhile is sent too, but failed data isn't retried. */
  async #classifyNewest(rideId: string, signal?: AbortSignal) {
    let tried: RideToClassify | undefined
    for (let ride = this.#queued.get(rideId); ride && ride !== tried && !signal?.aborted; ride = this.#queued.get(rideId)) {
      tried = ride
      await this.#run(rideId, ride)
    }
  }

  /** Sends this data to the web service. If that's already in progress, it returns the promise of the running request. */
  #run(rideId: string, ride: RideToClassify): Promise<void> {
    const running = this.#running.get(ride)
    if (running) return running
    const run = this.#classify(rideId, ride)
      .catch((error) => this.log.log(`Classification of ride ${rideId} failed: ${describeError(error)}`))
      .finally(() => this.#running.delete(ride))
    this.#running.set(ride, run)
    return run
  }

  async #classify(rideId: string, ride: RideToClassify) {
    if (!this.online.isOnline) return
    const { ftp, workoutId, memberId, beforeCooldown, dataFlushed } = ride
    const rideEnded = (await dataFlushed) === 'flushed' && beforeCooldown
    const data = buildJsonPackageModel(ftp, ride.tickData)
    this.log.log(
      `${beforeCooldown ? 'Ride ended before cooldown' : 'Cooldown reached'}, attempting to classify ride: ${rideId}, ` +
        `workoutId: ${workoutId}, # of workoutFilePoints: ${data.WorkoutFilePoints.length}, ` +
        `dataList len: ${data.DataList.length}, rideEnded: ${rideEnded}`,
    )
    const start = this.clock.now()
    const reply = await this.endpoint.classify({ id: rideId, ftp, workoutId, package: data, ...(rideEnded && { rideEnded }) })
    void this.bus.publish(trackedAction('ClassificationTime', this.clock.now() - start))
    this.log.log(`Ride classified: ${JSON.stringify(reply)}`)

    if (this.#queued.get(rideId) !== ride) return
    try {
      if (!reply) return
      const { id, isCutShort, modelName, modelVersion, type, workoutRecordId, surveyElements } = reply
      const updated = DateTime.fromISO(reply.updated, { zone: 'utc' })
      const record = { id, isCutShort, isSynchronized: false, memberId, modelName, modelVersion, type, updated, workoutRecordId }
      this.#surveys.set(rideId, { surveyType: this.surveyToShow(record), surveyElementStubs: surveyElements ?? [] })
      await this.db.classifications.save(record)
    } finally {
      // The web service has answered: don't send this ride again, even if the answer can't be stored.
      if (this.#queued.get(rideId) === ride) this.#queued.delete(rideId)
    }
  }
}

/**
 * Reads from the database how the web service has judged rides. Calendars call this for each ride, and all calls at the same time share one
 * query.
 */
export async function loadClassificationsByRecordIds(
  db: Pick<DomainDbContext, 'classifications'>,
  rideId: string | null,
): Promise<ClassificationRow | null> {
  return (rideId && (await db.classifications.held?.read('workoutRecordId', [rideId]))?.at(-1)) || null
}
