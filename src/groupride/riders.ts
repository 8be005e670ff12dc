import { Duration } from 'luxon'
import { action, computed, makeObservable, observable, observableRef, runInAction } from 'mobx'
import { type Clock, systemClock } from '../core/clock'
import { formatDuration } from '../domain/helpers/dates'
import type { PlayedIntervalSummary } from '../player/interval-summaries'
import type { FtpTestResult } from '../player/view-model/ftp-prompts'
import { PowerGaugeModel } from '../player/view-model/power-gauge'
import { MicLevelStore } from './media/mic-level'
import { type GroupMessage, GroupMessageType, type GroupRiderData, type GroupRoomInfo } from './protocol'
import { RiderPowerStats } from './rider-power-stats'

/** What is known of another rider in the group, such as their name. */
export interface RiderIdentity {
  /** The rider's number in the group. Undefined if only their sound and video are known so far. */
  readonly actorNr?: number
  readonly username: string
  /** Id of the installed application, as a member may ride on several computers. */
  readonly instanceId: string
  readonly memberId?: number
  readonly firstName?: string | null
  /** FTP in watts. */
  readonly ftp?: number
  readonly gitCommitHash?: string
  readonly appVersion?: string
  /** Id of the workout that this rider has opened. */
  readonly workoutId?: number
  /** True for a simulated rider or a copy of one, which administrators can add for tests. */
  readonly isDebug?: boolean
}

/** Loudness of a rider's voice. */
export interface VoiceLevel {
  /** Loudness from 0 to 255. */
  readonly micLevelBucket: number
  dispose(): void
}

export interface RidersSurroundings {
  readonly clock?: Clock
  readonly listen?: (voice: MediaStream) => VoiceLevel
}

const hear = (voice: MediaStream): VoiceLevel => new MicLevelStore(voice)

/** Values and services that all riders of a group share. */
interface RoomContext {
  /** Id of the room's workout. */
  readonly workoutId: number | undefined
  readonly ticker: UpdateTicker
  readonly listen: (voice: MediaStream) => VoiceLevel
}

/** Identifies a rider in a group. The same rider gets the same key from their readings and from their sound and video. */
export const riderKey = (username: string, instanceId: string) => `${username}-${instanceId}`

/** Another rider of the group, with name, readings, sound and video. All changing values are observable. */
export class GroupRider {
  actorNr: number | undefined
  readonly username: string
  readonly instanceId: string
  readonly memberId: number | undefined
  readonly gitCommitHash: string | undefined
  readonly appVersion: string | undefined
  readonly isDebug: boolean
  readonly localWorkoutId: number | undefined
  readonly riderWorkoutId: number | undefined

  firstName: string | undefined
  /** FTP and suggested FTP in watts. */
  ftp: number | undefined
  liveSuggestedFtp: number | null = null
  testResult: FtpTestResult | null = null
  /** The second of the workout that this rider is riding. Null before the start. */
  tick: number | null = null
  targetWatts: Sides = noTarget
  targetPercent: Sides = noTarget
  currentIntervalSummary: PlayedIntervalSummary | null = null
  isCameraOn = false
  isMicrophoneOn = false

  isConnectedToPhoton: boolean
  /** True while the rider has lost the connection to the group but may return. */
  isSuspendedFromPhoton = false
  isConnectedToLiveSwitch = false
  audioStreamState: RTCPeerConnectionState = 'new'
  videoStreamState: RTCPeerConnectionState = 'new'
  downstreamConnectionState: RTCPeerConnectionState = 'new'
  audioStream: MediaStream | null = null
  videoStream: MediaStream | null = null
  analyser: VoiceLevel | null = null

  /** The real rider, if this one is a copy that an administrator has added for tests. */
  parentRider: GroupRider | null = null
  /** Adds a copy of this rider to the screen, for administrators who test larger groups. */
  copyDownstreamConnection: (() => Promise<unknown>) | undefined
  readonly powerBarViewModel = new PowerGaugeModel(new RiderPowerStats(this))
  private received: GroupRiderData = { p: { t: 'w', v: null }, sP: null }
  readonly #duplicates = new Set<GroupRider>()
  #duplicateConnection: { close(): unknown } | undefined
  /** The rider's readings as they are shown. They change at a steady rate, however often new readings arrive. */
  readonly #shown = computed(() => ({ ...this.received, updateId: this.around.ticker.updateId }), {
    equals: (one, other) => one.updateId === other.updateId,
  })

  constructor(
    identity: RiderIdentity,
    private readonly around: RoomContext,
  ) {
    this.actorNr = identity.actorNr
    this.username = identity.username
    this.instanceId = identity.instanceId
    this.memberId = identity.memberId
    this.gitCommitHash = identity.gitCommitHash
    this.appVersion = identity.appVersion
    this.isDebug = identity.isDebug ?? false
    this.localWorkoutId = around.workoutId
    this.riderWorkoutId = identity.workoutId
    this.firstName = identity.firstName ?? undefined
    this.ftp = identity.ftp
    this.isConnectedToPhoton = identity.actorNr !== undefined
    makeObservable<this, 'received'>(this, {
      firstName: observable,
      ftp: observable,
      liveSuggestedFtp: observable,
      testResult: observableRef,
      tick: observable,
      targetWatts: observableRef,
      targetPercent: observableRef,
      currentIntervalSummary: observableRef,
      received: observableRef,
      isCameraOn: observable,
      isMicrophoneOn: observable,
      isConnectedToPhoton: observable,
      isSuspendedFromPhoton: observable,
      isConnectedToLiveSwitch: observable,
      audioStreamState: observable,
      videoStreamState: observable,
      downstreamConnectionState: observable,
      audioStream: observableRef,
      videoStream: observableRef,
      analyser: observableRef,
      parentRider: observableRef,
      actorNr: observable,
      intervalRemaining: computed,
      onEventFromThisRider: action,
      setMutableProps: action,
      setConnectedToPhoton: action,
      setSuspendedFromPhoton: action,
      setConnectedToLiveSwitch: action,
      setDownstreamConnectionState: action,
      setAudioStreamState: action,
      setVideoStreamState: action,
      setVideoStream: action,
      setAudioStream: action,
      setParentRider: action,
    })
  }

  get key(): string {
    return riderKey(this.username, this.instanceId)
  }

  get ridingDifferentWorkout(): boolean {
    return this.riderWorkoutId !== this.localWorkoutId
  }

  /** Latest readings for the screen. */
  get deviceState(): GroupRiderData {
    return this.#shown.get()
  }

  get heartRate(): GroupRiderData['h'] {
    return this.deviceState.h
  }

  get cadence(): GroupRiderData['c'] {
    return this.deviceState.c
  }

  get power(): GroupRiderData['p'] {
    return this.deviceState.p
  }

  /** Target power in watts. */
  get target(): number | null {
    return this.targetWatts.right
  }

  get ftpPercent(): number | null {
    return this.targetPercent.right
  }

  get intervalRemaining(): string {
    const { tick, currentIntervalSummary: summary } = this
    if (tick === null || !summary) return '---'
    const left = Duration.fromObject({ seconds: Math.max(0, summary.endTick - tick) })
    return formatDuration(left, left.as('hours') < 1 ? 'mm:ss' : 'h:mm:ss')
  }

  get audioGainLevel(): number {
    return this.analyser?.micLevelBucket ?? 0
  }

  onEventFromThisRider(message: GroupMessage) {
    switch (message.code) {
      case GroupMessageType.Data:
        this.received = message.value
        break
      case GroupMessageType.Tick: {
        const { value } = message
        if (!value) break
        this.tick = value.t
        this.targetWatts = { left: value.tLW, right: value.tRW }
        this.targetPercent = { left: value.tLP, right: value.tRP }
        break
      }
      case GroupMessageType.IntervalSummary: {
        const { value } = message
        this.currentIntervalSummary = value && {
          startTick: value.sT,
          endTick: value.eT,
          name: value.n,
          isCourseInterval: value.i,
          isFake: value.f,
          averagePower: value.aP,
          averageTargetPower: value.aTP,
          averageHeartRate: value.aHR,
          averageCadence: value.aC,
        }
        break
      }
      case GroupMessageType.Status: {
        const { liveFtp, testResult } = message.value
        this.liveSuggestedFtp = liveFtp ?? null
        // The result disappears when the rider no longer shares it.
        this.testResult = testResult ?? null
        if (testResult) this.ftp = testResult.ftp
        break
      }
      case GroupMessageType.MicrophoneStatus:
        this.isMicrophoneOn = message.value
        break
      case GroupMessageType.CameraStatus:
        this.isCameraOn = message.value
        break
    }
    for (const duplicate of this.#duplicates) duplicate.onEventFromThisRider(message)
  }

  /** Updates what can change about a rider during the ride. */
  setMutableProps({ firstName, ftp }: Pick<RiderIdentity, 'firstName' | 'ftp'>) {
    this.firstName = firstName ?? undefined
    this.ftp = ftp
  }

  setConnectedToPhoton(isConnected: boolean) {
    this.isConnectedToPhoton = isConnected
  }

  setSuspendedFromPhoton(isSuspended: boolean) {
    this.isSuspendedFromPhoton = isSuspended
  }

  setConnectedToLiveSwitch(isConnected: boolean) {
    this.isConnectedToLiveSwitch = isConnected
  }

  setDownstreamConnectionState(state: RTCPeerConnectionState) {
    this.downstreamConnectionState = state
  }

  setAudioStreamState(state: RTCPeerConnectionState) {
    this.audioStreamState = state
  }

  setVideoStreamState(state: RTCPeerConnectionState) {
    this.videoStreamState = state
  }

  setVideoStream(stream: MediaStream | null) {
    this.videoStream = stream
  }

  setAudioStream(stream: MediaStream | null) {
    this.analyser?.dispose()
    this.audioStream = stream
    this.analyser = stream && this.around.listen(stream)
  }

  setParentRider(rider: GroupRider | null) {
    this.parentRider = rider
  }

  addDuplicatedRider(rider: GroupRider) {
    this.#duplicates.add(rider)
  }

  removeDuplicatedRider(rider: GroupRider) {
    this.#duplicates.delete(rider)
  }

  setDuplicatedDownstreamConnection(connection: { close(): unknown }) {
    this.#duplicateConnection = connection
  }

  closeDuplicateConnection() {
    this.#duplicateConnection?.close()
  }

  /** Sets sample readings, so that developers can see how a rider is shown without having one. */
  debugSetValues() {
    const target = { tLP: 76, tRP: 76, tLW: 237, tRW: 237 }
    const averages = { aP: 240, aTP: 240, aHR: 146, aC: 93 }
    const messages: GroupMessage[] = [
      { code: GroupMessageType.Data, value: { c: 93, h: 146, p: { t: 'w', v: 240 }, sP: 240 } },
      { code: GroupMessageType.Tick, value: { t: 100, ...target, tm: 0 } },
      { code: GroupMessageType.IntervalSummary, value: { sT: 0, eT: 250, ...averages, n: '', i: true, f: false } },
    ]
    for (const message of messages) this.onEventFromThisRider(message)
  }

  dispose() {
    this.analyser?.dispose()
    this.#duplicates.clear()
  }
}

interface Sides {
  readonly left: number | null
  readonly right: number | null
}

const noTarget: Sides = { left: null, right: null }

/** Updates the shown readings of other riders at a steady rate, however often new ones arrive. */
class UpdateTicker {
  updateId = 0
  #stop = () => {}

  constructor(private readonly clock: Clock) {
    makeObservable(this, { updateId: observable })
    this.#wait()
  }

  dispose() {
    this.#stop()
  }

  #wait() {
    this.#stop = this.clock.after(750, () => {
      this.#wait()
      runInAction(() => void this.updateId++)
    })
  }
}

/** The other riders in a group, in the order in which they joined. The list is observable. */
export class GroupRiders {
  readonly #riders = observable.map<string, GroupRider>({}, { deep: false })
  readonly #around: RoomContext & { ticker: UpdateTicker }
  #debugCount = 0

  constructor({ workoutId }: Pick<GroupRoomInfo, 'workoutId'>, { clock = systemClock, listen = hear }: RidersSurroundings = {}) {
    this.#around = { workoutId, listen, ticker: new UpdateTicker(clock) }
  }

  get all(): GroupRider[] {
    return [...this.#riders.values()]
  }

  get count(): number {
    return this.#riders.size
  }

  get(key: string): GroupRider | undefined {
    return this.#riders.get(key)
  }

  add(identity: RiderIdentity): GroupRider {
    const rider = new GroupRider(identity, this.#around)
    runInAction(() => this.#riders.set(rider.key, rider))
    return rider
  }

  addDebug(memberId: number): GroupRider {
    const username = `Debug User ${++this.#debugCount}`
    const { workoutId } = this.#around
    return this.add({ username, memberId, workoutId, ftp: 310, instanceId: crypto.randomUUID(), isDebug: true })
  }

  remove(key: string) {
    const rider = this.#riders.get(key)
    runInAction(() => this.#riders.delete(key))
    rider?.dispose()
  }

  purge() {
    this.#around.ticker.dispose()
    for (const rider of this.all) rider.dispose()
    runInAction(() => this.#riders.clear())
  }
}
