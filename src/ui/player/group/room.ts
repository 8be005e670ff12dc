import type { Services } from '../../../core/services'
import type { DesktopGroupNetworkManager } from '../../../groupride/network-manager'
import { GroupPlayerBridge } from '../../../groupride/player-bridge'
import type { GroupRider } from '../../../groupride/riders'

// What the screens of a group workout need of its room. All of it can be followed.

/** The member's camera or microphone. */
export interface OwnDevice {
  readonly isOn: boolean
  readonly canToggle: boolean
  toggle(): unknown
  turnOn(): unknown
  turnOff(): unknown
}

export interface OwnMedia {
  readonly microphone: OwnDevice
  readonly webcam: OwnDevice
  readonly audioVideoStream?: MediaStream | null
  /** The gate is closed: the others don't hear the fan. */
  readonly isGating: boolean
  /** The gate stays open for a moment. */
  readonly isHolding: boolean
  /** Answers a function that ends it. */
  watchForMediaDeviceChanges(caller: string): () => void
}

/** How the riders' cards share out their place. Lengths are in pixels. */
export interface RiderGrid {
  readonly numberOfColumns: number
  readonly numberOfRows: number
  readonly rawColumnWidth: number
  readonly rawRowHeight: number
  readonly itemCount: number
}

interface RoomConnection {
  /** The member's number in the room. */
  readonly actorNr?: number | null
  /** The host's. */
  readonly masterClientId?: number | null
  /** `id` is the group workout's. */
  readonly info: { readonly id: string }
  /** For administrators. */
  addDebugUser(): void
}

/** The window has one, in which its member joins one room after the other. */
export const groupRoomOf = (services: Services) => services.get(GroupPlayerBridge) as DesktopGroupNetworkManager

/** The room that the member rides in. */
export interface GroupRoom {
  /** Missing before the member has joined, and after leaving. */
  readonly photonClient?: RoomConnection | null
  /** Its code. */
  readonly currentRoomName?: string | null
  /** Others are here. */
  readonly isReady: boolean
  /** How many others. */
  readonly riders: number
  /** The member is the host. */
  readonly isMaster: boolean
  /** The host's ride is over or hasn't begun. Whoever rides steers their own. */
  readonly isHostResting?: boolean
  /** The host's ride is over. Who comes now begins their own. */
  readonly hasHostFinished?: boolean
  readonly receivedStatusEvent: boolean
  readonly showAdminData: boolean
  readonly appVersion?: string | null
  readonly gridController?: RiderGrid | null
  readonly currentPageOfRiders: readonly GroupRider[]
  readonly mediaDeviceHandler: OwnMedia

  readonly loudestSpeaker?: { readonly actorNr: number } | null
  setLoudestSpeaker(actorNr: number, level: number): void
  resetLoudestSpeaker(): void

  readonly hostDisabledAudio: boolean
  readonly hostDisabledVideo: boolean
  resetHostDisabledAudio(): void
  resetHostDisabledVideo(): void
  /** Only the host may call these. */
  disableAudioChanged(actorNr: number, memberId: number): void
  disableVideoChanged(actorNr: number, memberId: number): void
  removeAthlete(actorNr: number, memberId: number): void

  /** The host has removed the member. */
  kickedFromRoomListener?: (() => void) | undefined
  requestLeaveWorkout(): void
  dispose(): void
}
