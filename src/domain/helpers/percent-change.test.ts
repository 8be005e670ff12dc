import { expect, test } from 'vitest'
import { percentChange, percentChangeColour, percentChangeSign } from './numbers'

test.each([
  [200, 210, 5, '+', 'green'],
  [200, 190, -5, '-', 'grey10'],
  [300, 301, 0.3, '+', 'green'],
  [250, 250, 0, '±', 'grey10'],
  // A change of a number by less than 0.05 % is shown as no change.
  [10_000, 10_001, 0, '±', 'grey10'],
])('From %i W to %i W', (before, after, ...change) => {
  expect([percentChange(before, after), percentChangeSign(before, after), percentChangeColour(before, after)]).toEqual(change)
})
