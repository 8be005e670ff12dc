import { expect, test } from 'vitest'
import { TestClock } from '../../core/clock'
import { PowerSmoother } from './power-smoother'
import { InstructionalTextController } from './workout-text'

test('a notice stays for its time, unless the workout shows a text', () => {
  const clock = new TestClock()
  const told = [] as (string | null)[]
  const texts = new InstructionalTextController({ publish: async ({ text }: any) => void told.push(text?.text ?? null) } as any, clock)
  const tick = (text: string | null) => {
    clock.pass(1000)
    texts.setInstructionalTextForCurrentTick(text)
  }
  tick('Nobody wants to read this')
  texts.setInstructionalTextEnabled(true)
  for (const text of ['Sit up', 'Sit up']) tick(text)
  texts.showNonInstructionalText('Workout Paused', 'pause')
  for (const text of [null, null, null, null]) tick(text)
  texts.showNonInstructionalText('Workout Started')
  for (const text of ['Go', 'Go', 'Go', 'Go']) tick(text)
  texts.setInstructionalTextEnabled(false)
  expect(told).toEqual([null, 'Sit up', 'Workout Paused', null, 'Workout Started', 'Go', null])
})

test('the displayed power is an average, but a stop is shown at once', () => {
  const smoother = new PowerSmoother()
  const readings = [
    [0, 100],
    [1, 200],
    [2, 300],
    [4, 300],
    [5, null],
    [6, 0],
    [7, 90],
    [-86_400, 150],
  ] as const
  const shown = readings.map(([second, power]) => smoother.updatePower(power, 3, 1000 * second, second === 7))
  expect(shown).toEqual([100, 150, 200, 267, null, 0, 90, 150])
})
