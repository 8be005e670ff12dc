import { compareStructural, reaction, runInAction } from 'mobx'
import { translate } from '../members/locale/catalog'
import { DefaultPlayerBehavior, type EndPlan, type PlayerBehaviorFactory } from '../player/behavior'
import { PlayerMessage, PlayerStage, PlayerStageType } from '../player/commands'
import { roundTargetPower } from '../player/course/course-at-tick'
import type { PlayedIntervalSummary } from '../player/interval-summaries'
import type { WorkoutPlayerViewModel } from '../player/view-model/workout-player-view-model'
import { messages } from './messages'
import { type GroupPlayerBridge, steersOwnRide } from './player-bridge'
import type { GroupPlayerStatus } from './protocol'

/**
 * How the player behaves in a group ride. One rider, the host, starts, pauses and continues the ride for all. In a ramp test, which ends
 * for each rider at another time, riders only follow the host until their own test has begun. Those who join later can only watch.
 */
export class GroupModeBehavior extends DefaultPlayerBehavior {
  override readonly mode = 'group'
  override readonly canExtendWarmup = false
  override readonly isMinimalModeAllowed = false
  override readonly isSeekAllowed = false
  override readonly permitRampTestIntro = false
  override readonly stagesBlockingAppClose = [null, PlayerStageType.Running, PlayerStageType.Paused]
  #isClosing = false

  constructor(
    controller: WorkoutPlayerViewModel,
    private readonly group: GroupPlayerBridge,
  ) {
    super(controller)
  }

  get isMaster(): boolean {
    return this.group.isMaster
  }

  override get entertainPlayPauseProposal(): boolean {
    return !this.controller.isSpectating
  }

  override get isPauseAllowed(): boolean {
    return this.#isOwnHost || (this.controller.isRampTest && !this.controller.countdown.isCountingDown)
  }

  override get isPlayAllowed(): boolean {
    return this.#isOwnHost || (this.controller.isRampTest && this.controller.stage === PlayerStage.Paused)
  }

  override get isWorkoutTextSoundEnabled(): boolean {
    return false
  }

  override get pausesDueToNavigation(): boolean {
    return this.controller.isRampTest || (this.isMaster && this.controller.countdown.isCountingDown)
  }

  override activate() {
    const { controller, group } = this
    const { countdown, playPause } = controller
    const follow = (status: GroupPlayerStatus) => this.#follow(status)
    group.remoteMasterStatusEventListener = follow
    const connection = group.currentConnection
    const now = { fireImmediately: true }
    this.disposer.add(
      () => {
        if (group.remoteMasterStatusEventListener === follow) group.remoteMasterStatusEventListener = undefined
      },
      // If the ride's screen never finished loading, stay connected to the group for the next attempt.
      () => controller.isAttachedToPlayer && group.disposeConnection(connection),
      reaction(
        () => controller.isSpectating,
        (isSpectating) => playPause.onSpectatorMode(isSpectating),
        now,
      ),
      () => {
        playPause.onSpectatorMode(false)
        // A rider who leaves the group no longer just watches.
        runInAction(() => void (controller.isSpectating = false))
      },
      reaction(
        () => this.#status,
        (status) => group.onPlayerStatusChanged(status),
        { ...now, equals: compareStructural },
      ),
      reaction(
        () => !controller.member.hideGroupWorkoutGuide,
        (isReading) => controller.setKeyboardInputDisabled(isReading),
        now,
      ),
      // After the group ride, keys control the player again, unless another page covers it.
      () => controller.setKeyboardInputDisabled(controller.navigationTarget !== null),
      reaction(
        () => this.isMaster && countdown.mode === 'remote',
        (isOrphaned) => {
          if (!isOrphaned) return
          // If this rider has lost the connection, the others start without them, so the countdown continues here. If the host has left,
          // the countdown is cancelled.
          if (group.isCutOff) countdown.countOnAlone()
          else this.#cancelCountdown()
        },
        now,
      ),
      reaction(
        () => this.isMaster && controller.stage === null,
        (isToStart) => isToStart && this.#takePart(),
        now,
      ),
      // A rider who was removed from the group doesn't receive the rest of the host's countdown, so cancel it.
      () => countdown.mode === 'remote' && this.#cancelCountdown(),
    )
    playPause.setIsP2pAllowedByBehavior(false)
  }

  /**
   * Called when the rider closes the window before the ride has started. The others are told first, so that the rider disappears from their
   * screens at once.
   */
  override closeApp() {
    if (this.#isClosing) return
    this.#isClosing = true
    this.group.requestLeaveWorkout()
    this.controller.unblockAndCloseApp()
  }

  override debugSeekToEnd() {
    this.#seek((this.controller.course?.lastTick ?? 0) - 1)
  }

  override getPlayProposalTick(): number {
    return this.controller.reportedNextTick ?? 0
  }

  override onDeviceStateChanged() {
    this.group.onDeviceStateChanged(this.controller.deviceState)
  }

  /** Called when a rider gives up a ramp test. A rider who is alone can leave; one in a group stays and watches. */
  override onDiscardingIncompleteRampTest() {
    const { controller, group } = this
    runInAction(() => {
      if (controller.isSpectating || group.riders === 0) controller.canLeaveGroupRampTest = true
      else controller.isSpectating = true
    })
  }

  override onEnd(): EndPlan {
    return {
      modalTitle: translate(messages.leaveWorkout),
      pause: false,
      requiresRampTestEndHandling: !this.controller.isSpectating,
      finalize: () => this.group.requestLeaveWorkout(),
    }
  }

  override onTick(tick: number) {
    const { course } = this.controller
    this.group.onTick(course && { tick, target: roundTargetPower(course.targetPowerAtTickUnrounded(tick)) })
  }

  override onUpdateIntervalSummary(summary: PlayedIntervalSummary) {
    this.group.onUpdateIntervalSummary(summary)
  }

  get #isOwnHost(): boolean {
    return steersOwnRide(this.group, this.controller.stage)
  }

  get #status(): GroupPlayerStatus {
    const { countdown, stage, reportedNextTick, testResult, rollingFtpSuggestionCalculator } = this.controller
    return {
      countdownSeconds: countdown.seconds,
      hasCountdownCompletedOnce: countdown.hasCompletedOnce,
      isCountingDown: countdown.isCountingDown,
      stage,
      nextTick: reportedNextTick,
      testResult: testResult ?? null,
      liveFtp: rollingFtpSuggestionCalculator?.suggestedFtp,
    }
  }

  /** Makes this rider's player follow the host's: it starts, pauses and continues with it. Does nothing once this ride is over. */
  #follow(host: GroupPlayerStatus) {
    const { controller } = this
    if (controller.stage === null && host.stage === null) this.#takePart()
    if (controller.isSpectating || controller.isWorkoutEndedByAnyMeans) return
    const hostTick = host.nextTick ?? 0
    if (controller.isRampTest && controller.stage === null && host.stage !== null && hostTick > 0) return this.#watch()
    // Don't follow a host whose ride is over: it would move this rider to the second at which that ride ended.
    if (this.group.hasHostFinished) return
    // If this rider has started already, ignore the countdown of a new host.
    if (controller.stage === null) controller.countdown.onRemoteMasterStatusEvent(host)
    const ownTick = controller.reportedNextTick ?? 0
    if (controller.stage === null && hostTick !== ownTick) {
      this.#log(`Sync nextTick with master (us:${ownTick} them:${hostTick})`)
      controller.rideRecording.deleteTicksAfter(hostTick - 1)
      this.#seek(hostTick)
    }
    if (host.stage === controller.stage || (controller.isRampTest && controller.stage !== null)) return
    this.#log(`Sync stage with master (us: ${controller.stage} them:${host.stage})`)
    if (host.stage === PlayerStage.Paused) controller.playPause.onRemotePause()
    else if (host.stage === PlayerStage.Running) controller.playPause.onRemotePlay()
  }

  #watch() {
    const { controller } = this
    const { modalService } = controller
    runInAction(() => void (controller.isSpectating = true))
    modalService.closeModal()
    modalService.openModal({
      basicModalProps: {
        title: translate(messages.testInProgress),
        text: translate(messages.testInProgressText),
        primaryButton: { content: translate(messages.okay), onClick: () => modalService.closeModal() },
      },
    })
  }

  /**
   * Lets a rider who only watched a ramp test take part in the next one. Called while the host hasn't begun it, and when this rider becomes
   * the host: one who only watches couldn't start it.
   */
  #takePart() {
    runInAction(() => void (this.controller.isSpectating = false))
  }

  #cancelCountdown() {
    this.controller.textController.clearNonInstructionalText()
    this.controller.countdown.cancelCountdown()
  }

  #seek(tick: number) {
    this.controller.send({ type: PlayerMessage.Seek, tick })
  }

  #log(line: string) {
    this.controller.logger.logWithoutIndexing(line)
  }
}

export class GroupModeBehaviorFactory implements PlayerBehaviorFactory {
  constructor(private readonly group: GroupPlayerBridge) {}

  async init(): Promise<void> {}

  create(controller: WorkoutPlayerViewModel): GroupModeBehavior {
    return new GroupModeBehavior(controller, this.group)
  }
}
