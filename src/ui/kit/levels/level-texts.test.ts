/*
 * Pins down how levels and their changes are rounded, signed, localised and coloured.
 */
import { expect, test } from 'vitest'
import { ThemeMode } from '../tokens'
import { formatLevel, formatLevelChange, levelChangeColor } from './level-texts'

test.each([
  [5, undefined, '5.0'],
  [4.46, undefined, '4.5'],
  [4.46, 'de-DE', '4,5'],
])('Level %d in %s is %s', (level, locale, text) => expect(formatLevel(level, locale)).toBe(text))

// Sign and colour follow the rounded value: 0.04 becomes 0, so it reads "±0" in grey. NaN is
// neither above, below nor equal to 0, so it has no sign.
test.each([
  [0.74, '+0.7', 'green3'],
  [2, '+2', 'green3'],
  [-0.5, '-0.5', 'grey12'],
  [0.04, '±0', 'grey12'],
  [-0.04, '±0', 'grey12'],
  [Number.NaN, 'NaN', 'grey12'],
])('A change of %d reads %s in %s', (change, text, color) => {
  expect({ formatLevelChange: formatLevelChange(change), levelChangeColor: levelChangeColor(change, ThemeMode.Dark) }).toEqual({
    formatLevelChange: text,
    levelChangeColor: color,
  })
})
