import { action, compareStructural, makeObservable, observable, observableRef, reaction } from 'mobx'
import { type Clock, systemClock } from '../core/clock'
import type { DeviceState } from '../devices/model/active-device-subject'
import { PlayerStage } from '../player/commands'
import type { TargetPower } from '../player/course/course-at-tick'
import type { PlayedIntervalSummary } from '../player/interval-summaries'
import {
  type GroupMessage,
  GroupMessageType,
  type GroupPlayerStatus,
  type GroupRiderData,
  type HostDisableAudioVideo,
  type HostRemoveAthlete,
  type SharedPower,
} from './protocol'
import { RepeatingInvocation } from './repeating-invocation'
import { ReusableDisposer } from './reusable-disposer'

/** What the member shows to the others. */
export interface GroupShareSettings {
  /** The member's, in watts. */
  readonly ftp: number
  readonly powerInPercentFtp: boolean
  readonly shareCadence: boolean
  readonly shareHeartRate: boolean
  readonly shareLiveFtp: boolean
}

/** A second that the player has recorded. */
export interface PlayedTick {
  readonly tick: number
  /** In whole watts. */
  readonly target: TargetPower
}

type Leading = Pick<GroupPlayerBridge, 'isMaster'> & Partial<Pick<GroupPlayerBridge, 'isHostResting' | 'hasHostFinished'>>

/** Whether a rider at this stage starts and pauses their own ride: they lead, or nobody does. */
export const steersOwnRide = ({ isMaster, isHostResting, hasHostFinished }: Leading, stage: PlayerStage | null): boolean =>
  isMaster || !!hasHostFinished || (!!isHostResting && stage !== null)

/**
 * Stands between the player and the room: it tells the room what the rider does, as often as the others need to know, and the player
 * what the host does. By itself it's that of a rider without a room.
 */
export abstract class GroupPlayerBridge {
  /** What the current connection has begun. */
  protected readonly disposer = new ReusableDisposer(true)
  protected readonly deviceDataEventInvocation: RepeatingInvocation<GroupRiderData>
  protected readonly statusEventInvocation: RepeatingInvocation<GroupPlayerStatus>
  protected deviceState: DeviceState | undefined = undefined
  protected playerStatus: GroupPlayerStatus | undefined = undefined
  /** The host has told where the ride stands. */
  receivedStatusEvent = false
  /** The host's ride is over or hasn't begun, and perhaps nobody sits at that screen. Whoever rides steers their own. */
  isHostResting = false
  /** The host's ride is over. Who comes now begins their own. */
  hasHostFinished = false
  /** Hears each status of the host. */
  remoteMasterStatusEventListener: ((status: GroupPlayerStatus) => void) | undefined
  /** Hears that the host has removed this rider. */
  kickedFromRoomListener: (() => void) | undefined
  #connection = 0

  constructor(clock: Clock = systemClock) {
    this.deviceDataEventInvocation = new RepeatingInvocation<GroupRiderData>(
      (value) => value && this.raise({ code: GroupMessageType.Data, value }),
      { duration: 800, jitter: 50 },
      clock,
    )
    this.statusEventInvocation = new RepeatingInvocation<GroupPlayerStatus>(
      (value) => value && this.raise({ code: GroupMessageType.Status, value }),
      { duration: 1000, invokeImmediatelyOnChange: true },
      clock,
    )
    makeObservable<this, 'deviceState' | 'playerStatus'>(this, {
      deviceState: observableRef,
      playerStatus: observableRef,
      receivedStatusEvent: observable,
      isHostResting: observable,
      hasHostFinished: observable,
      onDeviceStateChanged: action,
      onPlayerStatusChanged: action,
      onRemoteMasterEvent: action,
    })
  }

  protected abstract get settings(): GroupShareSettings
  /** To all others, unless it names some. `afterSend` isn't called without a room. */
  abstract raise(message: GroupMessage, targetActors?: readonly number[], afterSend?: () => void): void
  /** The host has turned off somebody's device. */
  protected abstract handleHostMute(command: HostDisableAudioVideo): void
  protected abstract handleAthleteRemoved(command: HostRemoveAthlete): void

  /** This rider is the host. */
  get isMaster(): boolean {
    return false
  }

  get connected(): boolean {
    return false
  }

  /** So many others are there. */
  get riders(): number {
    return 0
  }

  /** In a room that can't be reached at the moment. */
  get isCutOff(): boolean {
    return false
  }

  get isReady(): boolean {
    return this.connected && this.riders > 0
  }

  get currentWorkoutId(): number | undefined {
    return undefined
  }

  get showAdminData(): boolean {
    return false
  }

  get connectionErrorCodes(): readonly number[] {
    return []
  }

  get timeoutErrorCodes(): readonly number[] {
    return []
  }

  /** False when something on the way keeps the application from the room service. */
  checkSocketSuccess(): boolean {
    return true
  }

  /** Counts the connections, so that whoever belongs to an older one leaves the newer alone. */
  get currentConnection(): number {
    return this.#connection
  }

  /** Begins a new connection, and ends the one before. */
  init() {
    this.#connection++
    this.disposer.dispose()
    const now = { fireImmediately: true }
    this.disposer.add(
      reaction(
        () => this.data,
        (data) => this.deviceDataEventInvocation.setValue(data),
        now,
      ),
      () => this.deviceDataEventInvocation.dispose(),
      reaction(
        () => this.status,
        (status) => this.statusEventInvocation.setValue(status),
        { ...now, equals: compareStructural },
      ),
      () => this.statusEventInvocation.dispose(),
    )
  }

  dispose() {
    this.disposer.dispose()
  }

  /** Unless there's a newer one. */
  disposeConnection(connection: number) {
    if (connection === this.#connection) this.dispose()
  }

  /** The others hear of it before the connection ends. A rider who joins again meanwhile stays. */
  requestLeaveWorkout() {
    const left = ++this.#connection
    this.raise({ code: GroupMessageType.RiderRequestedLeaveWorkout }, undefined, () => this.disposeConnection(left))
  }

  // What the player tells

  onDeviceStateChanged(state: DeviceState) {
    this.deviceState = state
  }

  onPlayerStatusChanged(status: GroupPlayerStatus) {
    this.playerStatus = status
  }

  /** Null without a course. */
  onTick(played: PlayedTick | null) {
    const value = played && {
      t: played.tick,
      tLP: played.target.leftPercent,
      tLW: played.target.leftWatts,
      tRP: played.target.rightPercent,
      tRW: played.target.rightWatts,
      tm: Math.floor(Date.now() / 1000),
    }
    this.raise({ code: GroupMessageType.Tick, value })
  }

  onUpdateIntervalSummary(summary: PlayedIntervalSummary | null) {
    if (!summary) return
    const value = {
      sT: summary.startTick,
      eT: summary.endTick,
      n: summary.name,
      i: summary.isCourseInterval,
      f: summary.isFake,
      aP: summary.averagePower,
      aTP: summary.averageTargetPower,
      aHR: summary.averageHeartRate,
      aC: summary.averageCadence,
    }
    this.raise({ code: GroupMessageType.IntervalSummary, value })
  }

  // What the host tells

  onRemoteMasterEvent(message: GroupMessage) {
    switch (message.code) {
      case GroupMessageType.Status:
        this.receivedStatusEvent = true
        this.isHostResting = message.value.stage !== PlayerStage.Running && message.value.stage !== PlayerStage.Paused
        this.hasHostFinished = this.isHostResting && message.value.stage !== null
        this.remoteMasterStatusEventListener?.(message.value)
        break
      case GroupMessageType.HostDisableAudioVideo:
        this.handleHostMute(message.value)
        break
      case GroupMessageType.HostRemoveAthlete:
        this.handleAthleteRemoved(message.value)
        break
    }
  }

  protected get data(): GroupRiderData | undefined {
    const { deviceState, settings } = this
    if (!deviceState) return undefined
    const { cadence, heartRate, smoothedPower } = deviceState
    return {
      ...(settings.shareCadence && { c: cadence }),
      ...(settings.shareHeartRate && { h: heartRate }),
      p: sharedPower(smoothedPower, settings),
      sP: smoothedPower,
    }
  }

  protected get status(): GroupPlayerStatus | undefined {
    const { playerStatus, settings } = this
    if (!playerStatus || settings.shareLiveFtp) return playerStatus
    const { liveFtp: _liveFtp, testResult: _testResult, ...shared } = playerStatus
    return shared
  }
}

/** A percentage has two decimals, cut off. Without an FTP there is none. */
function sharedPower(watts: number | null, { powerInPercentFtp, ftp }: GroupShareSettings): SharedPower {
  if (!powerInPercentFtp) return { t: 'w', v: watts }
  return { t: '%', v: watts === null || !(ftp > 0) ? null : Math.trunc((10_000 * watts) / ftp) / 100 }
}
