import type { Services } from '../../../core/services'
import type { AudioVideoStreamManager } from '../../../groupride/media/stream-manager'
import type { DesktopGroupNetworkManager } from '../../../groupride/network-manager'
import type { PhotonClient } from '../../../groupride/photon-client'
import { GroupPlayerBridge } from '../../../groupride/player-bridge'
import type { VideoGridController } from '../../../groupride/video-grid'

/** Returns the window's connection for group workouts. It's the same object for all groups that the member joins one after the other. */
export const groupRoomOf = (services: Services) => services.get(GroupPlayerBridge) as DesktopGroupNetworkManager

// The types below list what screens use of the connection to a group, so that tests can provide that without a network.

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
  | 'isCutOff'
  | 'isHostResting'
  | 'isMaster'
  | 'isReady'
  | 'isRemovedByHost'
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
  /** Connection to the other riders. Undefined before the member has joined a group, and after leaving it. */
  readonly photonClient: RoomConnection | undefined
  readonly gridController: RiderGrid | undefined
  readonly mediaDeviceHandler: OwnMedia
  readonly loudestSpeaker: { readonly actorNr: number } | undefined
}
