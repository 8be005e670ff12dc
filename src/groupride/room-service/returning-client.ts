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
import { type RoomOptions, RoomRefusal } from './protocol'

/** The room to which a rider returns after losing the connection. */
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

/** Shortest time in milliseconds between two attempts to reconnect, as computers report several times that the network is back. */
const rejoinPeriod = 2500
/** Milliseconds to wait after a failed attempt to reconnect, before the next one. */
const retryPause = 5000

/** The member's connection to a room with other riders. Once it has worked, it reconnects whenever it's lost, until `stop` is called. */
export class ReturningClient extends LoadBalancingClient {
  /** Number of the member among the riders in the room. */
  actorNr = 0
  joinedLobby = false
  connected = false
  protected readonly log: ClientSurroundings['log']
  protected readonly whileRunning = new DisposerBag()
  /** True while the application tries to reconnect to the room. */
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

  /** Connects and enters the room. Resolves when the first attempt has succeeded or failed, and never rejects. */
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

  /** Leaves the room for good, without a chance to return to the same place. */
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
    // The room still has a place for this application, possibly with a dead connection: take that place again.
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

  /**
   * Enters the room. With `rejoin` it returns to the place it had before; without, it takes a new place and creates the room if it's
   * missing.
   */
  #join(rejoin: boolean) {
    this.#asksForSeat = rejoin
    this.joinRoom(this.room.name, { createIfNotExists: true, rejoin }, this.room.options)
  }

  #failed(code: number, message: string) {
    if (!this.#hasJoined) return this.#complete(false, code, message)
    this.#stopWaiting()
    this.#stopWaiting = this.service.clock.after(retryPause, () => this.#return())
  }

  /** Reconnects to the room at once, unless that was just tried. */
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
