import { expect, test } from 'vitest'
import { serviceForTests } from '../../standins/web-service/test-client'
import { http } from './http/transport'
import { PingService } from './web-ping'

const { running } = serviceForTests()

test.each([
  ['an answer', {}, { success: true }],
  ['a failing service', { fail: 503 }, { success: false, reason: 'unknown' }],
  ['no service', { offline: true }, { success: false, reason: 'unknown' }],
])('A ping with %s', async (_, fault, result) => {
  running().set(fault)
  expect(await new PingService({ webUrl: running().url }, http).ping()).toEqual(result)
  running().set({ fail: null, offline: false })
})

test.each([
  ['ECONNABORTED', 'timeout'],
  [undefined, 'unknown'],
])('A failure with the code %s is reported as "%s"', async (code, reason) => {
  const send = () => Promise.reject(Object.assign(new Error(), { code }))
  expect(await new PingService({ webUrl: 'http://x' }, { send, cancel: () => {} }).ping()).toEqual({ success: false, reason })
})
