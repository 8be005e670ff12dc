import { afterEach, expect, test } from 'vitest'
import { cdp } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { ConfettiOverlay } from './confetti-overlay'
import { FadeOut } from './fades'
import { AnimatedCount } from './numbers'
import { useTimeline } from './timeline'
import { AnimatedPresence, FadeTransition, SlideFadeTransition, SlideTransition, SpringTransition } from './transitions'

const prefer = (value: string) => cdp().send('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-reduced-motion', value }] })
const moving = () => prefer('no-preference')
afterEach(() => prefer('reduce'))

test('Content fades before it is removed, and reports its progress', async () => {
  await moving()
  const seen: [progress: number, isThere: boolean][] = []
  const at = (show: boolean) => (
    <SpringTransition
      show={show}
      animation={(progress) => ({ opacity: progress })}
      interpolate={(progress) => seen.push([progress, document.querySelector('#content') !== null])}
    >
      <p id="content" style={{ color: 'red' }} />
    </SpringTransition>
  )
  const { container, rerender } = await render(at(true))
  expect(container.querySelector('p')?.style.cssText).toBe('color: red; opacity: 1;')
  await rerender(at(false))
  await expect.poll(() => container.innerHTML).toBe('')
  expect(seen[0]).toEqual([1, true])
  await expect.poll(() => seen.at(-1)).toEqual([0, false])
  expect(seen.length).toBeGreaterThan(3)
  expect(seen.slice(0, -1).every(([progress, isThere]) => progress > 0 === isThere)).toBe(true)
})

test('Hidden content takes no room, unless it keeps its space', async () => {
  const at = (show: boolean) => (
    <>
      <AnimatedPresence show={show} useMount={false}>
        <p style={{ margin: 0, height: 40 }} />
      </AnimatedPresence>
      <FadeTransition show={show} useMount={false} shrinkSpace={false}>
        <p style={{ margin: 0, height: 30 }} />
      </FadeTransition>
    </>
  )
  const { container, rerender } = await render(at(true))
  await expect.poll(() => container.offsetHeight).toBe(70)
  await rerender(at(false))
  await expect.poll(() => container.offsetHeight).toBe(30)
  expect([...container.querySelectorAll('p')].at(-1)?.style.opacity).toBe('0')
})

test('Hidden content waits above its place, or below it and invisible', async () => {
  const { container } = await render(
    <>
      <SlideTransition show={false} useMount={false} shrinkSpace={false}>
        <p />
      </SlideTransition>
      <SlideFadeTransition show={false} useMount={false} shrinkSpace={false} direction={1} distance={20} metric="px">
        <p />
      </SlideFadeTransition>
    </>,
  )
  expect([...container.querySelectorAll('p')].map(({ style }) => style.cssText)).toEqual([
    'transform: translateY(-100%);',
    'transform: translateY(20px); opacity: 0;',
  ])
})

test('A count is animated to its new value', async () => {
  await moving()
  const { container, rerender } = await render(<AnimatedCount count={4} />)
  expect(container.textContent).toBe('4.0')
  await rerender(<AnimatedCount count={5} />)
  await expect.poll(() => Number(container.textContent)).toBeGreaterThan(4)
  await expect.poll(() => container.textContent).toBe('5.0')
})

test('A notice disappears after its time, which new content starts again', async () => {
  const gone: string[] = []
  const at = (text: string) => (
    <FadeOut removeAfter={60} exit duration={20} onExit={() => gone.push(text)}>
      {text}
    </FadeOut>
  )
  const { container, rerender } = await render(at('first'))
  await rerender(at('second'))
  expect(container.textContent).toBe('second')
  await expect.poll(() => container.textContent).toBe('')
  expect(gone).toEqual(['second'])
  await rerender(at('third'))
  expect(container.textContent).toBe('third')
})

const Steps = ({ see }: { see: (steps: string) => void }) => {
  const steps = useTimeline([0, 30, 60]).map(Number).join('')
  see(steps)
  return steps
}

test('Steps follow one another in time, or come at once with reduced motion', async () => {
  const seen: string[] = []
  const steps = <Steps see={(steps) => seen.push(steps)} />
  const { unmount } = await render(steps)
  expect(new Set(seen.splice(0))).toEqual(new Set(['111']))
  await unmount()
  await moving()
  await render(steps)
  await expect.poll(() => seen.at(-1)).toBe('111')
  expect([seen[0], seen.toSorted()]).toEqual(['000', seen])
})

test('Confetti starts each time, or only the first time, and never with reduced motion', async () => {
  const at = (runConfetti: boolean, runOnce = false) => (
    <ConfettiOverlay runConfetti={runConfetti} runOnce={runOnce}>
      Done
    </ConfettiOverlay>
  )
  const { container, rerender } = await render(at(true))
  const pieces = () => container.querySelectorAll('#lottie-wrapper svg g path').length
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(container.textContent).toBe('Done')
  expect(container.querySelector('#lottie-wrapper')).toBeNull()
  await moving()
  await expect.poll(pieces).toBeGreaterThan(50)
  const first = container.querySelector('#lottie-wrapper')
  await rerender(at(false))
  await rerender(at(true, true))
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(container.querySelector('#lottie-wrapper')).toBe(first)
  await rerender(at(false))
  await rerender(at(true))
  await expect.poll(() => container.querySelector('#lottie-wrapper') !== first && pieces() > 50).toBe(true)
})
