import { expect, onTestFinished, test } from 'vitest'
import { AudioVideoStreamManager } from './stream-manager'
import { testMedia } from './test-media'

test('the chosen microphone is used', async () => {
  const { settings, loggers } = testMedia()
  const media = new AudioVideoStreamManager(settings, loggers)
  onTestFinished(media.watchForMediaDeviceChanges('test'))
  const { microphone } = media
  await expect.poll(() => microphone.availableDevices.length).toBeGreaterThan(1)
  await microphone.turnOn()
  const other = microphone.availableDevices.at(-1)!
  await microphone.setActiveMediaDeviceAsync(other.deviceId)
  expect(microphone.track?.label).toBe(other.label)
})
