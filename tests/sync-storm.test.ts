import { expect, test, vi } from 'vitest'
import { storm } from './sync-storm'

test.each([1, 2, 3])('All computers of a member end with the same rows, whatever fails on the way (seed %i)', async (seed) => {
  for (const method of ['log', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {})
  const { steps, faults } = await storm(seed, { length: 20 })
  expect(faults, steps.join('\n')).toEqual([])
})
