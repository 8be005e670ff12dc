// Writes the sound files that riders hear. The files are committed: run this script after changing a sound here.
import { mkdirSync, writeFileSync } from 'node:fs'

const rate = 22_050

/** @typedef {{ at: number, pitch: number, length: number }} Tone In seconds and hertz. */

/**
 * The sound at the end of an interval: three short tones for its last three seconds, followed by tones of these pitches.
 * @param {number[]} pitches Hertz
 */
const countdown = (...pitches) => [
  ...[0, 1, 2].map((at) => ({ at, pitch: 660, length: 0.15 })),
  ...pitches.map((pitch, index) => ({ at: 3 + index * 0.15, pitch, length: index < pitches.length - 1 ? 0.15 : 0.35 })),
]

/** @type {Record<string, Tone[]>} */
const sounds = {
  join: [
    { at: 0, pitch: 659, length: 0.2 },
    { at: 0.15, pitch: 988, length: 0.5 },
  ],
  text: [{ at: 0, pitch: 880, length: 0.6 }],
  'interval-up': countdown(784, 1047),
  'interval-down': countdown(784, 523),
}

mkdirSync('src/ui/kit/sounds', { recursive: true })
for (const [name, tones] of Object.entries(sounds)) writeFileSync(`src/ui/kit/sounds/${name}.wav`, waveFile(samplesOf(tones)))

/** @param {Tone[]} tones */
function samplesOf(tones) {
  const end = Math.max(...tones.map(({ at, length }) => at + length))
  return Int16Array.from({ length: Math.ceil(end * rate) }, (_, sample) => {
    const loudness = tones.map((tone) => toneAt(tone, sample / rate - tone.at)).reduce((sum, part) => sum + part)
    return Math.round(loudness * 0.45 * 32_767)
  })
}

/**
 * Computes the sound wave of a tone at this moment.
 * @param {Tone} tone @param {number} time Seconds since the tone began.
 */
function toneAt({ pitch, length }, time) {
  if (time < 0 || time > length) return 0
  // The tone begins and ends softly, which keeps it from clicking. Its overtones make it audible above a fan.
  const envelope = Math.min(1, time / 0.005) * (1 - time / length) ** 0.7
  return envelope * [1, 0.35, 0.15].reduce((sum, part, overtone) => sum + part * Math.sin(2 * Math.PI * pitch * (overtone + 1) * time), 0)
}

/** @param {Int16Array} samples */
function waveFile(samples) {
  const data = Buffer.from(samples.buffer)
  const header = Buffer.alloc(44)
  header.write('RIFF')
  header.writeUInt32LE(36 + data.length, 4)
  header.write('WAVEfmt ', 8)
  header.writeUInt32LE(16, 16)
  // Header of the sound file: the first 1 means uncompressed samples, the second one a single channel.
  header.writeUInt16LE(1, 20)
  header.writeUInt16LE(1, 22)
  header.writeUInt32LE(rate, 24)
  header.writeUInt32LE(rate * 2, 28)
  header.writeUInt16LE(2, 32)
  header.writeUInt16LE(16, 34)
  header.write('data', 36)
  header.writeUInt32LE(data.length, 40)
  return Buffer.concat([header, data])
}
