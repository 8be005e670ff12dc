import { type ReadSpectrum, readSpectrum } from './spectrum'

/** What the browser does for sound and pictures. */
export interface MediaPlatform {
  /** Missing where there is no page. */
  devices?: Pick<MediaDevices, 'getUserMedia' | 'enumerateDevices' | 'addEventListener' | 'removeEventListener'>
  newStream(tracks: MediaStreamTrack[]): MediaStream
  readSpectrum: ReadSpectrum
}

export const pageMedia: MediaPlatform = {
  devices: globalThis.navigator?.mediaDevices,
  newStream: (tracks) => new MediaStream(tracks),
  readSpectrum,
}

/** Lets go of the device, unless another track still uses it. */
export function stopTracks(stream: MediaStream | null) {
  for (const track of stream?.getTracks() ?? []) track.stop()
}
