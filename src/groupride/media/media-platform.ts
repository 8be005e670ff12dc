import { type ReadSpectrum, readSpectrum } from './spectrum'

/** Browser functions for sound and video. */
export interface MediaPlatform {
  /** The browser's cameras, microphones and speakers. Undefined in processes without a page. */
  devices?: Pick<MediaDevices, 'getUserMedia' | 'enumerateDevices' | 'addEventListener' | 'removeEventListener'>
  newStream(tracks: MediaStreamTrack[]): MediaStream
  readSpectrum: ReadSpectrum
}

export const pageMedia: MediaPlatform = {
  devices: globalThis.navigator?.mediaDevices,
  newStream: (tracks) => new MediaStream(tracks),
  readSpectrum,
}

/** Stops the sound and pictures of a stream. The browser releases microphone or camera if nothing else uses it. */
export function stopTracks(stream: MediaStream | null) {
  for (const track of stream?.getTracks() ?? []) track.stop()
}
