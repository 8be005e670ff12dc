import { expect, test } from 'vitest'
import { VideoGridController } from './video-grid'

test.each([
  [1, '1 x 1', 548],
  [3, '3 x 1', 416],
  [5, '4 x 2', 268.67],
  [12, '6 x 2', 204],
  [20, '7 x 3', 173.71],
  [0, '0 x 1', 548],
])('%i riders in a window of 1280 x 800 have %s pictures', (riders, cells, width) => {
  const grid = new VideoGridController({ innerWidth: 1280, innerHeight: 800 }, () => riders)
  expect(`${grid.numberOfColumns} x ${grid.numberOfRows}`).toBe(cells)
  expect(grid.videoWidth).toBeCloseTo(width, 2)
})
