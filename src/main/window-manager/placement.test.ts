import { expect, test } from 'vitest'
import { placeFor } from './placement'

const screen = (x: number, width: number, height: number, primary = false) => ({
  bounds: { x, y: 0, width, height },
  workArea: { x, y: 30, width, height: height - 30 },
  scaleFactor: 1,
  primary,
})
const screens = [screen(0, 1920, 1080, true), screen(1920, 1280, 720)]
const at = (x: number, y: number, width: number, height: number) => ({ x, y, width, height })
const middle = at(448, 171, 1024, 768)

test.each([
  ['in the middle at first', undefined, middle],
  ['where it was', { bounds: at(40, 50, 1000, 700) }, at(40, 50, 1000, 700)],
  ['on the other screen, as far as that has room', { bounds: at(2500, 20, 1000, 900) }, at(2200, 30, 1000, 690)],
  ['on the nearest screen when its own is gone', { bounds: at(-1500, 100, 1000, 700) }, at(0, 100, 1000, 700)],
  ['no larger than the screen', { bounds: at(300, 100, 5000, 700) }, at(0, 100, 1920, 700)],
  ['never too small for its page', { bounds: at(300, 100, 10, 10) }, at(300, 100, 960, 640)],
  ['in the middle where the file is damaged', { bounds: { ...at(40, 50, 1000, 700), x: 'left', y: 1e12 } }, at(448, 171, 1000, 700)],
  ['in the middle when the file has no place at all', [1], middle],
])('A window opens %s', (_, stored, bounds) => {
  expect(placeFor(stored, screens)).toEqual({ isMaximized: false, bounds })
})

test('Only a window that was maximised opens maximised', () => {
  expect([true, 'true', undefined].map((isMaximized) => placeFor({ isMaximized }, screens).isMaximized)).toEqual([true, false, false])
})
