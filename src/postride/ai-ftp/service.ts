import type { AiFtpDetectionEndpoint, FtpDecision, RideOutcome } from '../../api/endpoints/ai-ftp-detection'
import type { RequestSender } from '../../api/request-sender'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { FtpChangeSource } from '../../domain/ftp'
import { AiFtpUnavailableReason } from '../../enums/ai-ftp'
import type { MemberService } from '../../members/member-service'
import type { AppDbContext } from '../../planning/context'
import { storeChanges } from '../../planning/scheduling/calendar-writer'
import type { PlannedActivityRevealer } from '../../planning/scheduling/revealer'
import type { AiFtpUnavailable, FtpDetection, PostWorkoutDetection } from './detection'

/** What the member rides in place of a planned FTP test. */
export interface ReplacementWorkout {
  workoutId: number
  /** "" when it isn't known. */
  name: string
  /** The planned activity that has it now. */
  activityId: string | null
}

/** Takes the place of a planned test when the web service names no other. */
export const defaultReplacementWorkout = 115751

/** Whether a member can have the FTP detected, and why not. */
export type AiFtpEligibility = { can: true } | ({ can: false } & AiFtpUnavailable)

/** Asks the web service for detected FTPs, and does here what follows from them. */
export class AiFtpService {
  constructor(
    private readonly client: AiFtpDetectionEndpoint,
    private readonly members: Pick<MemberService, 'current' | 'updateFtp' | 'captureOwnership'>,
    private readonly db: Pick<AppDbContext, 'annotations' | 'calendarRecurrences' | 'plannedActivities'>,
    private readonly replacer: Pick<PlannedActivityRevealer, 'replacePlannedActivity'> | null,
    private readonly sender: RequestSender,
    private readonly log: Pick<TaggedLogger, 'log'>,
  ) {}

  /** Never fails: who can't ask can't detect either. */
  async canUseAiFtp(plannedFtpTestId: string | null): Promise<AiFtpEligibility> {
    try {
      const { can, reason, additionalData } = await this.client.canUseAiFtp(plannedFtpTestId)
      return can ? { can } : { can: false, reason, additionalData }
    } catch {
      return { can: false, reason: AiFtpUnavailableReason.Error }
    }
  }

  getFtpDetection(plannedFtpTestId: string | null): Promise<FtpDetection | null> {
    return this.client.detect(plannedFtpTestId)
  }

  /** Null when there's no FTP to compare with, or no answer. */
  async postWorkoutDetectionCheck(outcome: RideOutcome): Promise<PostWorkoutDetection | null> {
    if (!this.members.current?.ftp) return null
    return (await this.getPostWorkoutFtpDetection(outcome).catch(() => null)) || null
  }

  getPostWorkoutFtpDetection(outcome: RideOutcome): Promise<PostWorkoutDetection | null> {
    return this.client.detectAfterRide(outcome)
  }

  decreaseFtp(): Promise<unknown> {
    return this.client.decreaseFtp()
  }

  async hasSufficientRidesCheck(): Promise<boolean> {
    return (await this.client.hasSufficientRides()).can
  }

  getAiFtpRawEligible(checkForRidesToday?: boolean): Promise<unknown> {
    return this.client.isEligible(checkForRidesToday)
  }

  getAiFtpRawData(): Promise<unknown> {
    return this.client.rawData()
  }

  // Decisions. Offline the member reads why they can't be taken, and they fail.

  /** Takes the FTP that the member was shown last. */
  acceptFtp(source: FtpChangeSource): Promise<void> {
    return this.#accept(() => this.client.acceptFtp(source), source)
  }

  acceptUnviewedFtp(ftp: number, source: FtpChangeSource): Promise<void> {
    return this.#accept(() => this.client.acceptUnviewedFtp(ftp, source), source)
  }

  /** The service has the FTP then. If it can't be written here, the next sync brings it. */
  async #accept(request: () => Promise<number | null>, source: FtpChangeSource) {
    const isSameMember = this.members.captureOwnership()
    const ftp = await this.sender.send(request)
    if (ftp && isSameMember())
      this.members.updateFtp(ftp, source).catch((error) => this.log.log('The accepted FTP could not be stored', error))
  }

  markFtpViewed(ftp: number, source: FtpChangeSource): Promise<void> {
    return this.client.markFtpViewed(ftp, source)
  }

  getReplacementWorkout(decision: FtpDecision): Promise<ReplacementWorkout | null> {
    return this.sender.send(() => this.swapWorkoutForDecision(decision))
  }

  /**
   * A planned test is replaced in any case, by the usual workout if the service names none. An FTP that was accepted counts
   * already, so then that workout is the answer, too, when the request has failed.
   */
  async swapWorkoutForDecision(decision: FtpDecision): Promise<ReplacementWorkout | null> {
    const [result] = await Promise.allSettled([this.client.adaptActivities(decision)])
    const answer = (result.status === 'fulfilled' && result.value) || null
    const workoutId = answer?.workoutId ?? defaultReplacementWorkout
    const { plannedActivityId: activityId } = answer ?? decision
    const name = activityId ? await this.replaceActivity(activityId, workoutId) : ''
    for (const updated of answer?.updatedActivities ?? [])
      this.replaceActivity(updated.plannedActivityId, updated.workoutId).catch((error) =>
        this.log.log(`The workout of the planned activity ${updated.plannedActivityId} could not be changed`, error),
      )
    if (result.status === 'rejected' && !(decision.accepted && activityId)) throw result.reason
    return answer || result.status === 'rejected' ? { workoutId, name, activityId } : null
  }

  async replaceActivity(plannedActivityId: string, workoutId: number): Promise<string> {
    return (await this.replacer?.replacePlannedActivity(plannedActivityId, workoutId)) ?? ''
  }

  // The automatic detection

  enableAutoAiFtp(): Promise<void> {
    return this.#switchAutomaticDetection(true)
  }

  disableAutoAiFtp(): Promise<void> {
    return this.#switchAutomaticDetection(false)
  }

  async #switchAutomaticDetection(isOn: boolean) {
    for (const changes of await this.client.switchAutomaticDetection(isOn))
      storeChanges(this.db, changes).catch((error) => this.log.log('A change of the calendar could not be stored', error))
  }
}
