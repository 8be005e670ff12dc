import { expect, test, vi } from 'vitest'
import { OfflineAwareSender } from './request-sender'

test('While the service is offline, no request is sent and the member gets a message', async () => {
  const online = { isOnline: false }
  const tellOffline = vi.fn()
  const request = vi.fn(async () => 'answer')
  const sender = new OfflineAwareSender(online, { publish: vi.fn() }, tellOffline)
  await expect(sender.send(request)).rejects.toThrow("Not sent: GlimmerFenn can't be reached")
  expect({ requestCallsCount: request.mock.calls.length, tellOfflineCallsCount: tellOffline.mock.calls.length }).toEqual({
    requestCallsCount: 0,
    tellOfflineCallsCount: 1,
  })
  online.isOnline = true
  expect(await sender.send(request)).toBe('answer')
  expect(tellOffline).toHaveBeenCalledOnce()
})
