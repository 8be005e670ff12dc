import { makeAutoObservable, observableRef } from 'mobx'
import { type Clock, systemClock } from '../core/clock'
import { MemberRole } from '../enums/member'
import type { MemberService } from '../members/member-service'

/** Answers to the question how motivated a rider is. The numbers are stored with the ride. */
export enum MotivationAnswer {
  Dismissed = 0,
  NoMotivation = 1,
  LowMotivation = 2,
  SomeMotivation = 3,
  HeightenedMotivation = 4,
  HighMotivation = 5,
}

// Three durations in milliseconds: how long the question about the motivation stays, how long the confirmation of an answer stays, and how
// long that takes to fade.
const countdown = 3000
const confirmation = 1700
const fade = 200
const second = 1000

interface AnswerRecord {
  readonly status: 'unanswered' | 'pending' | 'confirmed' | 'complete'
  /** Time at which the question about the motivation, or the confirmation of its answer, disappears. */
  readonly deadline: number | null
  readonly submissionFailed: boolean
}

/** State of the question how motivated the rider is today. It's asked before each ride and disappears soon after the start. */
export class SurveyAnswerState {
  record: AnswerRecord = { status: 'unanswered', deadline: null, submissionFailed: false }
  /** Time of the last visible change. */
  private now: number
  #stopTimer = () => {}
  #isDisposed = false

  constructor(
    private readonly members: Pick<MemberService, 'roles'>,
    private readonly clock: Clock = systemClock,
  ) {
    this.now = clock.now()
    makeAutoObservable<this, 'members' | 'clock'>(this, { record: observableRef, members: false, clock: false })
  }

  /** Whether the member has the role for which the application asks how motivated they are. Administrators need this role, too. */
  get hasMotivationSurveyRole(): boolean {
    return this.members.roles.has(MemberRole.MotivationSurvey)
  }

  get isMotivationVisible(): boolean {
    return this.hasMotivationSurveyRole && this.record.status !== 'complete'
  }

  get isPending(): boolean {
    return this.record.status === 'pending'
  }

  get isCountingDown(): boolean {
    return this.record.status === 'unanswered' && this.record.deadline !== null
  }

  get secondsLeft(): number {
    return Math.max(0, Math.ceil(((this.record.deadline ?? this.now + countdown) - this.now) / second))
  }

  get showConfirmation(): boolean {
    return this.record.status === 'confirmed'
  }

  get isFading(): boolean {
    const { deadline } = this.record
    return this.showConfirmation && deadline !== null && this.now >= deadline - fade
  }

  /**
   * Closes the question about the motivation soon after the ride has begun. If an answer couldn't be stored, the question stays, so that
   * the rider can try again.
   */
  startCountdown() {
    const { deadline, submissionFailed } = this.record
    if (!this.#isOpen || deadline !== null || submissionFailed) return
    this.change({ status: 'unanswered', deadline: this.clock.now() + countdown })
  }

  async submitResponse(answer: MotivationAnswer, save: (answer: MotivationAnswer) => Promise<unknown>): Promise<void> {
    if (!this.#isOpen) return
    this.change({ status: 'pending' })
    try {
      await save(answer)
    } catch {
      return this.change({ status: 'unanswered', submissionFailed: true })
    }
    if (answer === MotivationAnswer.Dismissed) this.change({ status: 'complete' })
    else this.change({ status: 'confirmed', deadline: this.clock.now() + confirmation })
  }

  dispose() {
    this.#isDisposed = true
    this.#stopTimer()
  }

  get #isOpen(): boolean {
    return !this.#isDisposed && this.hasMotivationSurveyRole && this.record.status === 'unanswered'
  }

  private change(record: Partial<AnswerRecord> & Pick<AnswerRecord, 'status'>) {
    if (this.#isDisposed) return
    this.#stopTimer()
    this.record = { deadline: null, submissionFailed: false, ...record }
    this.look()
  }

  /** Reads the clock, and does so again when the question or its confirmation has to disappear. */
  private look() {
    this.now = this.clock.now()
    const { status, deadline } = this.record
    if (deadline === null) return
    if (this.now >= deadline) return this.change({ status: 'complete' })
    const next = status === 'unanswered' ? this.now + second : this.isFading ? deadline : deadline - fade
    this.#stopTimer = this.clock.after(Math.min(next, deadline) - this.now, () => this.look())
  }
}
