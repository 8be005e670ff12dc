import type { Services } from '../../../core/services'
import type { AudioVideoStreamManager } from '../../../groupride/media/stream-manager'
import type { DesktopGroupNetworkManager } from '../../../groupride/network-manager'
import type { PhotonClient } from '../../../groupride/photon-client'
import { GroupPlayerBridge } from '../../../groupride/player-bridge'
import type { VideoGridController } from '../../../groupride/video-grid'

/** The connection to the group's room. A window has one, with which its member joins one room after the other. */
export const groupRoomOf = (services: Services) => services.get(GroupPlayerBridge) as DesktopGroupNetworkManager

// The types below are the parts of the network manager that screens use, so that tests can provide them without a connection.

/** The member's camera or microphone. */
export interface OwnDevice extends Pick<AudioVideoStreamManager['microphone' | 'webcam'], 'isOn' | 'canToggle' | 'turnOff'> {
  toggle(): unknown
  turnOn(): unknown
}

export interface OwnMedia
  extends Pick<AudioVideoStreamManager, 'audioVideoStream' | 'isGating' | 'isHolding' | 'watchForMediaDeviceChanges'> {
  readonly microphone: OwnDevice
  readonly webcam: OwnDevice
}

/** Arrangement of the riders' cards. */
export type RiderGrid = Pick<VideoGridController, 'numberOfColumns' | 'numberOfRows' | 'rawColumnWidth' | 'rawRowHeight' | 'itemCount'>

interface RoomConnection extends Pick<PhotonClient, 'actorNr' | 'masterClientId'> {
  readonly info: Pick<PhotonClient['info'], 'id'>
  addDebugUser(): unknown
}

type UsedAsIs =
  | 'appVersion'
  | 'currentPageOfRiders'
  | 'currentRoomName'
  | 'disableAudioChanged'
  | 'disableVideoChanged'
  | 'dispose'
  | 'hasHostFinished'
  | 'hostDisabledAudio'
  | 'hostDisabledVideo'
  | 'isHostResting'
  | 'isMaster'
  | 'isReady'
  | 'kickedFromRoomListener'
  | 'receivedStatusEvent'
  | 'removeAthlete'
  | 'requestLeaveWorkout'
  | 'resetHostDisabledAudio'
  | 'resetHostDisabledVideo'
  | 'resetLoudestSpeaker'
  | 'riders'
  | 'setLoudestSpeaker'
  | 'showAdminData'

export interface GroupRoom extends Pick<DesktopGroupNetworkManager, UsedAsIs> {
  /** Undefined before the member has joined a room, and after leaving. */
  readonly photonClient: RoomConnection | undefined
  readonly gridController: RiderGrid | undefined
  readonly mediaDeviceHandler: OwnMedia
  readonly loudestSpeaker: { readonly actorNr: number } | undefined
}
