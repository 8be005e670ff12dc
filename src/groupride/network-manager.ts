import { makeObservable, observable, observableRef, reaction, runInAction } from 'mobx'
import type { MessageBus } from '../core/bus/message-bus'
import { describeErrorMessage } from '../core/logging/errors'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import { trackedAction } from '../core/tracked-action'
import type { Member } from '../members/member'
import { MemberSettingKey } from '../members/setting-keys'
import type { AudioVideoStreamManager } from './media/stream-manager'
import { PhotonClient, type PhotonClientSurroundings } from './photon-client'
import { GroupPlayerBridge, type GroupShareSettings } from './player-bridge'
import {
  type GroupMessage,
  GroupMessageType,
  type GroupRoomInfo,
  type HostDisableAudioVideo,
  type HostRemoveAthlete,
  type RoomConnectionResult,
} from './protocol'
import type { GroupRider } from './riders'
import { SocketStatusCollector } from './socket-status'
import { VideoGridController, type WindowSize } from './video-grid'

/** Connects the member to the sound and video of a group ride. */
export interface GroupMedia {
  start(room: GroupRoomInfo): Promise<unknown>
  stop(): unknown
}

export interface GroupRideSurroundings extends PhotonClientSurroundings {
  readonly members: { readonly current?: Pick<Member, 'id' | 'username' | 'firstName' | 'ftp' | 'isAdmin' | 'memberSettings'> | null }
  readonly messageBus: Pick<MessageBus, 'publish'>
  /** Log for messages of `DesktopGroupNetworkManager`. The other one, `log`, is for the connection to the other riders. */
  readonly managerLog: Pick<TaggedLogger, 'log' | 'logWithoutIndexing'>
  readonly windowSize: WindowSize
  readonly connectMedia?: (room: PhotonClient) => GroupMedia
}

interface Speaker {
  /** Number of the speaking rider in the group; −1 for the member at this computer. */
  readonly actorNr: number
  /** Loudness from 0 to 255. */
  readonly micLevelBucket: number
}

/** The number that stands for the member at this computer, when they are the loudest speaker. */
export const ownActorNr = -1
/** Sound is taken for a voice from this loudness on. Fans and chain noise stay below it. */
const audioGainThreshold = 20
/** Milliseconds for which the rider who speaks loudest stays marked on the screen. */
const speakerTime = 3000

/** The member's connection to a group ride, from joining to leaving it. Each window has one, which the player and the screens share. */
export class DesktopGroupNetworkManager extends GroupPlayerBridge {
  photonClient: PhotonClient | undefined = undefined
  gridController: VideoGridController | undefined = undefined
  readonly socketStatus = new SocketStatusCollector()
  liveSwitch: GroupMedia | undefined = undefined
  loudestSpeaker: Speaker | undefined = undefined
  /** True if the host of the group has turned off the member's microphone. The member can turn it on again. */
  hostDisabledAudio = false
  hostDisabledVideo = false
  /** True once the host has removed the member from the group. That may happen while the player is still loading. */
  isRemovedByHost = false
  #forgetSpeaker = () => {}

  constructor(
    readonly mediaDeviceHandler: AudioVideoStreamManager,
    private readonly around: GroupRideSurroundings,
  ) {
    super(around.service.clock)
    makeObservable(this, {
      photonClient: observableRef,
      gridController: observableRef,
      liveSwitch: observableRef,
      loudestSpeaker: observableRef,
      hostDisabledAudio: observable,
      hostDisabledVideo: observable,
    })
  }

  // Room

  /** Joins a group ride and leaves the previous one. Never rejects: the result contains the error. */
  async joinGroupWorkout(info: GroupRoomInfo): Promise<RoomConnectionResult> {
    await this.around.uniqueId.init()
    runInAction(() => {
      // Forget the status of an earlier ride, as the riders of the new group would follow it.
      this.playerStatus = undefined
      this.deviceState = undefined
      this.receivedStatusEvent = this.isHostResting = this.hasHostFinished = false
      this.hostDisabledAudio = this.hostDisabledVideo = this.isRemovedByHost = false
    })
    this.init()
    return this.createPhotonClient(info)
  }

  async createPhotonClient(info: GroupRoomInfo): Promise<RoomConnectionResult> {
    const { managerLog } = this.around
    try {
      const client = new PhotonClient(info, this.mediaDeviceHandler, this.around)
      client.remoteMasterEventListener = (message) => this.onRemoteMasterEvent(message)
      client.onSocketStatus = (port, status) => this.socketStatus.collect(port, status)
      runInAction(() => {
        this.photonClient = client
        this.gridController = new VideoGridController(this.around.windowSize, () => this.riders)
      })
      this.disposer.add(() => this.#leave(client), ...this.#followDevices())
      this.socketStatus.startCollecting()
      const result = await client.start()
      // If the member has joined another group ride meanwhile, `socketStatus` is needed for that one: don't stop it.
      const isCurrent = this.photonClient === client
      if (isCurrent) this.socketStatus.stopCollecting()
      const { successful, errorCode, roomName, errorMsg } = result
      managerLog.logWithoutIndexing(`joinGroupWorkout,${successful},${errorCode},${roomName},${errorMsg}`)
      if (successful && isCurrent) {
        this.disposer.add(this.mediaDeviceHandler.watchForMediaDeviceChanges('DesktopGroupNetworkManager'))
        void this.startLiveSwitch(info)
      }
      return result
    } catch (error) {
      this.socketStatus.stopCollecting()
      managerLog.log(`Error starting Photon client: ${describeErrorMessage(error)}`)
      return { successful: false }
    }
  }

  /** Called when joining a group ride has failed. False if the network blocks connections to the service that connects its riders. */
  override checkSocketSuccess(): boolean {
    return this.socketStatus.isWayOpen
  }

  /** Sends a message to other riders. It's sent a moment later, so that several changes at once arrive with their final values. */
  raise(message: GroupMessage, targetActors?: readonly number[], afterSend?: () => void) {
    const client = this.photonClient
    if (!client) return
    this.around.service.clock.after(0, () => {
      client.raise(message, targetActors && { targetActors })
      afterSend?.()
    })
  }

  /** A rider who has lost the connection to the group controls their own ride, but only once its countdown has begun. */
  override get isMaster(): boolean {
    const { photonClient: client, playerStatus, isCutOff } = this
    return isCutOff ? !!(playerStatus?.stage || playerStatus?.isCountingDown) : !!client?.isMaster
  }

  override get isCutOff(): boolean {
    return this.photonClient?.connected === false
  }

  override get connected(): boolean {
    return !!this.photonClient
  }

  override get riders(): number {
    return this.photonClient?.riders.count ?? 0
  }

  get currentPageOfRiders(): GroupRider[] {
    const { photonClient, gridController: grid } = this
    if (!photonClient || !grid) return []
    const { currentPage, pageSize } = grid
    return photonClient.riders.all.slice(currentPage * pageSize, (currentPage + 1) * pageSize)
  }

  override get currentWorkoutId(): number | undefined {
    return this.photonClient?.info.workoutId
  }

  get currentRoomName(): string | undefined {
    return this.photonClient?.roomName
  }

  get appVersion(): string {
    return this.around.systemInfo.appVersion
  }

  get settings(): GroupShareSettings {
    const { members, settings } = this.around
    return {
      ftp: members.current?.ftp ?? 0,
      powerInPercentFtp: settings.value(MemberSettingKey.GroupPowerDisplay) === 'percentage',
      shareCadence: settings.value(MemberSettingKey.GroupShareCadence),
      shareHeartRate: settings.value(MemberSettingKey.GroupShareHeartRate),
      shareLiveFtp: settings.value(MemberSettingKey.GroupShareLiveFtp),
    }
  }

  /** True if administrators see each rider's number and the version of their application. */
  override get showAdminData(): boolean {
    const { current } = this.around.members
    return !!current?.isAdmin && !current.memberSettings?.hideGroupWorkoutAppVersion
  }

  override get connectionErrorCodes(): readonly number[] {
    return PhotonClient.peerConnectionErrorCodes
  }

  override get timeoutErrorCodes(): readonly number[] {
    return PhotonClient.peerTimeoutErrorCodes
  }

  // Sound and video

  async startLiveSwitch(room: GroupRoomInfo): Promise<void> {
    const { photonClient } = this
    const media = photonClient && !this.liveSwitch && this.around.connectMedia?.(photonClient)
    if (!media) return
    runInAction(() => (this.liveSwitch = media))
    try {
      await media.start(room)
    } catch (error) {
      this.around.managerLog.log(`Sound and pictures could not be started: ${describeErrorMessage(error)}`)
    }
  }

  onCameraStatusChanged(isOn: boolean) {
    this.raise({ code: GroupMessageType.CameraStatus, value: isOn })
  }

  onMicrophoneStatusChanged(isOn: boolean) {
    this.raise({ code: GroupMessageType.MicrophoneStatus, value: isOn })
  }

  /**
   * Marks the rider who speaks loudest on the screen. A louder one replaces them at once; the mark disappears after some time without a
   * loud voice.
   */
  setLoudestSpeaker(actorNr: number, level: number) {
    const heard = actorNr === ownActorNr && this.mediaDeviceHandler.isGating ? 0 : level
    if (heard <= Math.max(audioGainThreshold, this.loudestSpeaker?.micLevelBucket ?? 0)) return
    this.#forgetSpeaker()
    this.#forgetSpeaker = this.around.service.clock.after(speakerTime, () => this.resetLoudestSpeaker())
    runInAction(() => (this.loudestSpeaker = { actorNr, micLevelBucket: level }))
  }

  resetLoudestSpeaker() {
    this.#forgetSpeaker()
    runInAction(() => (this.loudestSpeaker = undefined))
  }

  // Commands of the host

  disableAudioChanged(actorNr: number, memberId: number) {
    this.#track('HostMutedAudio', { mutedMemberId: memberId })
    this.raise({ code: GroupMessageType.HostDisableAudioVideo, value: { actorNr, disableAudio: true } }, [actorNr])
  }

  disableVideoChanged(actorNr: number, memberId: number) {
    this.#track('HostMutedVideo', { mutedMemberId: memberId })
    this.raise({ code: GroupMessageType.HostDisableAudioVideo, value: { actorNr, disableVideo: true } }, [actorNr])
  }

  removeAthlete(actorNr: number, memberId: number) {
    const roomCode = this.currentRoomName ?? ''
    this.#track('HostRemovedAthlete', { removedMemberId: memberId, roomCode })
    this.photonClient?.riderDisconnectedFromPhoton(actorNr)
    this.raise({ code: GroupMessageType.HostRemoveAthlete, value: { actorNr, memberId, roomCode } }, [actorNr])
  }

  resetHostDisabledAudio() {
    runInAction(() => (this.hostDisabledAudio = false))
  }

  resetHostDisabledVideo() {
    runInAction(() => (this.hostDisabledVideo = false))
  }

  handleHostMute({ actorNr, disableAudio, disableVideo }: HostDisableAudioVideo) {
    if (actorNr !== this.photonClient?.actorNr) return
    runInAction(() => {
      if (disableAudio !== undefined) this.hostDisabledAudio = disableAudio && !this.isMaster
      if (disableVideo !== undefined) this.hostDisabledVideo = disableVideo && !this.isMaster
    })
  }

  handleAthleteRemoved(command: HostRemoveAthlete) {
    const own = this.photonClient?.actorNr
    this.around.managerLog.log(`Received kickAthlete message for actorNr: ${command.actorNr}, myActorNr: ${own}`, command)
    if (command.actorNr !== own) return
    this.isRemovedByHost = true
    this.kickedFromRoomListener?.()
  }

  #track(action: string, value: object) {
    void this.around.messageBus.publish(trackedAction(action, value))
  }

  /** Tells the other riders when the member's microphone or camera is turned on or off. Returns functions that stop this. */
  #followDevices(): (() => void)[] {
    const { mediaDeviceHandler: own } = this
    const now = { fireImmediately: true }
    return [
      reaction(
        () => own.microphone.isOn,
        (isOn) => this.onMicrophoneStatusChanged(isOn),
        now,
      ),
      reaction(
        () => own.webcam.isOn,
        (isOn) => this.onCameraStatusChanged(isOn),
        now,
      ),
      reaction(
        () => this.hostDisabledAudio,
        (isDisabled) => isDisabled && own.microphone.turnOff(),
      ),
      reaction(
        () => this.hostDisabledVideo,
        (isDisabled) => isDisabled && own.webcam.turnOff(),
      ),
      reaction(
        () => own.audioGainLevel,
        (level) => this.setLoudestSpeaker(ownActorNr, level),
      ),
    ]
  }

  #leave(client: PhotonClient) {
    client.stop()
    this.liveSwitch?.stop()
    this.resetLoudestSpeaker()
    runInAction(() => (this.photonClient = this.gridController = this.liveSwitch = undefined))
  }
}
