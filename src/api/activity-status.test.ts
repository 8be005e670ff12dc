import { expect, test } from 'vitest'
import { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { TestClock } from '../core/clock'
import { DefaultLogger } from '../core/logging/default-logger'
import { ActivityProcessingStage } from '../enums/activity'
import { ActivityStatusService } from './activity-status'

test('Callers can wait until the web service has processed a ride, also if it already has', async () => {
  const bus = new MessageBus()
  const clock = new TestClock()
  const service = new ActivityStatusService(bus, new DefaultLogger('test'), clock)
  service.initialize()
  service.initialize()
  const { Created, PersonalRecordsCreated, Deleted } = ActivityProcessingStage
  const tell = (params: object, name = 'ActivityProcessingComplete') =>
    bus.publish({ type: MessageType.SignalRMessage, payload: { name, params } })

  const later = service.waitForStatus('a', Created)
  const never = service.waitForStatus('b', Created, 500)
  await tell({ id: 1, guid: 'a', stage: Deleted })
  await tell({ id: 2, guid: 'a', stage: Created }, 'TestParams')
  await tell({ id: 3, guid: 'a', stage: Created })
  expect({ laterId: (await later).id, waitForStatusId: (await service.waitForStatus('a', Deleted)).id }).toEqual({
    laterId: 3,
    waitForStatusId: 1,
  })
  await tell({ id: 4, guid: 'c', stage: PersonalRecordsCreated })
  expect((await service.waitForStatus('c', Created, 0)).id).toBe(4)
  clock.pass(500)
  await expect(never).rejects.toThrow('Timeout waiting for stage 0 on activity b')
  expect(clock.waiting).toBe(0)
})
