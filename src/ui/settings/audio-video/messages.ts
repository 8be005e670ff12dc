/*
 * Holds the texts of the audio and video settings, which the components look up here and pass to
 * `translate`.
 */
import { defineMessages } from '../../../members/locale/catalog'

/**
 * Some entries take turns on one button: `testMic`, `recording` and `playing` for the microphone,
 * `testSpeaker` and `stop` for the speakers. Several also serve as accessible names, by which the
 * tests find controls, such as "Output Volume" or "Test Speaker". Rewording one of those means
 * changing the tests too.
 */
export const messages = defineMessages({
  audioSettings: 'Audio Settings',
  audioSettingsText:
    'To reduce fan noise, select the mic on your computer and try to point the fan away from the mic. For the best audio setup, set the output to headphones if available.',
  microphone: 'Microphone',
  testMic: 'Test Mic',
  recording: 'Recording..',
  playing: 'Playing...',
  testMicText: 'Record your voice and listen to play back to verify your mic is working.',
  enableNoiseGate: 'Enable Noise Gate',
  manualSensitivity: 'Manually set input sensitivity',
  aboutSensitivity: 'About input sensitivity',
  sensitivityText:
    'This settings controls the input sensitivity for background noise. Increasing this setting will help reduce unwanted noises but will also make it more difficult for the microphone to pick up your voice.',
  inputSensitivity: 'Input sensitivity',
  speaker: 'Speaker',
  testSpeaker: 'Test Speaker',
  stop: 'Stop',
  testSpeakerText: 'Play a test sound to make sure your speakers are set up properly.',
  outputVolume: 'Output Volume',
  videoSettings: 'Video Settings',
  videoSettingsText: 'You can choose your computer’s camera or an external webcam by selecting the input below.',
  camera: 'Camera',
  noneFound: 'None found',
})
