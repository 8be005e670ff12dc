import { makeObservable, observable, reaction, runInAction } from 'mobx'
import type { OnlineService } from '../../api/online'
import { DisposerBag } from '../../core/disposer-bag'
import { describeErrorMessage } from '../../core/logging/errors'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import { type Throttled, throttled } from '../../core/throttle'
import type { UniqueInstanceId } from '../../members/global-settings'
import type { Member } from '../../members/member'
import { GroupPropertyKey, type RoomConnectionResult } from '../protocol'
import { LoadBalancingClient, PeerErrorCode, RoomClientState, type RoomServiceAccess } from './client'
import { type RoomOptions, RoomRefusal } from './wire'

/** The room that a client keeps to. */
export interface KeptRoom {
  readonly appId: string
  readonly appVersion: string
  readonly region: string
  readonly name: string
  readonly options: RoomOptions
}

export interface ClientSurroundings {
  readonly service: RoomServiceAccess
  readonly members: { readonly current?: Pick<Member, 'id' | 'username' | 'ftp'> | null }
  readonly online: Pick<OnlineService, 'isOnline'>
  readonly uniqueId: Pick<UniqueInstanceId, 'init' | 'id'>
  readonly log: Pick<TaggedLogger, 'logWithoutIndexing' | 'logWithIndexing'>
}

/** Networks tell that they are back several times. */
const rejoinPeriod = 2500
/** A rider who is cut off should be back before the others wonder. */
const retryPause = 5000

/** The member's part in one room. Once in, it comes back whenever the connection was lost, until it's stopped. */
export class ReturningClient extends LoadBalancingClient {
  /** The member's number in the room. */
  actorNr = 0
  joinedLobby = false
  connected = false
  protected readonly log: ClientSurroundings['log']
  protected readonly whileRunning = new DisposerBag()
  /** It tries to come back. */
  #reconnecting = false
  #hasJoined = false
  #asksForSeat = false
  #lastState = RoomClientState.Uninitialized
  #end: (result: RoomConnectionResult) => void = () => {}
  readonly #result = new Promise<RoomConnectionResult>((resolve) => (this.#end = resolve))
  #stopWaiting = () => {}
  readonly #uniqueId: ClientSurroundings['uniqueId']
  readonly #rejoin: Throttled<[]>

  constructor(
    private readonly room: KeptRoom,
    { service, members, online, uniqueId, log }: ClientSurroundings,
  ) {
    super(service, room.appId, room.appVersion)
    this.log = log
    this.#uniqueId = uniqueId
    makeObservable(this, { actorNr: observable, joinedLobby: observable, connected: observable })
    this.myActor().setName(members.current?.username ?? '')
    this.myActor().setCustomProperty(GroupPropertyKey.MemberId, members.current?.id)
    this.#rejoin = throttled(
      () => {
        if (!online.isOnline || !this.#reconnecting) return
        this.disconnect()
        this.#connect()
      },
      rejoinPeriod,
      service.clock,
    )
    this.whileRunning.add(
      reaction(
        () => members.current?.ftp,
        (ftp) => this.myActor().setCustomProperty(GroupPropertyKey.Ftp, ftp),
        { fireImmediately: true },
      ),
      reaction(
        () => online.isOnline,
        (isOnline) => this.#onlineChanged(isOnline),
      ),
      () => this.#rejoin.cancel(),
      () => this.#stopWaiting(),
    )
  }

  get roomName(): string {
    return this.room.name
  }

  /** Completes with the first time in the room, or with why that failed. Never fails itself. */
  async start(): Promise<RoomConnectionResult> {
    try {
      await this.#uniqueId.init()
      this.setUserId(this.#uniqueId.id)
      if (!this.whileRunning.isDisposed) this.#connect()
    } catch (error) {
      this.#complete(false, undefined, describeErrorMessage(error))
    }
    return this.#result
  }

  /** For good. The seat in the room is free at once. */
  stop() {
    if (this.whileRunning.isDisposed) return
    this.whileRunning.dispose()
    this.#reconnecting = false
    this.leaveRoom()
    this.#complete(false, undefined, 'Left before the room was reached')
  }

  override onStateChange(state: RoomClientState) {
    const { StateToName } = LoadBalancingClient
    this.log.logWithoutIndexing('onStateChange', `${StateToName(this.#lastState)} -> ${StateToName(state)}`)
    this.#lastState = state
    runInAction(() => {
      if (state === RoomClientState.JoinedLobby) this.joinedLobby = true
      if (state === RoomClientState.Joined) this.actorNr = this.myActor().actorNr
      if (state !== RoomClientState.Error) this.connected = state === RoomClientState.Joined
    })
    if (state === RoomClientState.JoinedLobby) this.#join(false)
    if (state !== RoomClientState.Joined) return
    this.#stopWaiting()
    this.#rejoin.cancel()
    this.#reconnecting = false
    this.#hasJoined = true
  }

  override onJoinRoom(_createdByMe: boolean) {
    this.#complete(true)
  }

  override onOperationResponse(errorCode: number, message: string, _operation: string) {
    if (errorCode <= 0) return
    // The service still holds this installation's seat, perhaps with a connection that nobody has found dead yet.
    if (errorCode === RoomRefusal.JoinFailedPeerAlreadyJoined && !this.#asksForSeat) return this.#join(true)
    this.disconnect()
    this.#failed(errorCode, message)
  }

  override onError(code: number, message: string) {
    this.log.logWithoutIndexing('onError', code, message)
    this.#failed(code, message)
  }

  #connect() {
    if (this.connectToRegionMaster(this.room.region)) return
    this.log.logWithIndexing('Unable to connect to Photon', this.getNameServerAddress())
    this.#failed(PeerErrorCode.NameServerConnectFailed, 'No connection can be made to this address')
  }

  /** Without `rejoin` a room that is gone is created again, and whoever lost the seat gets another. */
  #join(rejoin: boolean) {
    this.#asksForSeat = rejoin
    this.joinRoom(this.room.name, { createIfNotExists: true, rejoin }, this.room.options)
  }

  #failed(code: number, message: string) {
    if (!this.#hasJoined) return this.#complete(false, code, message)
    this.#stopWaiting()
    this.#stopWaiting = this.service.clock.after(retryPause, () => this.#return())
  }

  /** At once, unless it has just been tried. */
  #return() {
    this.#reconnecting = true
    this.#rejoin()
  }

  #onlineChanged(isOnline: boolean) {
    this.log.logWithoutIndexing(isOnline ? 'Local client reconnected to internet' : 'Local client disconnected from internet')
    if (isOnline) this.#return()
    else runInAction(() => (this.connected = false))
  }

  #complete(successful: boolean, errorCode?: number, errorMsg?: string) {
    this.#end({ successful, errorCode, errorMsg, roomName: this.roomName })
  }
}
