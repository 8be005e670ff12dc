/*
 * Drives a `NavigationStore` without rendering anything and checks which columns show and which
 * steps its history keeps. Each test gets a new store on a `TestClock`, so that the 50 ms for
 * which a step waits pass only by `clock.pass`. The store starts with `isOpen` false, and a change
 * of kind is recorded only once that is true.
 */
import { runInAction } from 'mobx'
import { beforeEach, expect, test } from 'vitest'
import { TestClock } from '../../../core/clock'
import { SidePanelRegistryName as Kind, NavigationStore } from './navigation-store'

const Panel = () => null
const Other = () => null

let clock: TestClock
let store: NavigationStore

beforeEach(() => {
  clock = new TestClock()
  store = new NavigationStore(clock)
})

const open = async (registryName?: Kind, component = Panel) => {
  store.openSidePanel(component, {}, { registryName })
  // Lets the store record the change, which waits for `isOpen`.
  store.setIsOpen(true)
}
const kinds = () => store.history.map(({ sidePanel }) => sidePanel.config?.registryName)

test('Each kind of panel is a step in the history, and several changes at once are one step', async () => {
  await open(Kind.WorkoutDetails)
  clock.pass(50)
  // Same kind with another component, so no step is added.
  await open(Kind.WorkoutDetails, Other)
  clock.pass(50)
  expect(kinds()).toEqual([Kind.WorkoutDetails])
  await open(Kind.WorkoutForm)
  // Replaces the snapshot of `WorkoutForm`, which is still waiting, so that kind never reaches the
  // history.
  await open(Kind.WorkoutAlternates)
  clock.pass(50)
  expect(kinds()).toEqual([Kind.WorkoutDetails, Kind.WorkoutAlternates])
  expect(store.findLatestSnapshotWithoutPanel(Kind.WorkoutAlternates)).toBe(0)
  // Goes back to index 0. Rewinding also cuts that step off, and showing it again records it anew
  // after 50 ms.
  store.popHistory()
  clock.pass(50)
  expect({ kinds: kinds(), registryName: store.config.registryName }).toEqual({
    kinds: [Kind.WorkoutDetails],
    registryName: Kind.WorkoutDetails,
  })
  // Does nothing, as going back needs at least two steps. The next line gets -1, for which there
  // is no snapshot either.
  store.popHistory()
  store.rewindToIndex(store.findLatestSnapshotWithoutPanel(Kind.WorkoutDetails))
  expect(kinds()).toEqual([Kind.WorkoutDetails])
  store.closeSidePanel()
  clock.pass(50)
  expect(store.history).toEqual([])
})

test('The history keeps seven steps', async () => {
  for (let step = 0; step < 9; step++) {
    await open(step % 2 ? Kind.WorkoutForm : Kind.WorkoutDetails)
    clock.pass(50)
  }
  // Each new step joins the last six, so the first two of the nine are gone.
  expect(store.history).toHaveLength(7)
})

test('A slide-out that opens before its panel is part of the same step in the history', async () => {
  store.openSlideOut(Panel, {}, { registryName: Kind.WorkoutAlternates })
  clock.pass(50)
  expect(store.history).toEqual([])
  // Has no kind and so records nothing itself, but `setIsOpen` releases the step that the
  // slide-out left waiting.
  await open()
  clock.pass(50)
  expect(store.history.map(({ slideOut }) => slideOut.config?.registryName)).toEqual([Kind.WorkoutAlternates])
})

// Each pair tells whether the side panel and the slide-out still show, in the order of the three
// methods below. With another panel, `closeIfStill` gives [1, 0]: the side panel's generation has
// changed but the slide-out's hasn't, so only the slide-out closes.
test.each<[string, () => unknown, still: number[], unlessCovered: number[], either: number[]]>([
  ['nothing', () => {}, [0, 0], [0, 0], [0, 0]],
  ['another panel', () => open(undefined, Other), [1, 1], [0, 0], [1, 0]],
  ['a slide-over', () => store.openSlideOver(Panel, {}, { slideOverPanel: 'sidePanel' }), [1, 1], [1, 1], [1, 1]],
])('After %s opened, a finished task closes only its own panel', async (_, meanwhile, ...expected) => {
  const results = []
  for (const close of ['closeSidePanelIfStill', 'closeSidePanelUnlessCoveredSince', 'closeIfStill'] as const) {
    await open()
    store.openSlideOut(Panel)
    const capture = store.captureSidePanel()
    await meanwhile()
    store[close](capture)
    results.push([Number(store.showSidePanel), Number(store.showSlideOut)])
  }
  expect(results).toEqual(expected)
})

test('A link opens the column that its settings select, and closes only its own panel', () => {
  const shown = () => [store.showSidePanel, store.showSlideOut, store.showSlideOver].map(Number).join('')
  const states = []
  for (const config of [undefined, { slideOutSide: 'left' }, { slideOverPanel: 'sidePanel' }] as const)
    for (const component of [Panel, Other, Other]) {
      store.handleLinkClick(true, component, {}, config)
      states.push(shown())
    }
  // The third click closes a column that already shows `Other`. A slide-over closes on the second
  // click, whatever its component, so the third opens it again.
  expect(states).toEqual(['100', '100', '000', '010', '010', '000', '001', '000', '001'])
  store.closeSlideOver()
  runInAction(() => store.setIsDisabled(true))
  store.handleLinkClick(true, Panel, {})
  expect(shown()).toBe('000')
})

test('Closing a panel leads back to the panel that opened it, and closing that one leads out', () => {
  const back = { component: Panel, props: { day: 4 }, config: { size: 'large' } } as const
  store.openSidePanel(Other, {}, { back })
  store.openSlideOut(Panel, {})
  store.leaveSidePanel()
  const shown = () => [store.showSidePanel, store.showSlideOut, store.component, store.props]
  expect(shown()).toEqual([true, false, Panel, { day: 4 }])
  // A panel that closes by itself, for example after its form was saved, leads back in the same way as one that the member closes.
  store.openSidePanel(Other, {}, { back })
  store.openSlideOut(Panel, {})
  store.closeIfStill(store.captureSidePanel())
  expect(shown()).toEqual([true, false, Panel, { day: 4 }])
  // The panel that came back has no `back` of its own, so nothing opens after it.
  store.leaveSidePanel()
  expect(store.showSidePanel).toBe(false)
})
