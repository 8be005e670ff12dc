import { expect, test } from 'vitest'

const sounds = import.meta.glob<string>('./*.wav', { eager: true, import: 'default' })

test.each([
  ['join', 0.6],
  ['text', 0.6],
  ['interval-up', 3.5],
  ['interval-down', 3.5],
])('The sound "%s" plays for about %f s, loud but without distortion, and ends softly', async (name, seconds) => {
  const file = await (await fetch(sounds[`./${name}.wav`] as string)).arrayBuffer()
  const sound = await new OfflineAudioContext(1, 1, 22_050).decodeAudioData(file)
  const samples = sound.getChannelData(0)
  const peak = samples.reduce((loudest, sample) => Math.max(loudest, Math.abs(sample)), 0)
  expect(sound.duration).toBeCloseTo(seconds, 0)
  expect(peak).toBeGreaterThan(0.4)
  expect(peak).toBeLessThan(0.95)
  expect(Math.abs(samples.at(-1) as number)).toBeLessThan(0.01)
})
