import { expect, test, vi } from 'vitest'
import { MessageBus } from '../../core/bus/message-bus'
import { MessageType } from '../../core/bus/message-type'
import type { ItemToOpen } from '../../core/hosted-page'
import { NavigationStore, SidePanelRegistryName } from '../kit/side-panel/navigation-store'
import { PageRequests } from './page-requests'

const { WorkoutDetails } = SidePanelRegistryName

test.each<[what: string, ItemToOpen, opened?: object]>([
  ['something on the calendar', { id: 'ride' }, { registryName: WorkoutDetails, item: 'ride' }],
  ['a workout', { workoutId: 5 }, { registryName: WorkoutDetails, item: 5 }],
  ['a day', { day: '2024-03-04' }, { day: '2024-03-04' }],
  ['something that only the web service knows', { id: 'new' }, {}],
  ['a day that there is not', { day: '2024-02-31' }],
  ['nothing', {}],
])('A page asks for %s', async (_, info, opened) => {
  const [bus, panels, log] = [new MessageBus(), new NavigationStore(), { logWithIndexing: vi.fn() }]
  const find = (known: unknown) => (id: unknown) => (id === known ? { id } : null) as never
  const requests = new PageRequests(
    ...([bus, { find: find('ride') }, { getOrFetch: find(5) }, {} as never, {} as never, panels, log as never] as const),
  )
  const end = requests.listen()
  await bus.publish({ type: MessageType.WebViewMessage, data: { msg: 'open-item', info } })
  end()

  if (!opened) expect([panels.showSidePanel, log.logWithIndexing.mock.calls.length]).toEqual([false, 1])
  else {
    await vi.waitFor(() => expect(panels.showSidePanel).toBe(true))
    const { item, day } = panels.props
    const found = { registryName: panels.config.registryName, item: item?.id, day: day?.toISODate() }
    expect(found).toMatchObject(opened)
  }
})
