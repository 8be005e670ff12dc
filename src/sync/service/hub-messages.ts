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

/** A change of the member's FTP that was made on another device or by the web service. */
interface ThresholdChange {
  type: BiometricType
  value: number
  source?: FtpChangeSource
  /** When the FTP was changed, as ISO text. */
  date?: string
  isApplied?: boolean
}

/**
 * Where an FTP comes from if it's only a prediction of the web service. Such an FTP counts once it's marked as applied and its date has
 * come.
 */
const predictions: readonly (FtpChangeSource | undefined)[] = [FtpChangeSource.AiFtp3Prediction, FtpChangeSource.AiFtp3HardFail]

/** Messages by which the web service says that it has changed all planned activities that had to change, for example after a new FTP. */
const planningIsDone: readonly string[] = [WebMessageName.PlannedActivityFlushForwardComplete, WebMessageName.FlushForwardWalkComplete]

/** If the web service asks for log files again within this many milliseconds, that is ignored. */
const logRequestPause = 60_000

/** Handles messages that the web service sends unasked, for example after a change on another computer. */
export class HubMessages {
  #logsRequested = Number.NEGATIVE_INFINITY

  constructor(
    private readonly messageBus: MessageBus,
    private readonly sync: Pick<SyncService, 'syncMember' | 'syncPlannedActivities' | 'syncLogs'>,
    private readonly members: Pick<MemberService, 'current' | 'updateFtp'>,
    private readonly log: TaggedLogger,
    private readonly clock: Clock = systemClock,
  ) {}

  /** Handles one message. Never throws: if that fails, the next sync brings what has changed. */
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
    // Asks all processes to close their current log files, so that these can be uploaded, too.
    await this.messageBus.publish({ type: MessageType.RequestAppLogUpload, id })
    await this.sync.syncLogs()
  }
}
