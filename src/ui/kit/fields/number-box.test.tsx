import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { renderScene } from '../gallery/render-scene'
import { NumberBox } from './number-box'

let change = (_: number) => {}

async function renderBox(start: number) {
  const steps = vi.fn()
  await renderScene(() => {
    const [value, setValue] = useState(start)
    change = setValue
    const step = (direction: number, count: number) => {
      steps(direction, count)
      setValue(value + direction)
    }
    return <NumberBox title="Intensity" min={1} max={12} value={value} onStep={step} onType={(text) => setValue(Number(text))} />
  })
  return {
    steps,
    field: page.getByRole('spinbutton', { name: 'Intensity' }),
    plus: page.getByRole('button', { name: 'Increase Intensity' }),
  }
}

const press = (element: Element, button = 0) => element.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, button }))

test('A held button repeats its step until it is released, and counts the steps', async () => {
  const { steps, plus } = await renderBox(1)
  press(plus.element(), 2)
  press(plus.element())
  await expect.poll(() => steps.mock.calls.length).toBeGreaterThan(2)
  dispatchEvent(new PointerEvent('pointerup'))
  const { length } = steps.mock.calls
  await new Promise((resolve) => setTimeout(resolve, 400))
  expect(steps.mock.calls).toEqual(Array.from({ length }, (_, index) => [1, index + 1]))
  await userEvent.click(plus)
  plus.element().focus()
  await userEvent.keyboard('{Enter}')
  expect(steps.mock.calls.slice(length)).toEqual([
    [1, 1],
    [1, 1],
  ])
})

test('A held button stops at the last number, and does not go on when there is room again', async () => {
  const { field, plus } = await renderBox(10)
  press(plus.element())
  await expect.element(field).toHaveValue(12)
  await expect.element(plus).toBeDisabled()
  change(5)
  await new Promise((resolve) => setTimeout(resolve, 400))
  await expect.element(field).toHaveValue(5)
})
