import { runInAction } from 'mobx'
import { expect, test, vi } from 'vitest'
import { renderScene } from '../gallery/render-scene'
import { type Workout, WorkoutList, Workouts } from './test-list'
import type { VirtualListContainerProps } from './virtual-list-container'

const show = async (props: Partial<VirtualListContainerProps<Workout>> = {}, count = 20_000) => {
  const dataSource = new Workouts(count)
  const screen = await renderScene(() => <WorkoutList dataSource={dataSource} {...props} />)
  const scrollBox = screen.getByTestId('scrollBox').element() as HTMLElement
  const rows = () => [...scrollBox.querySelectorAll('p')].map((row) => row.textContent)
  const visible = () => [dataSource.firstVisibleIndex, dataSource.lastVisibleIndex]
  /** Distance in pixels between an item and the top of the list. */
  const topOf = (text: string) =>
    screen.getByText(text, { exact: true }).element().getBoundingClientRect().top - scrollBox.getBoundingClientRect().top
  return { dataSource, screen, scrollBox, rows, visible, topOf }
}

test('Of 20,000 rows only the visible ones are rendered, wherever the list is scrolled', async () => {
  const { dataSource, screen, scrollBox, rows, visible } = await show({ itemHeight: 130 })
  expect({ visible: visible(), rowsCount: rows().length }).toEqual({ visible: [0, 3], rowsCount: 5 })
  let most = 0
  const observer = new MutationObserver(() => (most = Math.max(most, rows().length)))
  observer.observe(scrollBox, { childList: true, subtree: true })
  for (const top of [5000, 1_000_000, 130 * 20_000]) {
    scrollBox.scrollTop = top
    await expect.poll(() => visible()[0]).toBe(Math.min(Math.floor(top / 130), 19_996))
  }
  expect(visible()).toEqual([19_996, 19_999])
  expect(most).toBeLessThan(40)
  runInAction(() => dataSource.items.replace(dataSource.items.slice(0, 2)))
  await expect.poll(visible).toEqual([0, 1])
  await screen.unmount()
  expect(visible()).toEqual([-1, -1])
})

test('While only the content below the items is visible, the last item counts as the first visible one', async () => {
  const { scrollBox, visible } = await show({ bottomContent: () => <div style={{ height: 2000 }} /> }, 3)
  scrollBox.scrollTop = 1500
  await expect.poll(visible).toEqual([2, 2])
})

test.each([
  ['at an item', { defaultFirstVisibleIndex: 500, topVisibilityOffset: 20 }, 20],
  ['at an item of unknown height', { defaultFirstVisibleIndex: 500, dynamicItemHeight: true, topContent: () => <h1>Workouts</h1> }, 0],
  ['at a height', { defaultFirstVisibleIndex: 3, initialScrollPosition: 500 * 44 }, 0],
])('A list can start %s', async (_, props, top) => {
  const doneInitializing = vi.fn()
  const { topOf, scrollBox } = await show({ ...props, doneInitializing })
  expect(topOf('Workout 501')).toBeCloseTo(top + 10, 0)
  expect(doneInitializing.mock.calls).toEqual([[scrollBox]])
})

test('A visible item stays in its place while items above it grow', async () => {
  const { scrollBox, topOf } = await show({ dynamicItemHeight: true, additionalBefore: 3, defaultFirstVisibleIndex: 500 })
  scrollBox.scrollTop += 5
  await new Promise(requestAnimationFrame)
  const top = topOf('Workout 501')
  const scrollTop = scrollBox.scrollTop
  const above = [...scrollBox.querySelectorAll('p')].find((row) => row.textContent === 'Workout 499')!
  above.parentElement!.style.height = `${above.parentElement!.offsetHeight + 20}px`
  await expect.poll(() => scrollBox.scrollTop).toBe(scrollTop + 20)
  expect(topOf('Workout 501')).toBe(top)
})
