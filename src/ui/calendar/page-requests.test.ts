import { beforeEach, expect, test, vi } from 'vitest'
import { MessageBus } from '../../core/bus/message-bus'
import { MessageType } from '../../core/bus/message-type'
import type { ItemToOpen } from '../../core/hosted-page'
import { NavigationStore } from '../kit/side-panel/navigation-store'
import { openDetails } from './details/open'
import { PageRequests } from './page-requests'

vi.mock('./details/open', () => ({ openDetails: vi.fn() }))
beforeEach(() => void vi.mocked(openDetails).mockClear())

test.each<[what: string, ItemToOpen, details: unknown, day?: string]>([
  ['something on the calendar', { id: 'ride' }, 'ride'],
  ['a workout', { workoutId: 5 }, 5],
  ['a day', { day: '2024-03-04' }, null, '2024-03-04'],
  ['something that only the web service knows', { id: 'new' }, null],
])('A page asks for %s', async (_, info, details, day) => {
  const { panels } = await ask(info)
  const [opened] = vi.mocked(openDetails).mock.calls
  expect(opened?.[0].id ?? null).toBe(details)
  expect(panels.showSidePanel).toBe(details === null)
  expect(panels.props?.day?.toISODate()).toBe(day)
})

test.each<[what: string, ItemToOpen]>([
  ['a day that there is not', { day: '2024-02-31' }],
  ['nothing', {}],
])('A page asks for %s, which is logged and opens nothing', async (_, info) => {
  const { panels, log } = await ask(info)
  expect({ showSidePanel: panels.showSidePanel, logWithIndexingCallsCount: log.logWithIndexing.mock.calls.length }).toEqual({
    showSidePanel: false,
    logWithIndexingCallsCount: 1,
  })
})

/**
 * Sends the request with which a hosted page opens the details of a ride or workout. The calendar has only a ride, and the workout list
 * only the workout with the id 5.
 */
async function ask(info: ItemToOpen) {
  const bus = new MessageBus()
  const panels = new NavigationStore()
  const log = { logWithIndexing: vi.fn() }
  const find = (known: unknown) => (id: unknown) => (id === known ? { id } : null) as never
  const requests = new PageRequests(bus, { find: find('ride') }, { getOrFetch: find(5) }, {} as never, {} as never, panels, log as never)
  const end = requests.listen()
  await bus.publish({ type: MessageType.WebViewMessage, data: { msg: 'open-item', info } })
  end()
  return { panels, log }
}
