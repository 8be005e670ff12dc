import { makeAutoObservable, observableRef, runInAction } from 'mobx'
import type { WorkoutComparison, WorkoutsEndpoint } from '../api/endpoints/workouts'
import type { OnlineService } from '../api/online'
import type { MessageBus } from '../core/bus/message-bus'
import type { Clock } from '../core/clock'
import { describeErrorMessage } from '../core/logging/errors'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import { trackedAction } from '../core/tracked-action'
import { FtpTestWorkouts, isFtpTestWorkout, isSurveyExcludedWorkout } from '../domain/ftp'
import type { WorkoutStore } from '../domain/workouts/stores'
import type { Workout } from '../domain/workouts/workout'
import { WorkoutType } from '../enums/activity'
import { ComparisonStatus, RelativeComparison } from '../enums/coaching'
import { ProgressionId } from '../enums/progression'
import type { MemberSettingService } from '../members/member-settings'
import { MemberSettingKey } from '../members/setting-keys'

export enum AiWorkoutCheckState {
  Analyzing = 0,
  GoodChoice = 1,
  NewSuggestion = 2,
  NewSuggestionCloseEnough = 3,
  NewSuggestionTooHard = 4,
  NeedFtpTest = 5,
  Error = 6,
}

export interface CheckServices {
  readonly endpoint: Pick<WorkoutsEndpoint, 'compare'>
  readonly workouts: Pick<WorkoutStore, 'fetchById'>
  readonly settings: Pick<MemberSettingService, 'value'>
  readonly online: Pick<OnlineService, 'isOnline'>
  readonly messageBus: Pick<MessageBus, 'publish'>
  readonly log: TaggedLogger
  readonly clock: Clock
}

/** Values with which administrators replace those in the web service's answer, to test this check. Null keeps the answer's value. */
export type CheckOverrides = {
  [name in 'idealWorkoutId' | 'improvement' | 'relativeComparison' | 'status']: number | null
}

const noOverrides: CheckOverrides = { idealWorkoutId: null, improvement: null, relativeComparison: null, status: null }

/**
 * Shortest time in milliseconds for which the rider sees that the workout is being checked. A faster answer would make the panel flicker.
 */
const shortestCheck = 2000

/** Asks the web service before a ride whether another workout would benefit the rider more today, and lets them choose. */
export class AiWorkoutCheckStore {
  /** True while the web service checks the workout. Meanwhile, and while the result is shown, pedalling doesn't start the ride. */
  loading = false
  isShown = false
  showAdminMode = false
  switchingWorkout = false
  originalWorkout: Workout | null = null
  idealWorkout: Workout | null = null
  overrides = noOverrides
  private result: WorkoutComparison | null = null
  private plannedActivityId: string | null = null
  /** True once the rider has seen the message that the web service has replaced their workout by a better one. */
  private isChangeTold = false
  private search = new AbortController()

  constructor(
    private readonly workoutId: number,
    private readonly services: CheckServices,
    /** Reloads the player with this workout. */
    private readonly acceptWorkout: (workoutId: number, plannedActivityId: string | null) => unknown,
  ) {
    makeAutoObservable<this, 'result' | 'workoutId' | 'services' | 'acceptWorkout' | 'search'>(this, {
      originalWorkout: observableRef,
      idealWorkout: observableRef,
      overrides: observableRef,
      result: observableRef,
      workoutId: false,
      services: false,
      acceptWorkout: false,
      search: false,
    })
  }

  get state(): AiWorkoutCheckState {
    const { loading, result } = this
    if (loading) return AiWorkoutCheckState.Analyzing
    if (result && needFtpTest.includes(result.status)) return AiWorkoutCheckState.NeedFtpTest
    if (result?.status !== ComparisonStatus.Success) return AiWorkoutCheckState.Error
    return stateOf[result.relativeComparison] ?? AiWorkoutCheckState.NewSuggestion
  }

  /** How much likelier the rider is to complete the suggested workout than the chosen one, in percent. It may exceed 100. */
  get percentImprovement(): number {
    return Math.round(100 * (this.result?.improvement ?? 0))
  }

  /** How likely the rider is to fail the chosen workout, in percent, such as "12.3". Null for 10 % or less. */
  get originalFailurePercent(): string | null {
    const percent = 100 * (this.result?.originalPrediction?.failed ?? 0)
    return percent > 10 ? percent.toFixed(1) : null
  }

  /** Asks the web service for a better workout. Does nothing for some workouts, such as tests, and for riders who have turned this off. */
  async init(plannedActivityId: string | null = null): Promise<void> {
    this.plannedActivityId = plannedActivityId
    if (!this.isWanted) return
    this.loading = true
    const { log } = this.services
    const search = new AbortController()
    this.search = search
    /** Applies changes unless the rider has closed the panel meanwhile: a late answer mustn't reopen it or delay the ride. */
    const update = (changes: () => void) => void (search.signal.aborted || runInAction(changes))
    try {
      const original = await this.workoutWith(this.workoutId)
      if (!original || !canBeCompared(original)) return
      update(() => {
        this.originalWorkout = original
        this.isShown = true
      })
      const { result, ideal } = await this.compare(search.signal)
      update(() => {
        this.idealWorkout = ideal
        this.result = result
      })
    } catch (error) {
      if (!search.signal.aborted) log.logWithoutIndexing(`Error checking AI RPE comparison: ${describeErrorMessage(error)}`)
    } finally {
      update(() => (this.loading = false))
    }
  }

  /** Asks the web service again, for administrators who have changed the `overrides`. */
  async initAdmin(): Promise<void> {
    this.loading = true
    this.result = null
    await this.pause(200)
    runInAction(() => (this.loading = false))
    await this.init(this.plannedActivityId)
  }

  async acceptIdealWorkout(): Promise<void> {
    if (!this.idealWorkout) return
    this.switchingWorkout = true
    await this.acceptWorkout(this.idealWorkout.id, this.plannedActivityId)
    runInAction(() => {
      this.isShown = false
      this.switchingWorkout = false
    })
  }

  /** Called when the rider has seen that their workout is replaced by a better one. From now on, closing the panel accepts that. */
  tellChange() {
    this.isChangeTold = true
  }

  /**
   * Closes the panel with the suggested workout and cancels a running check. If the chosen workout was already the best one, it's accepted
   * as recommended.
   */
  onClose(reason: 'AiWorkoutCheckClosed' | 'AiWorkoutCheckKeepWorkout' = 'AiWorkoutCheckKeepWorkout') {
    const { state, result, idealWorkout, workoutId } = this
    this.search.abort()
    this.loading = false
    this.isShown = false
    if (state === AiWorkoutCheckState.GoodChoice || this.isChangeTold) void this.acceptIdealWorkout()
    const { improvement, relativeComparison, status } = result ?? {}
    const details = { workoutId, idealWorkoutId: idealWorkout?.id, improvement, relativeComparison, status }
    void this.services.messageBus.publish(trackedAction(reason, details))
  }

  setShowAdminMode(isShown: boolean) {
    this.showAdminMode = isShown
  }

  /** Changes the values that replace those in the web service's next answer. */
  setOverrides(changes: Partial<CheckOverrides>) {
    this.overrides = { ...this.overrides, ...changes }
  }

  resetOverrides() {
    this.overrides = noOverrides
  }

  private get isWanted(): boolean {
    const { settings, online } = this.services
    // Without the internet the web service can't look for a better workout.
    if (this.result || !online.isOnline) return false
    if (isFtpTestWorkout(this.workoutId) || isSurveyExcludedWorkout(this.workoutId)) return false
    return settings.value(MemberSettingKey.isAiWorkoutCheckEnabled) === true && settings.value(MemberSettingKey.ShowAdaptPlan)
  }

  private async compare(signal: AbortSignal) {
    const { endpoint, clock } = this.services
    const shown = this.pause(shortestCheck)
    const answer = await endpoint.compare(this.workoutId, new Date(clock.now()), signal)
    const result = answer && overridden(answer, this.overrides)
    const idealId = result && idealIn(result)
    const ideal = idealId && (await this.workoutWith(idealId))
    if (idealId && !ideal) throw new Error(`Workout ${idealId} isn't on this computer`)
    await shown
    return { result, ideal: ideal || null }
  }

  /** Loads a workout with its measured levels in each training zone, which some members see instead of the catalogue's. */
  private async workoutWith(id: number): Promise<Workout | null> {
    const workout = await this.services.workouts.fetchById(id)
    await workout?.load('measuredLevels')
    return workout
  }

  private pause(milliseconds: number): Promise<void> {
    return new Promise((resolve) => this.services.clock.after(milliseconds, resolve))
  }
}

const needFtpTest = [ComparisonStatus.InvalidFtp, ComparisonStatus.InvalidNoRecentActivities]

const idealIn = ({ status, idealWorkoutId }: WorkoutComparison): number | null =>
  needFtpTest.includes(status) ? FtpTestWorkouts.RampTest : status === ComparisonStatus.Success ? idealWorkoutId : null

const stateOf: Partial<Record<RelativeComparison, AiWorkoutCheckState>> = {
  [RelativeComparison.Ideal]: AiWorkoutCheckState.GoodChoice,
  [RelativeComparison.Close]: AiWorkoutCheckState.NewSuggestionCloseEnough,
  [RelativeComparison.TooHard]: AiWorkoutCheckState.NewSuggestionTooHard,
}

/**
 * True if the web service can compare this workout with others: it must be from the catalogue and train a zone. There are no predictions
 * for sprints.
 */
const canBeCompared = ({ isCustom, type, profileId, progressionId }: Workout): boolean =>
  !isCustom && type === WorkoutType.Custom && !!profileId && progressionId !== null && progressionId !== ProgressionId.Sprint

const overridden = (result: WorkoutComparison, overrides: CheckOverrides): WorkoutComparison => ({
  ...result,
  idealWorkoutId: overrides.idealWorkoutId || result.idealWorkoutId,
  improvement: overrides.improvement || result.improvement,
  relativeComparison: overrides.relativeComparison ?? result.relativeComparison,
  status: overrides.status ?? result.status,
})
