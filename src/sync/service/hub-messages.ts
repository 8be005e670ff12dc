import { DateTime } from 'luxon'
import type { MessageBus } from '../../core/bus/message-bus'
import { MessageType } from '../../core/bus/message-type'
import { type Clock, systemClock } from '../../core/clock'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import { FtpChangeSource } from '../../domain/ftp'
import { BiometricType } from '../../enums/progression'
import { WebMessageName } from '../../enums/services'
import type { MemberService } from '../../members/member-service'
import type { SyncService } from './sync-service'

/** Change of the member's FTP, made on another device or by the web service. */
interface ThresholdChange {
  type: BiometricType
  value: number
  source?: FtpChangeSource
  /** Time of the change, as ISO text. */
  date?: string
  isApplied?: boolean
}

/** Sources of estimates for a future FTP, which may or may not become the member's FTP. */
const predictions: readonly (FtpChangeSource | undefined)[] = [FtpChangeSource.AiFtp3Prediction, FtpChangeSource.AiFtp3HardFail]

/** Messages that tell that the web service has adapted all planned activities to an earlier change. */
const planningIsDone: readonly string[] = [WebMessageName.PlannedActivityFlushForwardComplete, WebMessageName.FlushForwardWalkComplete]

/** Milliseconds during which a repeated request for logs is ignored. */
const logRequestPause = 60_000

/** Handles messages that the web service sends unasked. */
export class HubMessages {
  #logsRequested = Number.NEGATIVE_INFINITY

  constructor(
    private readonly messageBus: MessageBus,
    private readonly sync: Pick<SyncService, 'syncMember' | 'syncPlannedActivities' | 'syncLogs'>,
    private readonly members: Pick<MemberService, 'current' | 'updateFtp'>,
    private readonly log: TaggedLogger,
    private readonly clock: Clock = systemClock,
  ) {}

  /** Never throws: the next sync of the member brings what couldn't be handled. */
  async take(name: string, params: unknown): Promise<void> {
    try {
      if (name === WebMessageName.FitnessThresholdCreated || name === WebMessageName.FitnessThresholdUpdated)
        await this.#takeThreshold(params as ThresholdChange)
      else if (name === WebMessageName.FitnessThresholdDeleted) await this.sync.syncMember()
      else if (planningIsDone.includes(name)) await this.sync.syncPlannedActivities()
      else if (name === 'RequestAppLogUpload') await this.#sendLogs()
    } catch (error) {
      this.log.log(`The hub's message ${name} could not be used`, error)
    }
  }

  async #takeThreshold({ type, value, source, date, isApplied }: ThresholdChange) {
    const { current } = this.members
    if (!current || type !== BiometricType.FtpChange || !(value > 0)) return
    const time = date ? DateTime.fromISO(date, { zone: 'utc' }) : DateTime.utc()
    if (predictions.includes(source) && !(isApplied && time <= DateTime.utc())) return
    if (current.ftpUpdated && time < current.ftpUpdated) {
      return this.log.log('Ignoring FTP change event older than the local FTP', { value, date })
    }
    await this.members.updateFtp(value, source ?? FtpChangeSource.NotTracked, false, false)
  }

  async #sendLogs() {
    const id = this.members.current?.id
    const now = this.clock.now()
    if (id === undefined || now - this.#logsRequested < logRequestPause) return this.log.log('The request for logs was ignored')
    this.#logsRequested = now
    // The current log file is closed, so that it can be sent, too.
    await this.messageBus.publish({ type: MessageType.RequestAppLogUpload, id })
    await this.sync.syncLogs()
  }
}
