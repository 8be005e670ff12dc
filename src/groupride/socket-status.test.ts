import { expect, test } from 'vitest'
import type { SocketStatus } from './room-service/client'
import { SocketStatusCollector } from './socket-status'

const [asked, open, closed] = ['SYN_SENT', 'ESTABLISHED', 'LAST_ACK'] as const

test.each<[string, Record<number, readonly SocketStatus[]>, boolean]>([
  ['a rider in a room', { 19093: [asked, open, closed], 19090: [asked, open, closed], 19091: [asked, open] }, true],
  ['a room that is blocked', { 19093: [asked, open, closed], 19090: [asked, open, closed], 19091: [asked] }, false],
  ['a service that is blocked', { 19093: [asked] }, false],
  ['two ports without an answer', { 19093: [asked, open, closed], 19090: [asked], 19091: [asked] }, false],
  ['no attempt', {}, false],
])('recognises whether %s can reach the room service', (_who, ports, isOpen) => {
  const collector = new SocketStatusCollector()
  collector.collect(19090, open)
  collector.startCollecting()
  for (const [port, seen] of Object.entries(ports)) for (const status of seen) collector.collect(Number(port), status)
  collector.stopCollecting()
  expect(collector.isWayOpen).toBe(isOpen)
})
