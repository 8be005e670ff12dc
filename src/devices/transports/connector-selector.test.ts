import { autorun } from 'mobx'
import { expect, test, vi } from 'vitest'
import type { BleConnector, BlePeripheral } from '../contracts'
import { BleConnectorSelector } from './connector-selector'

test('calls made before the connector is chosen run afterwards, in their order', async () => {
  const calls: string[] = []
  const listeners: ((peripheral: BlePeripheral) => void)[] = []
  const record = (name: string) => async () => void calls.push(name)
  const connector = {
    name: 'BLE',
    isAvailable: true,
    start: record('start'),
    suspend: async () => {
      throw new Error('stuck')
    },
    resume: record('resume'),
    addReceivedAdvertisingDataForDeviceListener: (listener: () => void) => listeners.push(listener),
  } as unknown as BleConnector
  let choose = (_: BleConnector) => {}
  const selector = new BleConnectorSelector(new Promise((resolve) => (choose = resolve)))
  const available: boolean[] = []
  autorun(() => available.push(selector.isAvailable))
  const removed = vi.fn()
  selector.onRemovedDevice = removed
  selector.addReceivedAdvertisingDataForDeviceListener(() => {})
  const started = selector.start()
  const suspended = selector.suspend()
  const resumed = selector.resume()
  expect(calls).toEqual([])

  choose(connector)
  await expect(suspended).rejects.toThrow('stuck')
  await Promise.all([started, resumed])
  expect({ calls, available, listenersCount: listeners.length }).toEqual({
    calls: ['start', 'resume'],
    available: [false, true],
    listenersCount: 1,
  })
  const device = {} as BlePeripheral
  connector.onRemovedDevice?.(device)
  expect(removed).toHaveBeenCalledWith(device)
})
