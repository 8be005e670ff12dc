import { makeObservable, observable, reaction, runInAction, when } from 'mobx'
import type { HttpClient } from '../../api/http/client'
import type { OnlineService } from '../../api/online'
import { type Clock, systemClock } from '../../core/clock'
import { DisposerBag } from '../../core/disposer-bag'
import { describeErrorMessage } from '../../core/logging/errors'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { SystemInfoProvider } from '../../core/system-info'
import type { UniqueInstanceId } from '../../members/global-settings'
import type { MemberService } from '../../members/member-service'
import { type GroupMessage, GroupMessageType, type GroupRoomInfo, type RiderTag, readRiderTag } from '../protocol'
import { type GroupRider, riderKey } from '../riders'
import type { RemoteClient } from './protocol'
import { type DownstreamConnection, hasEnded, type MediaServiceClient, type MediaServiceListener } from './service'
import type { AudioVideoStreamManager } from './stream-manager'
import { playVoice } from './voice'

export enum LiveSwitchClientState {
  Connecting,
  Connected,
  Failed,
}

/** Adds and removes riders on the screen, as the service for sound and video reports them. */
export interface LiveSwitchRiders {
  riderConnectedToLiveSwitch(username: string, instanceId: string, tag: RiderTag, isDebug: boolean): GroupRider
  riderDisconnectedFromLiveSwitch(username: string, instanceId: string): GroupRider | undefined
}

export interface LiveSwitchSurroundings {
  log: Pick<TaggedLogger, 'log' | 'logWithoutIndexing'>
  members: Pick<MemberService, 'current'>
  instanceId: Pick<UniqueInstanceId, 'id'>
  http: Pick<HttpClient, 'get'>
  devices: Pick<AudioVideoStreamManager, 'speakers' | 'audioTrack' | 'videoTrack'>
  online: Pick<OnlineService, 'isOnline'>
  systemInfo: Pick<SystemInfoProvider, 'gitCommitHash' | 'appVersion'>
  connect: (
    tag: string,
    listener: MediaServiceListener,
  ) => Pick<MediaServiceClient, 'id' | 'register' | 'unregister' | 'send' | 'openDownstream'>
  play?: typeof playVoice
  clock?: Clock
}

/**
 * Pauses in milliseconds between attempts to connect to the service for sound and video. Each failure doubles the pause until it exceeds
 * `last`.
 */
const pauses = { first: 200, last: 60_000 }

/** Connects the member to the sound and video of a group ride until `stop` is called. */
export class LiveSwitchClient {
  clientState = LiveSwitchClientState.Connecting
  #pause = pauses.first
  #stopWaiting = () => {}
  #channelId = ''
  #service: ReturnType<LiveSwitchSurroundings['connect']> | undefined
  readonly #untilStop = new DisposerBag()
  /** Connections for sound and video, by rider. Copies of a rider that administrators show for tests aren't included. */
  readonly #connections = new Map<string, DownstreamConnection>()

  constructor(
    private readonly riders: LiveSwitchRiders,
    private readonly around: LiveSwitchSurroundings,
  ) {
    makeObservable(this, { clientState: observable })
  }

  /** Connects to the service for sound and video. Resolves after the first attempt, even if that failed. */
  async start({ id, workoutId }: Pick<GroupRoomInfo, 'id' | 'workoutId'>): Promise<void> {
    const { members, systemInfo, devices, connect } = this.around
    const { gitCommitHash, appVersion } = systemInfo
    const tag: RiderTag = { workoutId, memberId: members.current?.id, ftp: members.current?.ftp, gitCommitHash, appVersion }
    const service = connect(JSON.stringify(tag), {
      onRegistered: (others) => this.#onRegistered(others),
      onRemoteClient: (remote) => this.#meet(remote),
      onUnregistered: () => this.#failed(),
    })
    this.#channelId = id
    this.#service = service
    const now = { fireImmediately: true }
    this.#untilStop.add(
      reaction(
        () => devices.audioTrack,
        (track) => service.send('audio', track),
        now,
      ),
      reaction(
        () => devices.videoTrack,
        (track) => service.send('video', track),
        now,
      ),
      () => this.#stopWaiting(),
      () => service.unregister(),
    )
    await this.#register()
  }

  stop() {
    this.#service = undefined
    this.#untilStop.dispose()
  }

  async #register() {
    const service = this.#service
    if (!service) return
    this.#setState(LiveSwitchClientState.Connecting)
    const [deviceId, clientId, channelId] = [this.around.instanceId.id, service.id, this.#channelId].map(encodeURIComponent)
    try {
      // Don't cache this request: each token that it returns is valid only once.
      const { data: token } = await this.around.http.get(
        `/api/liveSwitch/getToken?deviceId=${deviceId}&clientId=${clientId}&channelId=${channelId}`,
        { uncached: true },
      )
      if (this.#service) service.register(token)
    } catch (error) {
      this.around.log.log(`No token for sound and pictures: ${describeErrorMessage(error)}`)
      this.#failed()
    }
  }

  #failed() {
    if (!this.#service) return
    this.#setState(LiveSwitchClientState.Failed)
    this.#stopWaiting()
    this.#stopWaiting = (this.around.clock ?? systemClock).after(this.#pause, () => this.#registerAgain())
  }

  #registerAgain() {
    const { online } = this.around
    if (online.isOnline) {
      if (this.#pause < pauses.last) this.#pause *= 2
      return void this.#register()
    }
    this.#pause = pauses.first
    this.#stopWaiting = when(
      () => online.isOnline,
      () => void this.#register(),
    )
  }

  #setState(state: LiveSwitchClientState) {
    runInAction(() => (this.clientState = state))
  }

  #onRegistered(others: RemoteClient[]) {
    this.#pause = pauses.first
    this.#setState(LiveSwitchClientState.Connected)
    for (const remote of others) this.#meet(remote)
  }

  /**
   * Connects to a rider's sound and video. If there is a connection to the same application already, it's kept: it works even if the
   * service was unavailable.
   */
  #meet(remote: RemoteClient) {
    const connection = this.#connections.get(riderKey(remote.userId, remote.deviceId))
    if (connection?.clientId === remote.clientId) return
    connection?.close()
    this.#open(remote)
  }

  /**
   * Opens a connection to a rider's sound and video. With `original` it's a copy of that rider for tests, which is shown as another one.
   */
  #open(remote: RemoteClient, original?: GroupRider) {
    const service = this.#service
    const tag = readRiderTag(remote.tag)
    if (!tag) this.around.log.log(`Error parsing client tag info: ${remote.tag}`)
    if (!tag || !service) return
    const { deviceId } = remote
    const userId = original ? `${remote.userId}:${crypto.randomUUID()}` : remote.userId
    const rider = this.riders.riderConnectedToLiveSwitch(userId, deviceId, tag, !!original)
    const connection = service.openDownstream(remote.clientId)
    if (original) this.#duplicate(original, rider, connection)
    else {
      this.#connections.set(rider.key, connection)
      rider.copyDownstreamConnection = async () => this.#open(remote, rider)
    }
    const { play = playVoice, devices } = this.around
    const stopPlaying = play(connection.audio, devices.speakers, !!original)
    connection.states.subscribe((state) => {
      rider.setDownstreamConnectionState(state)
      rider.setAudioStreamState(state)
      rider.setVideoStreamState(state)
      if (state === 'connected') {
        rider.setAudioStream(connection.audio)
        rider.setVideoStream(connection.video)
      }
      if (!hasEnded(state)) return
      stopPlaying()
      rider.setAudioStream(null)
      rider.setVideoStream(null)
      original?.removeDuplicatedRider(rider)
      if (!original) this.#connections.delete(rider.key)
      this.riders.riderDisconnectedFromLiveSwitch(userId, deviceId)
      // Without the service for sound and video no new connection can be made. It reports all riders when it's back.
      if (state === 'failed' && !original && this.clientState === LiveSwitchClientState.Connected) this.#open(remote)
    })
  }

  #duplicate(original: GroupRider, rider: GroupRider, connection: DownstreamConnection) {
    const known: GroupMessage[] = [
      { code: GroupMessageType.CameraStatus, value: original.isCameraOn },
      { code: GroupMessageType.MicrophoneStatus, value: original.isMicrophoneOn },
    ]
    for (const message of known) rider.onEventFromThisRider(message)
    rider.setParentRider(original)
    rider.setDuplicatedDownstreamConnection(connection)
    original.addDuplicatedRider(rider)
  }
}
