import { expect, test } from 'vitest'
import { DeviceSettingKey } from '../../members/setting-keys'
import { NoiseGate } from './noise-gate'
import { testMedia } from './test-media'

const blockTime = 46

/**
 * Simulates sound for the noise gate, which mutes the microphone during steady noise. It comes in blocks with a loudness for each
 * frequency.
 */
function listening() {
  const { settings, platform, clock, readers } = testMedia()
  const gate = new NoiseGate(settings, platform.readSpectrum, clock)
  gate.setStream(platform.newStream([]))
  let block = 0
  /** Plays blocks of sound and returns the state of the noise gate after each: open, closed, or held open after a voice. */
  const hear = (blocks: number, amplitude: (bin: number, block: number) => number) =>
    Array.from({ length: blocks }, () => {
      block++
      for (const tell of readers)
        tell(
          Uint8Array.from({ length: 128 }, (_, bin) => amplitude(bin, block)),
          187.5,
        )
      clock.pass(blockTime)
      return gate.isGating ? 'closed' : gate.isHolding ? 'held' : 'open'
    })
  return { gate, hear, settings, readers }
}

const fan = (bin: number, block: number) => 100 + ((bin * 7 + block * 3) % 5)
/** Simulates a voice: loud and quiet by turns, like syllables. */
const voice = (bin: number, block: number) => (block % 8 < 5 ? 180 + ((bin * block) % 40) : 60)

test('steady noise closes the gate after three seconds; a voice opens it at once and holds it open through pauses', () => {
  const { hear } = listening()
  const first = hear(70, fan)
  expect(first.slice(0, 19)).toEqual(Array(19).fill('open'))
  expect(first.at(-1)).toBe('closed')
  expect(hear(120, voice).slice(2)).toEqual(Array(118).fill('held'))
  // After a voice the gate stays open for some time, and the last blocks of the voice still count.
  const after = hear(200, fan)
  expect(after.slice(0, 60)).not.toContain('closed')
  expect(after.at(-1)).toBe('closed')
})

test('random noise from moving air seldom opens the gate', () => {
  const { hear } = listening()
  let random = 1
  const chance = () => (random = (random * 16_807) % 2_147_483_647) / 2_147_483_647
  const loudness = Array(128).fill(1)
  /** Simulates how the browser measures the noise of moving air: averaged over some blocks, in steps of a quarter of a decibel. */
  const air = (bin: number) => {
    loudness[bin] = 0.8 * loudness[bin] + 0.2 * Math.sqrt(-Math.log(chance()))
    return Math.floor(100 + 73 * Math.log10(loudness[bin]))
  }
  const threeMinutes = hear(4000, air)
  expect(threeMinutes.filter((state) => state === 'closed').length).toBeGreaterThan(0.85 * 4000)
})

test('the member can turn the gate off, or set a threshold at which no voice opens it', async () => {
  const { gate, hear, settings, readers } = listening()
  hear(70, fan)
  expect(gate.isGating).toBe(true)
  await settings.addOrUpdate(DeviceSettingKey.NoiseGateEnabled, false)
  expect({ isGating: gate.isGating, isRunning: gate.isRunning, readersSize: readers.size }).toEqual({
    isGating: false,
    isRunning: false,
    readersSize: 0,
  })
  await settings.addOrUpdate(DeviceSettingKey.NoiseGateEnabled, true)
  await settings.addOrUpdate(DeviceSettingKey.NoiseGateThreshold, 20)
  expect([...new Set(hear(100, voice))]).toEqual(['open', 'closed'])
  await settings.addOrUpdate(DeviceSettingKey.NoiseGateThreshold, 0)
  expect({ isGating: gate.isGating, isRunning: gate.isRunning }).toEqual({ isGating: false, isRunning: false })
})
