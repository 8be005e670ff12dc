import { DisposerBag } from '../core/disposer-bag'
import { translate } from '../members/locale/catalog'
import { PlayerStageType } from './commands'
import type { PlayedIntervalSummary } from './interval-summaries'
import { messages } from './view-model/messages'
import type { WorkoutPlayerViewModel } from './view-model/workout-player-view-model'

export type RidingMode = 'default' | 'group'

/** Everything that differs between riding alone and riding in a group. The screen's code asks this object instead of checking the mode. */
export interface PlayerBehavior {
  readonly mode: RidingMode
  readonly canExtendWarmup: boolean
  /** False while another member, the leader of the group, decides when the ride starts and pauses. */
  readonly entertainPlayPauseProposal: boolean
  readonly isMinimalModeAllowed: boolean
  readonly isPauseAllowed: boolean
  readonly isPlayAllowed: boolean
  readonly isSeekAllowed: boolean
  readonly isWorkoutTextSoundEnabled: boolean
  readonly permitRampTestIntro: boolean
  /** True if the ride pauses when the rider opens another page, such as the settings. */
  readonly pausesDueToNavigation: boolean
  /** Stages of a ride in which the window can't be closed until the rider has saved or discarded the ride. */
  readonly stagesBlockingAppClose: readonly (PlayerStageType | null)[]
  /** Begins to control how the workout player behaves. It may be called again after `inactivate`. */
  activate(): void
  inactivate(): void
  /** Called when the rider closes the window before the ride has started. */
  closeApp(): void
  debugSeekToEnd(): void
  /** Second of the workout at which a paused ride continues. */
  getPlayProposalTick(): number
  onDeviceStateChanged(): void
  /** Called when the rider gives up a ramp test that was too short for a result. */
  onDiscardingIncompleteRampTest(): void
  onEnd(): EndPlan
  onTick(tick: number): void
  onUpdateIntervalSummary(summary: PlayedIntervalSummary): void
}

/** What happens when the rider wants to end the ride. */
export interface EndPlan {
  readonly modalTitle: string
  /** True to pause the ride before the rider is asked whether to save it. */
  readonly pause: boolean
  /** True if the rider of a ramp test is asked other questions at the end, about the new FTP. */
  readonly requiresRampTestEndHandling: boolean
  /** Called after the ride was saved, discarded or left. */
  finalize(): void
}

/** How the workout player behaves when a member rides alone. The class for group rides extends this one. */
export class DefaultPlayerBehavior implements PlayerBehavior {
  readonly mode: RidingMode = 'default'
  readonly canExtendWarmup: boolean = true
  readonly isMinimalModeAllowed: boolean = true
  readonly isSeekAllowed: boolean = true
  readonly permitRampTestIntro: boolean = true
  readonly stagesBlockingAppClose: readonly (PlayerStageType | null)[] = [PlayerStageType.Running, PlayerStageType.Paused]
  /** Subscriptions that `activate` has made. */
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

/**
 * Creates the object that controls how the workout player behaves, alone or in a group. A window has one factory for each of these modes.
 */
export class PlayerBehaviorFactory {
  /** Loads what is needed for riding alone or in a group. Called before each ride. */
  async init(): Promise<void> {}

  create(controller: WorkoutPlayerViewModel): PlayerBehavior {
    return new DefaultPlayerBehavior(controller)
  }
}
