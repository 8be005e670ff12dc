import { expect, test } from 'vitest'
import { renderScene } from '../gallery/render-scene'
import type { IconProps } from './icon'
import { CloseIcon } from './icons'
import { Icons } from './icons.scenes'
import { Logo } from './logo'

test('Every icon fills its grid and none is cut off', async () => {
  const { container } = await renderScene(Icons)
  const misdrawn = [...container.querySelectorAll('svg')].flatMap((svg) => {
    const grid = svg.getBoundingClientRect()
    const shapes = [...svg.querySelectorAll('path,rect')].map((shape) => shape.getBoundingClientRect())
    const edges = [
      Math.min(...shapes.map(({ left }) => left)) - grid.left,
      Math.min(...shapes.map(({ top }) => top)) - grid.top,
      grid.right - Math.max(...shapes.map(({ right }) => right)),
      grid.bottom - Math.max(...shapes.map(({ bottom }) => bottom)),
    ]
    const isFull = Math.min(...edges) < grid.width / 10
    return isFull && Math.min(...edges) > -0.5 ? [] : [`${svg.closest('div')?.parentElement?.textContent}: ${edges}`]
  })
  expect(misdrawn).toEqual([])
})

const hidden = { 'aria-hidden': 'true', focusable: 'false' }

test.each<[string, IconProps, Record<string, string>]>([
  ['without a name', {}, hidden],
  ['with a blank name', { title: ' ', ariaLabel: '' }, { 'aria-label': '', ...hidden }],
  ['with a title', { title: 'Close' }, { role: 'img' }],
  ['with a title and a role', { title: 'Close', role: 'button' }, { role: 'button' }],
  ['that is clicked', { onClick: () => {} }, {}],
  ['whose label was emptied', { ariaLabel: 'Search', 'aria-label': '' }, { 'aria-label': '', ...hidden }],
])('Screen readers read an icon %s correctly', async (_, props, expected) => {
  const { container } = await renderScene(() => <CloseIcon {...props} />)
  const names = ['role', 'aria-label', 'aria-hidden', 'focusable']
  const svg = container.querySelector('svg')
  const found = names.map((name) => [name, svg?.getAttribute(name)]).filter(([, value]) => value !== null)
  expect(Object.fromEntries(found)).toEqual(expected)
})

test('A logo is no taller than its container, so that it covers no link below', async () => {
  const { container } = await renderScene(() => (
    <div style={{ height: 15 }}>
      <Logo variant="wordmark" size={133} />
    </div>
  ))
  expect(container.querySelector('svg')?.getBoundingClientRect().height).toBeLessThanOrEqual(15)
})
