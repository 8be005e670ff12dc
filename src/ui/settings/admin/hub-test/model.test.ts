/*
 * Drives `HubTestViewModel` with a simulated hub, whose messages arrive when a test calls `say`.
 * The endpoint and the download of rides are stubs that record their calls, while the request
 * sender is the real one unless a test passes its own. The tests follow a message from its arrival
 * or from the form to the list, the endpoint or a new download, and check when the form can be
 * sent and how the list is sorted.
 */
import { observable, runInAction } from 'mobx'
import { expect, test, vi } from 'vitest'
import { OfflineWriteBlocked, RequestSender } from '../../../../api/request-sender'
import { TestClock } from '../../../../core/clock'
import { WebMessageName as Name } from '../../../../enums/services'
import { type HubMessage, HubStatus, type WebMessageBus } from '../../../../sync/hub'
import { type HubTestForm, HubTestViewModel } from './model'

function open(sender = new RequestSender()) {
  const listeners = new Set<(message: HubMessage) => void>()
  const hub = observable({ status: HubStatus.Connected, environmentName: 'prod01' })
  // Returns the function that unsubscribes, as the model keeps it for `dispose`.
  const subscribeToAllMessages = (listener: (message: HubMessage) => void) => {
    listeners.add(listener)
    return () => listeners.delete(listener)
  }
  const endpoint = { test: vi.fn(async () => ({}) as never) }
  const sync = { resyncRide: vi.fn(async () => true) }
  // `Object.assign` returns `hub` itself, so a status that a test sets on `hub` is the one the
  // model reads.
  const bus = Object.assign(hub, { subscribeToAllMessages }) as unknown as WebMessageBus
  const model = new HubTestViewModel(bus, endpoint, sender, sync, new TestClock())
  const say = (message: HubMessage) => runInAction(() => listeners.forEach((listen) => listen(message)))
  return { model, hub, endpoint, sync, say, listeners }
}

test("a ride is downloaded again when the hub says that it's processed, but not for a test message", async () => {
  const { model, sync, say, listeners } = open()
  say({ name: Name.ActivityProcessingComplete, params: { guid: 'ride' } })
  // Without params there's no ride to download, but the message is still listed.
  say({ name: Name.ActivityProcessingComplete })
  // `parseInt` reads "12x" as 12. Sending this kind only adds it to the list and skips the handler
  // for hub messages, so the ride "other" isn't downloaded.
  model.change({ kind: Name.ActivityProcessingComplete, activityGuid: 'other', activityId: '12x' })
  await model.send()
  expect({ messagesCount: model.messages.length, params: model.messages[2]?.params, resyncRideCalls: sync.resyncRide.mock.calls }).toEqual({
    messagesCount: 3,
    params: { id: 12, guid: 'other' },
    resyncRideCalls: [['ride']],
  })
  model.dispose()
  expect(listeners.size).toBe(0)
})

test('a test message is sent to the service; offline it fails without an error', async () => {
  const { model, endpoint } = open()
  // The form starts with the kind `TestParams`, which goes to the endpoint. The list stays empty
  // because it would show the message only once the hub pushes it back, which this hub doesn't do.
  await model.send()
  expect({ messages: model.messages, testCalls: endpoint.test.mock.calls }).toEqual({
    messages: [],
    testCalls: [[expect.objectContaining({ name: 'TestParams', owner: 'TEST' })]],
  })
  const sender = { send: (_request: unknown) => Promise.reject(new OfflineWriteBlocked()) }
  // Needs no `expect`: if the model passed the offline error on, this line would fail the test.
  // Other errors do get through, as the next line checks.
  await open(sender as RequestSender).model.send()
  await expect(open({ send: () => Promise.reject(new Error('500')) } as RequestSender).model.send()).rejects.toThrow('500')
})

const { ActivityProcessingComplete, WorkoutSyncStatus, PlannedActivityStatusChanged } = Name
const guid = { activityGuid: 'a' }

// `parseInt` finds no number in "x12", and there's no month 13. Status 0 is a real status and
// mustn't count as missing, so the fifth row fails only because of its blank guid.
test.each<[Partial<HubTestForm>, canSend: boolean]>([
  [{ kind: ActivityProcessingComplete, ...guid, activityId: 'x12' }, false],
  [{ kind: ActivityProcessingComplete, ...guid, activityId: '12x' }, true],
  [{ kind: WorkoutSyncStatus, ...guid, date: '2026-13-01' }, false],
  [{ kind: WorkoutSyncStatus, ...guid, date: '2026-12-01' }, true],
  [{ kind: PlannedActivityStatusChanged, activityGuid: ' ', status: 0 }, false],
  [{ kind: PlannedActivityStatusChanged, ...guid, status: 0 }, true],
])('%j can be sent: %s', (form, canSend) => {
  const { model, hub } = open()
  model.change(form)
  expect(model.canSend).toBe(canSend)
  // Without a connection, even a complete form can't be sent.
  runInAction(() => (hub.status = HubStatus.Connecting))
  expect(model.canSend).toBe(false)
})

test('messages are listed newest first, by name, or filtered by name', () => {
  const { model, say } = open()
  for (const [name, hour] of [
    ['B', 1],
    ['A', 3],
    ['B', 2],
  ])
    say({ name: `${name}`, created: `2026-03-04T0${hour}:00:00Z` })
  // Joins the name and the hour: in "2026-03-04T03:00:00Z" the character at index 12 is the second
  // digit of the hour, so message A becomes "A3".
  const shown = () => model.shownMessages.map(({ name, created }) => name + created!.slice(12, 13)).join(' ')
  const orders = [shown()]
  for (const change of [() => model.sortBy('created'), () => model.sortBy('name'), () => model.show('B')]) {
    change()
    orders.push(shown())
  }
  // The list starts with the newest first, and sorting by the same field again reverses it. A new
  // field starts ascending, and messages of the same name keep their order of arrival, B1 before
  // B2. The filter leaves the sorting as it is.
  expect(orders).toEqual(['A3 B2 B1', 'B1 B2 A3', 'A3 B1 B2', 'B1 B2'])
})
