/*
 * Shows the audio and video settings with simulated devices, once with a headset and a camera and
 * once with none. The scene builds a stream manager on a test platform whose microphone reports a
 * constant spectrum, then hands it to the page together with test settings. The page is framed at
 * the width that it has within the settings.
 */
import { useState } from 'react'
import { ready } from '../../../core/services'
import { MemberRole } from '../../../enums/member'
import type { MediaPlatform } from '../../../groupride/media/media-platform'
import { AudioVideoStreamManager } from '../../../groupride/media/stream-manager'
import { testDevice, testMedia } from '../../../groupride/media/test-media'
import { kitElement } from '../../kit/kit-element'
import { testSettings } from '../test-settings'
import { AudioVideoSettingsPage } from './page'
import { WithMedia } from './test-devices'

const plugged = [
  testDevice('audioinput', 'Headset with a long name (Model 2100 Wireless)'),
  testDevice('audiooutput', 'Headset with a long name (Model 2100 Wireless)'),
  testDevice('videoinput', 'Integrated Camera'),
]

/** Simulated microphone that always hears a voice of the same loudness. */
const speaking: MediaPlatform['readSpectrum'] = (_stream, _options, tell) => {
  tell(new Uint8Array(16).fill(60), 0)
  return () => {}
}

const Devices = ({ devices }: { devices: readonly MediaDeviceInfo[] }) => {
  // Built in the state's initializer, so that redrawing keeps the same manager. The Admin role
  // brings up the noise gate's indicator, and `showAudioSensitivity` the meter with its slider.
  const [{ given, manager }] = useState(() => {
    const given = testSettings({ roles: [MemberRole.Admin] })
    given.values.set('showAudioSensitivity', true)
    const { platform, loggers, settings } = testMedia(...devices)
    const manager = new AudioVideoStreamManager(settings, loggers, { ...platform, readSpectrum: speaking })
    return { given, manager: ready(manager, AudioVideoStreamManager) }
  })
  return (
    <WithMedia given={given} manager={manager}>
      <PageWidth>
        <AudioVideoSettingsPage />
      </PageWidth>
    </WithMedia>
  )
}

export const AudioAndVideo = () => <Devices devices={plugged} />

/**
 * With no devices, the selects and test buttons are disabled and the selects say that none were
 * found.
 */
export const WithoutDevices = () => <Devices devices={[]} />

/** Frame as wide as a page of the settings. */
const PageWidth = kitElement('div')({ width: 444, maxWidth: '100%' })
