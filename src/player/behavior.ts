import { DisposerBag } from '../core/disposer-bag'
import { translate } from '../members/locale/catalog'
import { PlayerStageType } from './commands'
import type { PlayedIntervalSummary } from './interval-summaries'
import { messages } from './view-model/messages'
import type { WorkoutPlayerViewModel } from './view-model/workout-player-view-model'

export type RidingMode = 'default' | 'group'

/** Everything that differs between riding alone and in a group. The view model asks it, and never looks at the mode. */
export interface PlayerBehavior {
  readonly mode: RidingMode
  readonly canExtendWarmup: boolean
  /** False while somebody else decides when the ride starts and pauses. */
  readonly entertainPlayPauseProposal: boolean
  readonly isMinimalModeAllowed: boolean
  readonly isPauseAllowed: boolean
  readonly isPlayAllowed: boolean
  readonly isSeekAllowed: boolean
  readonly isWorkoutTextSoundEnabled: boolean
  readonly permitRampTestIntro: boolean
  /** A page that covers the player pauses the ride. */
  readonly pausesDueToNavigation: boolean
  /** In these the window stays open until the rider has decided what becomes of the ride. */
  readonly stagesBlockingAppClose: readonly (PlayerStageType | null)[]
  /** May follow an `inactivate`. */
  activate(): void
  inactivate(): void
  /** The rider closes the window before the first start. */
  closeApp(): void
  debugSeekToEnd(): void
  /** Where a ride goes on that is started again. */
  getPlayProposalTick(): number
  onDeviceStateChanged(): void
  /** The rider gives up a ramp test that was too short for a result. */
  onDiscardingIncompleteRampTest(): void
  onEnd(): EndPlan
  onTick(tick: number): void
  onUpdateIntervalSummary(summary: PlayedIntervalSummary): void
}

/** How a ride ends that the rider wants to end. */
export interface EndPlan {
  readonly modalTitle: string
  /** Before the rider is asked. */
  readonly pause: boolean
  /** A ramp test asks its own questions. */
  readonly requiresRampTestEndHandling: boolean
  /** After the ride was saved, discarded or left. */
  finalize(): void
}

/** Riding alone. Others build on it. */
export class DefaultPlayerBehavior implements PlayerBehavior {
  readonly mode: RidingMode = 'default'
  readonly canExtendWarmup: boolean = true
  readonly isMinimalModeAllowed: boolean = true
  readonly isSeekAllowed: boolean = true
  readonly permitRampTestIntro: boolean = true
  readonly stagesBlockingAppClose: readonly (PlayerStageType | null)[] = [PlayerStageType.Running, PlayerStageType.Paused]
  /** What `activate` has begun. */
  protected disposer = new DisposerBag()

  constructor(protected readonly controller: WorkoutPlayerViewModel) {}

  get entertainPlayPauseProposal(): boolean {
    return true
  }

  get isPauseAllowed(): boolean {
    return true
  }

  get isPlayAllowed(): boolean {
    return true
  }

  get pausesDueToNavigation(): boolean {
    return true
  }

  get isWorkoutTextSoundEnabled(): boolean {
    return this.controller.isWorkoutTextEnabled && this.controller.member.settings.isWorkoutTextSoundEnabled
  }

  activate() {
    this.controller.playPause.setIsP2pAllowedByBehavior(true)
  }

  inactivate() {
    this.disposer.dispose()
    this.disposer = new DisposerBag()
  }

  closeApp() {}

  debugSeekToEnd() {
    const lastTick = this.controller.course?.lastTick
    if (lastTick !== undefined) this.controller.requestSeek(lastTick - 1)
  }

  getPlayProposalTick(): number {
    return (this.controller.tickToDisplay ?? -1) + 1
  }

  onDeviceStateChanged() {}
  onDiscardingIncompleteRampTest() {}

  onEnd(): EndPlan {
    return { modalTitle: translate(messages.endWorkout), pause: true, requiresRampTestEndHandling: true, finalize() {} }
  }

  onTick(_tick: number) {}
  onUpdateIntervalSummary(_summary: PlayedIntervalSummary) {}
}

/** There's one for each mode that a window offers. */
export class PlayerBehaviorFactory {
  /** Reads what it needs, before the first ride. */
  async init(): Promise<void> {}

  create(controller: WorkoutPlayerViewModel): PlayerBehavior {
    return new DefaultPlayerBehavior(controller)
  }
}
