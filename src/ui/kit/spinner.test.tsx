import { expect, test } from 'vitest'
import { cdp } from 'vitest/browser'
import { renderScene } from './gallery/render-scene'
import { LoadingSpinner, type LoadingSpinnerProps } from './spinner'

test.each<[LoadingSpinnerProps, string | undefined]>([
  [{}, 'Loading'],
  [{ 'aria-label': '  ', title: 'Saving ' }, 'Saving'],
  [{ 'aria-label': 'Syncing', title: 'Saving' }, 'Syncing'],
  [{ isDecorative: true, title: 'Saving' }, undefined],
])('A spinner with %o is announced as %s', async (props, text) => {
  const { container } = await renderScene(() => <LoadingSpinner {...props} />)
  expect(container.querySelector('[role=status]')?.textContent).toBe(text)
})

test('A spinner stands still with reduced motion, and turns again when the setting changes', async () => {
  const { container } = await renderScene(() => <LoadingSpinner variant="overlay" />)
  const look = () => ({
    dots: container.querySelectorAll('g[fill="#ffffff"] circle').length,
    isTurning: getComputedStyle(container.querySelector('[role=status]') as Element).animationName !== 'none',
  })
  const prefer = (value: string) => cdp().send('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-reduced-motion', value }] })
  expect(look()).toEqual({ dots: 3, isTurning: false })
  await prefer('no-preference')
  await expect.poll(look).toEqual({ dots: 0, isTurning: true })
  await prefer('reduce')
  await expect.poll(look).toEqual({ dots: 3, isTurning: false })
})
