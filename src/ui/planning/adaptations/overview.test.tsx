import { DateTime } from 'luxon'
import { beforeAll, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { OnlineService } from '../../../api/online'
import type { Message } from '../../../core/bus/message-type'
import { CardOrientation } from '../../calendar/cards/card'
import { renderScene } from '../../kit/gallery/render-scene'
import { ModalStore } from '../../kit/modal/modal-store'
import { ModalStoreHost } from '../../kit/modal/modal-store-host'
import { standIn, standInWindow } from '../../settings/devices/test-devices'
import { weeksOf } from './calendar'
import { AdaptationMark } from './mark'
import { AdaptationOverview } from './overview'
import { AdaptationsStatus } from './store'
import { scenePairs, WithProposal } from './test-overview'

beforeAll(() => standInWindow(standIn(OnlineService, { isOnline: true })))

async function show() {
  await page.viewport(960, 640)
  const modals = new ModalStore()
  const store = { acceptAdaptations: vi.fn(async (_: readonly string[]) => true), skipAdaptations: vi.fn(async () => {}) }
  const published: string[] = []
  const publish = async (message: Message) => void published.push((message as any).value.action)
  const screen = await renderScene(() => (
    <WithProposal store={store} bus={{ publish } as object} modals={modals}>
      <AdaptationMark activity={scenePairs[0]!.fromActivity} orientation={CardOrientation.LandscapeSmall} />
      <AdaptationMark activity={scenePairs[1]!.fromActivity} orientation={CardOrientation.LandscapeSmall} />
      <ModalStoreHost store={modals} />
    </WithProposal>
  ))
  const press = (name: string) => userEvent.click(screen.getByRole('button', { name }))
  await press('Adaptation Pending')
  expect(published.splice(0)).toEqual(['PreviewAdaptations'])
  return { screen, modals, store, published, press }
}

test('a click keeps a workout that would be deleted, and the plan is adapted; after a failure there is no close button', async () => {
  const { screen, modals, store, published, press } = await show()
  expect(screen.getByText('Quarry Road -3').query()).toBeNull()
  await expect.element(screen.getByText('Hard Ride', { exact: true })).toBeVisible()
  await press('Quarry Road')
  await expect.element(screen.getByText('Quarry Road -3')).toBeVisible()
  store.acceptAdaptations.mockResolvedValueOnce(false)
  await press('Accept Adaptations')
  expect(store.acceptAdaptations).toHaveBeenCalledWith(['d'])
  await vi.waitFor(() => expect(modals.config?.showCloseIcon).toBe(false))
  await press('Accept Adaptations')
  await vi.waitFor(() => expect(modals.isShown).toBe(false))
  expect(published.slice(0, 2)).toEqual(['AcceptAdaptations', 'AcceptAdaptationsRedDay'])
})

test('a dialog that was opened while the plan is adapted stays open', async () => {
  const { modals, store, press } = await show()
  let end = (_: boolean) => {}
  store.acceptAdaptations.mockReturnValueOnce(new Promise((resolve) => (end = resolve)))
  await press('Accept Adaptations')
  await userEvent.keyboard('{Escape}')
  modals.openModal({ basicModalProps: { title: 'Next' } })
  end(true)
  await new Promise((resolve) => setTimeout(resolve))
  expect(modals.isShown).toBe(true)
})

test('the member can skip the proposal', async () => {
  const { modals, store, published, press } = await show()
  await press('Skip These Adaptations')
  expect({ skipAdaptationsCallsCount: store.skipAdaptations.mock.calls.length, isShown: modals.isShown }).toEqual({
    skipAdaptationsCallsCount: 1,
    isShown: false,
  })
  expect(published).toEqual(['RejectAdaptations', 'RejectAdaptationsRedDay'])
})

test('the buttons are disabled while a new proposal is loading', async () => {
  const screen = await renderScene(() => (
    <WithProposal store={{ status: AdaptationsStatus.Checking, eventPairs: [] }}>
      <AdaptationOverview close={() => {}} handleError={() => {}} />
    </WithProposal>
  ))
  for (const name of ['Accept Adaptations', 'Skip These Adaptations'])
    await expect.element(screen.getByRole('button', { name })).toBeDisabled()
})

test('the calendar has at least three whole weeks, up to the week of the last planned activity', () => {
  const weeks = (...days: number[]) => {
    const shown = weeksOf(
      days.map((day) => ({ date: DateTime.utc(2024, 3, day) })),
      DateTime.utc(2024, 3, 5),
    )
    return [shown[0]![0]!.day, shown.at(-1)![6]!.day]
  }
  expect([weeks(), weeks(5, 7), weeks(5, 25)]).toEqual([[4, 24], [4, 24], [4, 31]]) // biome-ignore format: one line
})
