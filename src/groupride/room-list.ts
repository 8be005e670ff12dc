import { computed, makeObservable, observableRef, reaction, runInAction } from 'mobx'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import type { Workout } from '../domain/workouts/workout'
import type { Member } from '../members/member'
import { groupRooms } from './photon-client'
import { GroupMessageType, type GroupPlayerStatus, GroupPropertyKey, readGroupMessage } from './protocol'
import { LoadBalancingClient, type RoomServiceAccess } from './room-service/client'
import type { Room } from './room-service/room'

/** A group ride in the list of those that are open now. */
export interface OpenRoom {
  /** Code with which members join. */
  readonly name: string
  readonly athleteCount: number
  readonly athletes: readonly string[]
  /** Largest number of riders in this group. Undefined if there is no limit. */
  readonly maxAthletes?: number
  readonly isOpen: boolean
  readonly isVisible: boolean
  readonly ownerMemberId?: number
  readonly ownerUsername?: string
  /** Latest status of the host. */
  readonly status?: GroupPlayerStatus
  readonly workoutId?: number
  /** The workout that the group rides. Undefined if it isn't on this computer. */
  readonly workout?: Workout
}

/** List of the open group rides of all members, for administrators. */
export class RoomListStore extends LoadBalancingClient {
  rooms: readonly Room[] = []
  /** Open group rides, sorted by the number of riders. Undefined until the first list has arrived. */
  gfRooms: readonly OpenRoom[] | undefined = undefined
  readonly #region: string
  readonly #stop: () => void

  constructor(
    service: RoomServiceAccess,
    private readonly members: { readonly current?: Pick<Member, 'username'> | null },
    private readonly workouts: { fetchById(id: number): Promise<Workout | null> },
    private readonly log: Pick<TaggedLogger, 'log'>,
  ) {
    const { appId, appVersion, region } = groupRooms()
    super(service, appId, appVersion)
    this.#region = region
    makeObservable(this, { rooms: observableRef, gfRooms: observableRef, totalAthletes: computed })
    this.setUserId(crypto.randomUUID())
    this.myActor().setName(members.current?.username ?? '')
    this.#stop = reaction(
      () => this.rooms,
      (rooms) => void this.#describe(rooms),
    )
  }

  get totalRooms(): number {
    return this.rooms.length
  }

  get totalAthletes(): number {
    return this.rooms.reduce((sum, { playerCount }) => sum + playerCount, 0)
  }

  get member() {
    return this.members.current
  }

  start() {
    if (!this.connectToRegionMaster(this.#region)) this.log.log('Unable to connect to Photon', this.getNameServerAddress())
  }

  dispose() {
    this.#stop()
    this.disconnect()
  }

  override onRoomList(rooms: Room[]) {
    runInAction(() => (this.rooms = rooms))
  }

  async #describe(rooms: readonly Room[]) {
    const fullestFirst = [...rooms].sort((one, other) => other.playerCount - one.playerCount)
    const described = await Promise.all(fullestFirst.map((room) => this.#openRoom(room)))
    // Ignore this list of group rides if a newer one has arrived meanwhile.
    if (rooms === this.rooms) runInAction(() => (this.gfRooms = described))
  }

  async #openRoom(room: Room): Promise<OpenRoom> {
    const { name, playerCount, maxPlayers, isOpen, isVisible } = room
    const workoutId = room.getCustomProperty(GroupPropertyKey.WorkoutId) ?? undefined
    const athletes: unknown = room.getCustomProperty(GroupPropertyKey.Athletes)
    const status = readGroupMessage(GroupMessageType.Status, room.getCustomProperty(GroupPropertyKey.Status))
    return {
      name,
      isOpen,
      isVisible,
      workoutId,
      athleteCount: playerCount,
      athletes: Array.isArray(athletes) ? athletes.map(String).sort() : [],
      maxAthletes: maxPlayers > 0 ? maxPlayers : undefined,
      ownerMemberId: room.getCustomProperty(GroupPropertyKey.OwnerMemberId),
      ownerUsername: room.getCustomProperty(GroupPropertyKey.OwnerUsername),
      status: status?.code === GroupMessageType.Status ? status.value : undefined,
      workout: workoutId === undefined ? undefined : ((await this.workouts.fetchById(workoutId).catch(() => null)) ?? undefined),
    }
  }
}
