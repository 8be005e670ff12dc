import { expect, test, vi } from 'vitest'
import { enterValue } from './gallery/enter-value'
import { renderScene } from './gallery/render-scene'
import { ScrollBox, type ScrollBoxProps } from './scroll-box'

const content = (height: number, width = 100) => <div style={{ height, width }}>Content</div>

const show = async (props: ScrollBoxProps) => {
  const at = (children: ScrollBoxProps['children']) => () => (
    <div style={{ width: 286, height: 286 }}>
      <ScrollBox {...props}>{children}</ScrollBox>
    </div>
  )
  const screen = await renderScene(at(props.children))
  const bars = () => [...screen.container.querySelectorAll('input')]
  return { screen, bars, thumbs: () => bars().map((bar) => bar.style.getPropertyValue('--thumb')) }
}

test.each([
  [286, 286, []],
  [600, 100, ['50%']],
  [3000, 100, ['10%']],
  [60_000, 600, ['1%', '50%']],
])('Content of %d by %d pixels in a box of 286 has the right scroll bars', async (height, width, expected) => {
  const { thumbs } = await show({ children: content(height, width) })
  await expect.poll(thumbs).toEqual(expected)
})

test('The scroll bar follows the content, and the content follows the bar', async () => {
  const onScroll = vi.fn()
  let area: HTMLElement | null = null
  const { bars, screen } = await show({ gradient: true, onScroll, scrollRef: (element) => (area = element), children: content(2000) })
  const isFading = () => getComputedStyle(area!).maskImage !== 'none'
  await expect.poll(isFading).toBe(true)
  area!.scrollTo({ top: 5000 })
  await expect.poll(() => bars()[0]?.value).toBe('100')
  expect({ isFading: isFading(), lastCall: onScroll.mock.lastCall }).toEqual({ isFading: false, lastCall: [area!.scrollTop] })
  enterValue(bars()[0]!, '50')
  await expect.poll(() => area!.scrollTop).toBeCloseTo((area!.scrollHeight - area!.clientHeight) / 2, -1)
  await screen.unmount()
  expect(area).toBeNull()
})

test('Content that grows gets a scroll bar', async () => {
  const { screen, thumbs } = await show({ children: content(100) })
  await expect.poll(thumbs).toEqual([])
  screen.getByText('Content').element().setAttribute('style', 'height: 600px')
  await expect.poll(thumbs).toEqual(['50%'])
})
